// The room while the user is in it: what is shared fills it, faces stand beside that, and everything else is one press away.
import { type MouseEvent, type RefObject, useEffect, useReducer, useRef } from 'react'
import { flushSync } from 'react-dom'
import { formatElapsed } from '../../../../shared/meetings/records.ts'
import { roomLinkFor } from '../../../../shared/meetings/room.ts'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { joinMenuGroups, type MenuAction } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { CallButton } from '../../lib/peers/CallButton.tsx'
import { listDevices } from '../../lib/peers/devices.ts'
import { StreamVideo } from '../../lib/peers/StreamVideo.tsx'
import { useRealtimeStore } from '../../lib/realtime/socket.ts'
import { showCopyManually } from '../../lib/services/copyManually.ts'
import { personName } from '../../lib/services/personName.ts'
import { focusAt } from '../../lib/services/textField.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { usePeopleStore } from '../../lib/stores/people.ts'
import { usePresenceStore } from '../../lib/stores/presence.ts'
import { useCardFloor } from '../../lib/view/floatingCards.ts'
import { recordingConsentLine } from '../audio/consentLine.ts'
import styles from './room.module.css'
import type { DockSide } from './roomState.ts'
import { ownDevices, useMeetingRoomStore } from './roomStore.ts'
import { useSpeaking } from './speaking.ts'
import { MeetingTiles } from './tiles.tsx'

export function MeetingRoomView() {
  const { status, participants, sharingScreen, screenStream, layout, dockSide } = useMeetingRoomStore()
  const speaking = useSpeaking()
  const notes = useRef<HTMLTextAreaElement>(null)
  if (status === 'joining') return <p className={styles.opening}>Opening your microphone and camera…</p>
  const shown = [...participants.values()].find(({ sharing, screenStream: stream }) => sharing && stream)
  const isGrid = !shown && !sharingScreen && layout === 'stage'
  const isSide = dockSide === 'left' || dockSide === 'right'
  return (
    <div className={styles.room} data-dock={isGrid ? 'none' : dockSide} data-testid="meeting-room">
      {isGrid ? (
        <MeetingTiles arrangement="grid" speaking={speaking} />
      ) : (
        <>
          <section className={styles.stage}>
            {shown?.screenStream ? (
              <SharedScreen name={personName(shown)} handle={shown.handle} stream={shown.screenStream} />
            ) : (
              <Notes field={notes} screen={sharingScreen ? screenStream : null} />
            )}
          </section>
          <MeetingTiles arrangement={isSide ? 'column' : 'row'} speaking={speaking} />
        </>
      )}
      <Asides />
      <Bar notes={notes} />
    </div>
  )
}

function SharedScreen({ name, handle, stream }: { name: string; handle: string; stream: MediaStream }) {
  const frame = useRef<HTMLDivElement>(null)
  return (
    <>
      <header>
        <Avatar name={name} colour={colourOfPerson(handle || name)} small named={false} />
        <span>
          <b>{name}</b> is sharing their screen
        </span>
        <IconButton small icon="open_in_full" label="Full screen" onClick={() => void frame.current?.requestFullscreen().catch(() => {})} />
      </header>
      <div ref={frame} className={styles.screen} data-testid="shared-screen">
        <StreamVideo stream={stream} whole />
      </div>
    </>
  )
}

type NotesField = RefObject<HTMLTextAreaElement | null>

function Notes({ field, screen }: { field: NotesField; screen: MediaStream | null }) {
  const { notes, setNotes, toggleScreenShare } = useMeetingRoomStore()
  return (
    <>
      {screen && (
        <header>
          <span>
            <b>You</b> are sharing your screen
          </span>
          <Button small icon="stop_screen_share" onClick={() => void toggleScreenShare()}>
            Stop sharing
          </Button>
        </header>
      )}
      <textarea
        ref={field}
        className={styles.notes}
        aria-label="Your notes"
        placeholder="Your notes. Nobody else sees them."
        value={notes}
        onChange={(event) => setNotes(event.target.value)}
      />
    </>
  )
}

/** Questions and captions stand below the faces, never over the work. */
function Asides() {
  const { consentAsk, liveOpen, liveLines, error, recordingBy, setLiveOpen } = useMeetingRoomStore()
  const own = useAccountStore((state) => state.account?.id)
  const isOnline = useRealtimeStore((state) => state.state === 'open')
  const last = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new line is shown
  useEffect(() => void last.current?.scrollTo({ top: last.current.scrollHeight }), [liveLines])
  if (!consentAsk && !liveOpen && !error && isOnline) return null
  return (
    <aside className={styles.asides}>
      {!isOnline && <p role="status">The line to the others is cut. It is taken up again by itself; who is here stays here.</p>}
      {error && <p role="alert">{error}</p>}
      {liveOpen && recordingBy === own && (
        <section className={styles.captions} aria-label="Live captions">
          <header>
            <b>Captions</b>
            <IconButton small icon="close" label="Hide captions" onClick={() => setLiveOpen(false)} />
          </header>
          <div ref={last}>
            {liveLines.length ? (
              liveLines.map(({ atMs, accountId, name, text }) => (
                <p key={`${atMs} ${accountId}`}>
                  <b>{name}</b> {text}
                </p>
              ))
            ) : (
              <p>Words appear here a moment after they were said.</p>
            )}
          </div>
        </section>
      )}
      <ConsentQuestion />
    </aside>
  )
}

export function ConsentQuestion() {
  const { consentAsk, answerConsent } = useMeetingRoomStore()
  if (!consentAsk) return null
  return (
    <section className={styles.consent} role="status" data-testid="room-consent">
      <p>
        {consentAsk.byName} asked Ombrix to transcribe this call — recorded and transcribed on their machine. Decline and your voice is
        never captured; the call continues either way.
      </p>
      <div>
        <Button onClick={() => answerConsent('accepted')}>Yes, transcribe</Button>
        <Button onClick={() => answerConsent('declined')}>Not my voice</Button>
      </div>
    </section>
  )
}

function Clock() {
  const joinedAt = useMeetingRoomStore((state) => state.joinedAtMs)
  const [, tick] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const clock = setInterval(tick, 1000)
    return () => clearInterval(clock)
  }, [])
  return <time>{formatElapsed(Date.now() - (joinedAt ?? Date.now()))}</time>
}

export function RecordingLine() {
  const { transcribing, consent, participants } = useMeetingRoomStore()
  const own = useAccountStore((state) => state.account?.id)
  if (!transcribing) return null
  const nameOf = (accountId: string) => {
    const member = participants.get(accountId)
    return accountId === own ? 'You' : member ? personName(member) : 'Someone'
  }
  return (
    <span className={styles.recording} role="status">
      <i />
      {recordingConsentLine(true, new Map(Object.entries(consent)), nameOf)}
    </span>
  )
}

function Bar({ notes }: { notes: NotesField }) {
  const {
    muted,
    cameraOff,
    sharingScreen,
    bodyDouble,
    layout,
    localStream,
    participants,
    toggleMute,
    toggleCamera,
    toggleScreenShare,
    setLayout,
    leave,
  } = useMeetingRoomStore()
  const hasSound = (localStream?.getAudioTracks().length ?? 0) > 0
  useCardFloor()
  return (
    <footer className={styles.bar} data-card-floor>
      <div className={styles.figures}>
        <Clock />
        <RecordingLine />
      </div>
      <CallButton
        icon={muted || !hasSound ? 'mic_off' : 'mic'}
        label={hasSound ? (muted ? 'Unmute' : 'Mute') : 'There is no microphone'}
        off={muted}
        disabled={!hasSound}
        onClick={toggleMute}
      />
      <CallButton
        icon={cameraOff ? 'videocam_off' : 'videocam'}
        label={cameraOff ? 'Turn camera on' : 'Turn camera off'}
        off={cameraOff}
        onClick={() => void toggleCamera()}
      />
      {!bodyDouble && (
        <>
          <CallButton
            icon={sharingScreen ? 'stop_screen_share' : 'screen_share'}
            label={sharingScreen ? 'Stop sharing' : 'Share your screen'}
            on={sharingScreen}
            onClick={() => void toggleScreenShare()}
          />
          <CallButton
            icon="edit_note"
            label={layout === 'collaborate' ? 'Show only the faces' : 'Write notes'}
            on={layout === 'collaborate'}
            onClick={() => {
              flushSync(() => setLayout(layout === 'collaborate' ? 'stage' : 'collaborate'))
              // What is typed next is a note.
              if (notes.current) focusAt(notes.current, null)
            }}
          />
        </>
      )}
      <CallButton icon="more_horiz" label="More" onClick={(event) => void openMore(event)} />
      <CallButton icon="call" label="Leave" ends onClick={leave} />
      <div className={styles.end}>
        {!bodyDouble && (
          <Button tone={participants.size ? 'plain' : 'primary'} icon="person_add" onClick={(event) => void openInvite(event)}>
            Invite
          </Button>
        )}
      </div>
    </footer>
  )
}

const SIDES: readonly (readonly [DockSide, string])[] = [
  ['right', 'At the right'],
  ['left', 'At the left'],
  ['top', 'At the top'],
  ['bottom', 'At the bottom'],
]

async function openMore({ currentTarget }: MouseEvent<HTMLElement>): Promise<void> {
  const devices = ownDevices()
  const found = devices ? await listDevices(devices.sending) : []
  const { transcribing, recordingBy, liveOpen, bodyDouble, moments, dockSide, setTranscribing, setLiveOpen, markMoment, setDockSide } =
    useMeetingRoomStore.getState()
  const isMine = recordingBy !== null && recordingBy === useAccountStore.getState().account?.id
  const recording: MenuAction[] = [
    {
      label: isMine ? 'Stop transcribing' : 'Transcribe this meeting',
      icon: isMine ? 'stop' : 'radio_button_checked',
      disabled: transcribing && !isMine,
      hint: transcribing && !isMine ? 'Somebody else is transcribing it' : undefined,
      onClick: () => setTranscribing(!isMine),
    },
    ...(isMine
      ? [{ label: liveOpen ? 'Hide captions' : 'Show captions', icon: 'closed_caption', onClick: () => setLiveOpen(!liveOpen) }]
      : []),
    { label: moments.length ? `Mark this moment (${moments.length})` : 'Mark this moment', icon: 'flag', onClick: markMoment },
  ]
  const choices = (device: 'sound' | 'camera'): MenuAction[] =>
    found
      .filter((one) => one.device === device)
      .map(({ id, label, current }) => ({
        label,
        checked: current,
        onClick: () => void devices?.choose(device, id).then((error) => error && showNotice({ text: error, icon: 'error' }, 8000)),
      }))
  const sides = SIDES.map(([side, label]) => ({ label, checked: dockSide === side, onClick: () => setDockSide(side) }))
  const submenu = (label: string, icon: string, children: MenuAction[]) => (children.length > 1 ? [{ label, icon, children }] : [])
  const own = [
    ...submenu('Microphone', 'mic', choices('sound')),
    ...submenu('Camera', 'videocam', choices('camera')),
    ...submenu('Faces', 'view_sidebar', sides),
  ]
  openMenu(currentTarget, joinMenuGroups([bodyDouble ? [] : recording, own]))
}

/** Colleagues who are here now come first; the link works for everybody with an account. */
async function openInvite({ currentTarget }: MouseEvent<HTMLElement>): Promise<void> {
  const people = usePeopleStore.getState()
  if (!people.attempted) await people.load()
  const { participants, roomId, invite } = useMeetingRoomStore.getState()
  const { peers } = usePresenceStore.getState()
  const own = useAccountStore.getState().account?.id
  const all = new Map([...usePeopleStore.getState().people, ...Object.values(peers)].map((person) => [person.accountId, person]))
  const free = [...all.values()].filter(({ accountId }) => accountId !== own && !participants.has(accountId))
  const isHere = (accountId: string) => Object.hasOwn(peers, accountId)
  free.sort((a, b) => Number(isHere(b.accountId)) - Number(isHere(a.accountId)) || personName(a).localeCompare(personName(b)))
  const guests = free.map((person) => ({
    label: personName(person),
    icon: 'person',
    hint: isHere(person.accountId) ? undefined : 'Offline now',
    disabled: !isHere(person.accountId),
    onClick: () => {
      invite(person)
      showNotice({ text: `${personName(person)} was invited.`, icon: 'person_add' }, 5000)
    },
  }))
  const link = { label: 'Copy link to this meeting', icon: 'link', onClick: () => void copyLink(roomLinkFor(roomId ?? '')) }
  openMenu(currentTarget, joinMenuGroups([guests.slice(0, MOST_GUESTS), [link]]))
}
const MOST_GUESTS = 12

async function copyLink(link: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(link)
    showNotice({ text: 'The link is copied. It works for everybody who has OmbrixDesk.', icon: 'link' }, 6000)
  } catch {
    showCopyManually('Link to this meeting', link)
  }
}
