// Somebody to work beside, in a card that stays out of the way.
import { type FormEvent, useEffect, useReducer, useRef, useState } from 'react'
import { BODY_DOUBLE_RULES, bodyDoubleLine } from '../../../../shared/meetings/bodyDouble.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Radio } from '../../lib/kit/Check.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { WaitingCard } from '../../lib/kit/WaitingCard.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { CallButton } from '../../lib/peers/CallButton.tsx'
import { BODY_DOUBLE_MODES, useBodyDoubleMode } from '../../lib/services/bodyDoubleMode.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { MeetingTiles, useMeetingRoomStore } from '../../meetings/index.ts'
import styles from './BodyDoubleCard.module.css'
import { useBodyDoubleStore } from './bodyDoubleStore.ts'

export default function BodyDoubleCard() {
  const { status, toast, close, dismissToast } = useBodyDoubleStore()
  const end = () => {
    dismissToast()
    close()
  }
  return (
    <WaitingCard label="Body double" testId="body-double-card" onClose={status === 'idle' ? end : undefined}>
      <div className={styles.card}>
        {toast && (
          <div className={styles.toast} role="status">
            <p>{toast}</p>
            <IconButton small icon="close" label="Close" onClick={end} />
          </div>
        )}
        {!toast && status === 'idle' && <Choose />}
        {status === 'looking' && <Looking />}
        {status === 'matched' && <Matched />}
        {status === 'connected' && <Together />}
      </div>
    </WaitingCard>
  )
}

function Choose() {
  const { error, startLooking, close, dismissError } = useBodyDoubleStore()
  const [preferred] = useBodyDoubleMode()
  const [mode, setMode] = useState(preferred)
  const [workingOn, setWorkingOn] = useKeptWords('body double', '')
  const form = useRef<HTMLFormElement>(null)
  // Only what the user has just asked for takes the focus: a search that failed comes back by itself.
  // biome-ignore lint/correctness/useExhaustiveDependencies: as it opens
  useEffect(() => {
    if (!error) form.current?.querySelector<HTMLInputElement>('input:checked')?.focus()
  }, [])
  const submit = (event: FormEvent) => {
    event.preventDefault()
    dismissError()
    void startLooking(mode, workingOn)
  }
  return (
    <form ref={form} onSubmit={submit} onKeyDown={({ key }) => key === 'Escape' && close()}>
      <header>
        <strong>Work beside somebody</strong>
        <IconButton small icon="close" label="Close" onClick={close} />
      </header>
      <div className={styles.modes}>
        {BODY_DOUBLE_MODES.map(({ id, label, tagline }) => (
          <Radio
            key={id}
            name="body-double-mode"
            checked={mode === id}
            onChange={() => setMode(id)}
            label={
              <span>
                {label}
                <small>{tagline}</small>
              </span>
            }
          />
        ))}
      </div>
      <TextField label="What you work on (optional)" value={workingOn} onChange={setWorkingOn} maxLength={200} />
      {error && (
        <p role="alert" className={styles.error}>
          {error.message}
        </p>
      )}
      <footer>
        {error?.code === 'bd_sign_in' ? (
          <Button tone="primary" onClick={() => useSignInPromptStore.getState().requestOpen()}>
            Sign in
          </Button>
        ) : (
          <Button tone="primary" type="submit">
            Find a body double
          </Button>
        )}
      </footer>
    </form>
  )
}

function Looking() {
  const { myHandle, cancelLooking } = useBodyDoubleStore()
  return (
    <>
      <header>
        <strong>Looking for somebody…</strong>
      </header>
      <p>You are {myHandle}. Go on with your work: this card tells you when there is somebody.</p>
      <footer>
        <Button onClick={cancelLooking}>Stop looking</Button>
      </footer>
    </>
  )
}

function Matched() {
  const { partner, meetingRoomId, enterConnected, endSession } = useBodyDoubleStore()
  return (
    <>
      <header>
        <strong>{partner?.handle} works too</strong>
      </header>
      {partner?.workingOn && <p className={styles.topic}>On: {partner.workingOn}</p>}
      <p>{meetingRoomId ? 'Your camera opens when you join.' : 'You can write to each other.'}</p>
      <footer>
        <Button onClick={endSession}>Not now</Button>
        <Button tone="primary" onClick={() => void enterConnected()}>
          Join
        </Button>
      </footer>
    </>
  )
}

function StatusLine() {
  const mode = useBodyDoubleStore((state) => state.mode)
  const { muted, introEndsAt } = useMeetingRoomStore()
  const [, tick] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    if (introEndsAt === null) return
    const clock = setInterval(tick, 1000)
    return () => clearInterval(clock)
  }, [introEndsAt])
  return (
    mode && <small className={styles.line}>{bodyDoubleLine(mode, { muted, introLeftMs: introEndsAt && introEndsAt - Date.now() })}</small>
  )
}

function Together() {
  const { partner, mode, videoIssue, meetingRoomId, retryVideo, endSession, blockPartner } = useBodyDoubleStore()
  const { status, muted, cameraOff, localStream, toggleMute, toggleCamera } = useMeetingRoomStore()
  const rules = mode && BODY_DOUBLE_RULES[mode]
  return (
    <>
      <header>
        <strong>{partner?.handle}</strong>
        <IconButton
          small
          icon="more_horiz"
          label="More"
          onClick={(event) =>
            openMenu(event.currentTarget, [{ label: 'End and never match again', icon: 'block', danger: true, onClick: blockPartner }])
          }
        />
      </header>
      {partner?.workingOn && <p className={styles.topic}>On: {partner.workingOn}</p>}
      {status === 'in' && meetingRoomId && (
        <div className={styles.tiles}>
          <MeetingTiles arrangement="row" />
        </div>
      )}
      {meetingRoomId && <StatusLine />}
      {videoIssue && (
        <p role="alert" className={styles.error}>
          {videoIssue}{' '}
          <Button small onClick={() => void retryVideo()}>
            Try again
          </Button>
        </p>
      )}
      {rules?.chat && <Chat />}
      <footer className={styles.controls}>
        {status === 'in' && rules?.audio && (
          <CallButton
            icon={muted ? 'mic_off' : 'mic'}
            label={muted ? 'Unmute' : 'Mute'}
            off={muted}
            disabled={!localStream?.getAudioTracks().length}
            onClick={toggleMute}
          />
        )}
        {status === 'in' && (
          <CallButton
            icon={cameraOff ? 'videocam_off' : 'videocam'}
            label={cameraOff ? 'Turn camera on' : 'Turn camera off'}
            off={cameraOff}
            onClick={() => void toggleCamera()}
          />
        )}
        <CallButton icon="call" label="End session" ends onClick={endSession} />
      </footer>
    </>
  )
}

function Chat() {
  const { chat, myHandle, sendChat } = useBodyDoubleStore()
  const [text, setText] = useState('')
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new line is shown
  useEffect(() => void list.current?.scrollTo({ top: list.current.scrollHeight }), [chat])
  const submit = (event: FormEvent) => {
    event.preventDefault()
    sendChat(text)
    setText('')
  }
  return (
    <form onSubmit={submit} className={styles.chat}>
      <div ref={list} role="log">
        {chat.map(({ id, senderHandle, text: words }) => (
          <p key={id}>
            <b>{senderHandle === myHandle ? 'You' : senderHandle}</b> {words}
          </p>
        ))}
      </div>
      <input
        className="zv-field"
        aria-label="Write to your body double"
        placeholder="Write a line"
        maxLength={2000}
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
    </form>
  )
}
