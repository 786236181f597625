// The meeting room that the user is in: who is there, what is shared, who agreed to be written down, and the user's own notes.
import { BODY_DOUBLE_RULES } from '../../../../shared/meetings/bodyDouble.ts'
import { newMeetingRoomId } from '../../../../shared/meetings/room.ts'
import { api } from '../../lib/api/index.ts'
import { postLiveNotification } from '../../lib/notice/liveNotification.ts'
import { NO_CAMERA_FOUND, NOTHING_FOUND } from '../../lib/peers/devices.ts'
import { beginTalking } from '../../lib/peers/talking.ts'
import type { ReceivedFrame } from '../../lib/realtime/frames.ts'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { sendLastWord, sendRealtimeFrame } from '../../lib/realtime/socket.ts'
import { accountName, personName } from '../../lib/services/personName.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { getMeetingOrigin } from '../origin.ts'
import { saveNotesAlone } from '../run/documents.ts'
import { LiveRecording } from '../run/liveRecording.ts'
import { YOU } from '../run/questions.ts'
import { useWrapupStore } from '../run/wrapup.ts'
import { noteRoom } from './lastRoom.ts'
import { Room } from './room.ts'
import { type DockSide, EMPTY, NO_RECORDING, type Participant, type RoomFields, type RoomState } from './roomState.ts'
import { type ConsentMap, type RoomPerson, type RoomSignal, readPerson, readRoomSignal } from './signals.ts'

const DOCK_SIDE = 'zv.meet.dockSide'
const MOST_LIVE_LINES = 60
const LEAST_RECORDING_SEC = 2
const ME = 'me'
const IN_A_CALL = 'You are in a call. End it to join the meeting.'

/**
 * A missing or unknown value gives the right side, and so does a storage that throws. 'right'
 * itself needs no check, being the fallback.
 */
function readDockSide(): DockSide {
  try {
    const stored = localStorage.getItem(DOCK_SIDE)
    return stored === 'left' || stored === 'top' || stored === 'bottom' ? stored : 'right'
  } catch {
    return 'right'
  }
}

/**
 * The live room stands outside the store because it is an object with connections, not data to
 * render. Code that waits keeps its own reference and compares it with this one afterwards: if
 * they differ, the user has left or changed rooms, and the late result must not touch the store.
 */
let room: Room | null = null
let intro: ReturnType<typeof setTimeout> | undefined
const ownId = () => useAccountStore.getState().account?.id ?? ''
const state = () => useMeetingRoomStore.getState()
const nameOfMember = (accountId: string) => {
  const member = state().participants.get(accountId)
  return (member && personName(member)) || 'Someone'
}
/** The key in a recording: the user's own voice has one that no account can have. */
const isMine = (speaker: string) => speaker === ME || speaker === ownId()

/**
 * Changes to somebody who is not in the map are dropped, so a late event cannot bring back a
 * member who has left. The map is copied because subscribers notice a change by its identity.
 */
function setMember(accountId: string, change: Partial<Participant>): void {
  useMeetingRoomStore.setState(({ participants }) => {
    const known = participants.get(accountId)
    return known ? { participants: new Map(participants).set(accountId, { ...known, ...change }) } : {}
  })
}
/**
 * The name in the room's known list is renewed on each call, while an entry in the store is made
 * once. Somebody announced again, as after a reconnect, therefore keeps their streams and flags.
 */
function addMember(person: RoomPerson): void {
  room?.known.set(person.accountId, { name: personName(person) || 'Someone', handle: person.handle })
  useMeetingRoomStore.setState(({ participants }) => {
    if (participants.has(person.accountId)) return {}
    const fresh = { ...person, stream: null, screenStream: null, connected: false, sound: true, camera: true, sharing: false }
    return { participants: new Map(participants).set(person.accountId, fresh) }
  })
}

/** A voice is recorded while this user records and its owner has said yes. */
function tapMember(accountId: string): void {
  const { recordingBy, consent, participants } = state()
  const stream = participants.get(accountId)?.stream
  if (recordingBy === ownId() && consent[accountId] === 'accepted' && stream) room?.recording?.recorder.tap(accountId, stream)
}
/**
 * The user's own consent is not looked up here: setTranscribing enters it as accepted in the same
 * step that makes them the recorder.
 */
function tapOwn(): void {
  const stream = room?.devices.stream
  if (stream && state().recordingBy === ownId()) room?.recording?.recorder.tap(ME, stream)
}
const ownName = (otherwise: string) => {
  const { account } = useAccountStore.getState()
  return (account && accountName(account)) || otherwise
}
const request = (): RoomSignal => ({ kind: 'consent-request', by: ownId(), byName: ownName('The host') })

/**
 * Tells one member, or everybody when `to` is left out. Sound counts as on when there is a track
 * and the user is not muted, so the store's muted flag has to be set before this is called. The
 * view height goes to a single member, since it differs from one to the next.
 */
function tellDevices(to?: string): void {
  if (!room) return
  const { sound, camera, screen } = room.devices.sending
  const signals: RoomSignal[] = [
    { kind: 'devices', sound: sound !== null && !state().muted, camera: camera !== null },
    { kind: 'screen', on: screen !== null },
    ...(to ? [{ kind: 'view', height: room.heightOf(to) } as const] : []),
  ]
  for (const signal of signals) {
    if (to) room.signal(to, signal)
    else room.signalAll(signal)
  }
}

/**
 * Builds the room with callbacks that carry its changes into the store. They can fire after the
 * user has left, so each first checks that this room is still the current one. The caller has to
 * assign the result to `room`, or the callbacks do nothing.
 */
function enterRoom(own: { id: string; title: string }, endTalking: () => void): Room {
  const entered: Room = new Room(
    { ...own, ownId: ownId() },
    {
      ownChanged(place) {
        if (room !== entered) return
        const { screen } = entered.devices.sending
        // cameraOff follows the device when the camera itself changed. A change of sound or screen
        // leaves it alone and so cannot undo a choice that is still being carried out.
        useMeetingRoomStore.setState({
          localStream: entered.devices.stream,
          ...(place === 'camera' && { cameraOff: entered.devices.sending.camera === null }),
          sharingScreen: screen !== null,
          screenStream: screen && new MediaStream([screen]),
        })
        // Sound that opens or changes during a recording has to be handed to the recorder again.
        if (place === 'sound') tapOwn()
        tellDevices()
      },
      memberChanged(accountId, change) {
        if (room !== entered) return
        setMember(accountId, change)
        // Covers a stream that comes after the consent. When the consent comes after the stream,
        // takeSignal does the tapping, so either order works.
        if (change.stream) tapMember(accountId)
      },
      tell: (error) => room === entered && useMeetingRoomStore.setState({ error }),
    },
    endTalking,
  )
  return entered
}

interface Entrance {
  audio?: boolean
  bodyDouble?: RoomFields['bodyDouble']
  startMuted?: boolean
}
/**
 * Takes the user from idle into a room and says whether that worked. It checks the sign-in, claims
 * the right to talk, opens the devices, and then joins. The status turns to joining before the
 * first wait, so a second call in the meantime is refused.
 */
async function enter(
  roomId: string,
  title: string,
  { audio = true, bodyDouble = null, startMuted = false }: Entrance = {},
): Promise<boolean> {
  if (state().status !== 'idle') return false
  if (!useAccountStore.getState().sessionToken) {
    useSignInPromptStore.getState().requestOpen()
    useMeetingRoomStore.setState({ error: 'Sign in to meet others.' })
    return false
  }
  // Gives nothing while a call is going on. Otherwise the function it returns is handed to the
  // room, which is how the claim ends with the room.
  const endTalking = beginTalking()
  if (!endTalking) {
    useMeetingRoomStore.setState({ error: IN_A_CALL })
    return false
  }
  const own = enterRoom({ id: roomId, title }, endTalking)
  room = own
  useMeetingRoomStore.setState({ ...EMPTY, status: 'joining', error: null, roomId, title, bodyDouble, muted: startMuted })
  // Set before the devices open, so that a room entered muted does not start out with the mute
  // unset.
  own.devices.setMuted(startMuted)
  const error = await own.devices.open({ sound: audio, camera: true })
  // The user may have left while the devices were opening. leave has then closed this room and
  // reset the store already.
  if (room !== own) return false
  // Somebody without any device can still see and hear the others.
  if (error && error !== NOTHING_FOUND && error !== NO_CAMERA_FOUND) {
    // Cleared before closing, so that callbacks set off by the closing no longer pass the check
    // for the current room.
    room = null
    own.close()
    useMeetingRoomStore.setState({ ...EMPTY, error })
    return false
  }
  useMeetingRoomStore.setState({
    status: 'in',
    incomingInvite: null,
    joinedAtMs: own.joinedAt,
    cameraOff: !own.devices.sending.camera,
    error: error && `${error} You can see and hear the others.`,
  })
  // Joined after the devices are settled and the store says 'in', so the members who answer meet a
  // room that knows what it can send.
  own.join()
  // A meeting with a body double leaves no note behind, just as leave saves no notes for it.
  if (!bodyDouble) own.note = noteRoom({ roomId, title, origin: getMeetingOrigin(), notes: '', moments: [], joinedAt: own.joinedAt })
  return true
}
/** The window goes. What stands in the room's note is taken up by the next one. */
function leaveAtOnce(): void {
  const own = room
  if (!own) return
  // Said before the leave frame, while this user still belongs to the room. There is no wrap-up
  // here, unlike in leave, and the store is not reset since the window is going.
  if (state().recordingBy === ownId()) own.signalAll({ kind: 'recording-stopped' })
  sendRealtimeFrame({ type: 'meetingLeave', payload: { roomId: own.id } })
  room = null
  own.close()
}

/**
 * An invite without a room id or a readable sender is ignored, and so is one to the room the user
 * is in. A newer invite replaces the one on show. A blank title is left out, so that the notice
 * says 'a meeting'.
 */
function takeInvite({ roomId, title, from }: Record<string, unknown>): void {
  const person = readPerson(from)
  if (typeof roomId !== 'string' || !person || roomId === state().roomId) return
  const name = typeof title === 'string' && title.trim() ? title.trim() : undefined
  useMeetingRoomStore.setState({ incomingInvite: { roomId, from: person, ...(name && { title: name }) } })
  const who = personName(person) || 'Someone'
  postLiveNotification('Meeting invite', `${who} invited you to ${name ?? 'a meeting'}`, { force: true, tag: `meet-${roomId}` })
}

/** Asked by themselves, and everybody learns the new list. */
function askNewcomer(accountId: string): void {
  const { recordingBy, consent } = state()
  if (!room || recordingBy !== ownId()) return
  // Somebody whose line was cut has answered already.
  if (consent[accountId] !== 'accepted' && consent[accountId] !== 'declined') {
    // Stored before the list goes out, since the list is read afresh below. With {me: accepted, a:
    // accepted} and a newcomer b, everybody receives {me: accepted, a: accepted, b: pending}.
    useMeetingRoomStore.setState({ consent: { ...consent, [accountId]: 'pending' } })
    room.signal(accountId, request())
  }
  room.signalAll({ kind: 'consent-state', by: ownId(), consent: state().consent })
}

/**
 * Brings in a person from the roster or one just announced. `offers` says which side starts the
 * connection: the one who receives the roster offers to those on it, and those who hear of a
 * joining peer wait. This keeps both sides from offering at once.
 */
function arrive(value: unknown, offers: boolean): void {
  const person = readPerson(value)
  if (!person || !room || person.accountId === ownId()) return
  const own = room
  // Comes before meeting them, because setMember drops changes for somebody who has no entry yet.
  addMember(person)
  void own.meet(person, offers).then(() => {
    // Devices and consent are told once the meeting is done, and not at all if the user has left
    // by then.
    if (room !== own) return
    tellDevices(person.accountId)
    askNewcomer(person.accountId)
  })
}

/**
 * Stops the recording of their voice, drops the connection, and then clears the store. Their
 * consent goes too, so somebody who comes back after this is asked again.
 */
function depart(accountId: string): void {
  room?.recording?.recorder.untap(accountId)
  room?.forget(accountId)
  useMeetingRoomStore.setState(({ participants, consent, recordingBy }) => {
    const others = new Map(participants)
    others.delete(accountId)
    const { [accountId]: _, ...consents } = consent
    // Whoever recorded has gone, and the recording with them.
    return { participants: others, consent: consents, ...(recordingBy === accountId && NO_RECORDING) }
  })
}

/**
 * Handles what one member says. `from` comes from the frame around the signal, so where a signal
 * also names its author in `by`, the two must agree.
 */
function takeSignal(from: string, signal: RoomSignal) {
  if (!room) return
  const { consent, recordingBy, consentAsk, bodyDouble } = state()
  const set = useMeetingRoomStore.setState
  switch (signal.kind) {
    case 'offer':
    case 'answer':
    case 'candidate':
      // An offer can overtake the news that its sender has joined. The account id then stands in
      // as the handle, so that there is an entry for the stream to land in.
      if (!state().participants.has(from)) addMember({ accountId: from, handle: from })
      return void room.receive(from, signal)
    case 'devices':
      return setMember(from, { sound: signal.sound, camera: signal.camera })
    case 'unlinked':
      return void room.linkAnew(from)
    case 'view':
      return room.fit(from, signal.height)
    case 'screen':
      // Starting a share turns everybody to the collaborate layout. Ending it leaves the layout,
      // which the user may have chosen.
      setMember(from, { sharing: signal.on })
      return signal.on ? set({ layout: 'collaborate' }) : undefined
    case 'consent-request':
      // Nobody asks in another's name, and two strangers never record each other.
      if (signal.by !== from || bodyDouble || recordingBy === ownId()) return
      // The first answer was lost, not forgotten.
      if (recordingBy === from && (consent[ownId()] === 'accepted' || consent[ownId()] === 'declined')) {
        return room.signal(from, { kind: 'consent-response', choice: consent[ownId()] as 'accepted' | 'declined' })
      }
      // Whoever asks has agreed by asking, while this user is pending until answerConsent. Setting
      // transcribing as well keeps setTranscribing from starting a second recording here.
      return set({
        transcribing: true,
        recordingBy: from,
        consentAsk: { by: from, byName: signal.byName },
        consent: { ...consent, [from]: 'accepted', [ownId()]: 'pending' },
      })
    case 'consent-response':
      // Stored first, because tapMember reads the consent from the store. After a refusal the
      // voice is untapped, and tapMember then does nothing.
      set({ consent: { ...consent, [from]: signal.choice } })
      if (signal.choice === 'declined') room.recording?.recorder.untap(from)
      return tapMember(from)
    case 'consent-state': {
      if (signal.by !== from || bodyDouble || recordingBy === ownId()) return
      // Makes up for a request that was lost. If the recorder lists this user as pending, no
      // question is open and no answer is stored, the question is opened now. With a stored
      // 'accepted' it stays closed, and below that answer wins over the recorder's list, which may
      // have been sent before the answer got there.
      const isOpen = signal.consent[ownId()] === 'pending' && !consentAsk && !(ownId() in consent && consent[ownId()] !== 'pending')
      return set({
        transcribing: true,
        recordingBy: from,
        consent: { ...signal.consent, ...(consent[ownId()] && { [ownId()]: consent[ownId()] }) } as ConsentMap,
        ...(isOpen && { consentAsk: { by: from, byName: nameOfMember(from) } }),
      })
    }
    case 'recording-stopped':
      // Word from anybody but the one who records changes nothing.
      if (recordingBy === from) set(NO_RECORDING)
  }
}

/**
 * Invites are handled first because they come without a room. The other frames count only when
 * they name the current room, which drops stragglers from one just left.
 */
function take({ type, payload }: ReceivedFrame) {
  if (type === 'meetingInvited') return takeInvite(payload)
  if (type === 'meetingInviteOver') return state().incomingInvite?.roomId === payload.roomId ? state().dismissInvite() : undefined
  if (!room || payload.roomId !== room.id) return
  const from = typeof payload.from === 'string' ? payload.from : null
  switch (type) {
    case 'meetingRoster': {
      const peers = Array.isArray(payload.peers) ? payload.peers : []
      // After a reconnect the roster is the truth: members it lacks are removed, and those on it
      // are met again. With a and b in the store and a roster of b and c, a departs while b and c
      // arrive.
      const here = new Set(peers.map((peer) => readPerson(peer)?.accountId))
      // Who left while the line was cut.
      for (const accountId of state().participants.keys()) if (!here.has(accountId)) depart(accountId)
      for (const peer of peers) arrive(peer, true)
      return
    }
    case 'meetingPeerJoined':
      return arrive(payload.peer, false)
    case 'meetingPeerLeft':
      return typeof payload.accountId === 'string' ? depart(payload.accountId) : undefined
    case 'meetingSignal': {
      const signal = readRoomSignal(payload.data)
      if (from && signal) takeSignal(from, signal)
    }
  }
}

function newRecording(own: Room): LiveRecording {
  // Names are looked up through the room passed in, not the current one, so they still resolve
  // after leave has cleared that.
  return new LiveRecording({
    about() {
      const origin = getMeetingOrigin()
      const place = origin?.kind === 'calendar' && { blockId: origin.blockId ?? null, seriesId: origin.seriesId ?? null }
      return { title: own.title || 'Meeting', ...place }
    },
    nameOf: (speaker) => (isMine(speaker) ? YOU : (own.known.get(speaker)?.name ?? 'Someone')),
  })
}

/**
 * Turns pieces of sound into lines for the live panel. A piece that fails or holds no words is
 * skipped, and the recording goes on.
 */
function hearLive(own: Room): void {
  const { recorder } = own.recording ?? {}
  // It may have rested since the recording began.
  void api.voiceNote.preloadLocal().catch(() => {})
  recorder?.enableLive((speaker, samples) => {
    // Taken before the transcription, so its delay does not count. With a start at 10000, sound at
    // 14000 and words back at 15500, the line stands at 4000.
    const atMs = Date.now() - recorder.startedAt
    void api.voiceNote
      .transcribeLive(samples)
      .then((heard) => {
        if (room !== own || !heard.ok || !heard.text.trim()) return
        const line = { accountId: speaker, name: isMine(speaker) ? YOU : nameOfMember(speaker), atMs, text: heard.text.trim() }
        // The panel may have been closed while the words were on their way, so this is checked at
        // the moment of adding. With 60 lines there, a new one pushes out the oldest.
        useMeetingRoomStore.setState(({ liveLines, liveOpen }) =>
          liveOpen ? { liveLines: [...liveLines, line].slice(-MOST_LIVE_LINES) } : {},
        )
      })
      .catch((fault: unknown) => console.warn('[meetings] no live words:', fault))
  })
}

export const useMeetingRoomStore = createWindowStore<RoomState>((set, get) => ({
  ...EMPTY,
  error: null,
  incomingInvite: null,
  ready: false,
  dockSide: readDockSide(),

  init() {
    // A second call must not register the handlers twice, or each frame would be taken twice.
    if (get().ready) return
    onRealtime('meeting', take)
    // Joining again after a cut line lets the next roster sort out who came and went. While still
    // joining, enter does this itself.
    onRealtime('reconnect', () => room && get().status === 'in' && room.join())
    addEventListener('pagehide', leaveAtOnce)
    set({ ready: true })
  },
  async start(title) {
    const roomId = newMeetingRoomId()
    return (await enter(roomId, title)) ? roomId : null
  },
  join: (roomId, title = 'Meeting') => enter(roomId, title),
  async joinBodyDouble(roomId, bodyDouble) {
    // enter would refuse as well, but without a word to the user.
    if (get().status !== 'idle') {
      set({ error: 'Leave your current meeting to see your body double.' })
      return false
    }
    const { audio, startMuted, introMs } = BODY_DOUBLE_RULES[bodyDouble.mode]
    if (!(await enter(roomId, `Body double · ${bodyDouble.partnerHandle}`, { audio, startMuted, bodyDouble }))) return false
    const own = room
    set({ layout: 'collaborate', ...(introMs !== null && { introEndsAt: Date.now() + introMs }) })
    if (introMs === null) return true
    // Mutes the user when the introduction is over. A timer that outlives its room finds another
    // one, or none, and does nothing.
    intro = setTimeout(() => {
      if (!own || room !== own) return
      own.devices.setMuted(true)
      // Stored before the members are told, because tellDevices reads the muted flag from the
      // store.
      set({ muted: true, introEndsAt: null })
      tellDevices()
    }, introMs)
    return true
  },
  invite({ accountId }) {
    const { roomId, title, status, bodyDouble } = get()
    if (status !== 'in' || !roomId || bodyDouble) return
    sendRealtimeFrame({ type: 'meetingInvite', payload: { roomId, to: accountId, ...(title && { title }) } })
  },
  async acceptInvite() {
    const { incomingInvite, status, leave, join } = get()
    if (!incomingInvite) return
    set({ incomingInvite: null })
    // leave resets the store before it returns, so join finds the status idle.
    if (status !== 'idle') leave()
    await join(incomingInvite.roomId, incomingInvite.title)
  },
  dismissInvite: () => set({ incomingInvite: null }),

  async toggleScreenShare() {
    const own = room
    if (!own || get().status !== 'in' || get().bodyDouble) return
    if (get().sharingScreen) return own.devices.stop('screen')
    set({ error: null })
    const isShared = await own.devices.shareScreen()
    // Choosing a screen can take long. If the user has left meanwhile, neither the layout nor an
    // error belongs in the store.
    if (room !== own) return
    set(isShared ? { layout: 'collaborate' } : { error: 'Screen share was cancelled or not permitted.' })
  },

  // Starts or stops this user's recording. Turning it off works for the one who records, and
  // turning it on is refused while anybody does. The recording object stays in the room after a
  // stop, so starting again in the same stay goes on with it.
  setTranscribing(on) {
    const own = room
    if (!own || get().status !== 'in' || get().bodyDouble) return
    const records = get().recordingBy === ownId()
    if (!on) {
      if (!records) return
      // What was said so far is wrapped up at the end.
      for (const speaker of [ME, ...get().participants.keys()]) own.recording?.recorder.untap(speaker)
      own.recording?.recorder.disableLive()
      own.signalAll({ kind: 'recording-stopped' })
      return set(NO_RECORDING)
    }
    if (get().transcribing) return
    void api.voiceNote.preloadLocal().catch(() => {})
    own.recording ??= newRecording(own)
    const others = [...get().participants.keys()].map((accountId) => [accountId, 'pending'] as const)
    // Has to come before tapOwn, which checks who records. With members a and b the map starts as
    // {own id: accepted, a: pending, b: pending}, and each voice is tapped once its owner's answer
    // arrives.
    set({ transcribing: true, recordingBy: ownId(), consentAsk: null, consent: Object.fromEntries([[ownId(), 'accepted'], ...others]) })
    tapOwn()
    own.signalAll(request())
  },
  // The answer goes to everybody and not just to the recorder, since each window keeps its own
  // list of consents.
  answerConsent(choice) {
    const { consentAsk, consent } = get()
    if (!consentAsk || !room) return
    set({ consentAsk: null, consent: { ...consent, [ownId()]: choice } })
    room.signalAll({ kind: 'consent-response', choice })
  },
  setLiveOpen(liveOpen) {
    // Stored before listening begins, because lines that arrive while the panel counts as closed
    // are dropped.
    set({ liveOpen })
    if (!room?.recording) return
    if (liveOpen) hearLive(room)
    else room.recording.recorder.disableLive()
  },

  setNotes(notes) {
    set({ notes })
    room?.note?.change({ notes })
  },
  markMoment() {
    // Counted from the recording if there is one, else from joining. With a start at 50000, a mark
    // at 62000 is kept as 12000. Outside a room neither exists and nothing is marked.
    const start = room?.recording?.recorder.startedAt ?? get().joinedAtMs
    if (!start) return
    const moments = [...get().moments, Date.now() - start]
    set({ moments })
    room?.note?.change({ moments })
  },
  setLayout: (layout) => set({ layout }),
  setDockSide(dockSide) {
    set({ dockSide })
    try {
      localStorage.setItem(DOCK_SIDE, dockSide)
    } catch {
      // It holds until the next start.
    }
  },
  toggleMute() {
    // Without a microphone there is nothing to mute, and the flag stays as it was.
    if (!room?.devices.sending.sound) return
    const muted = !get().muted
    room.devices.setMuted(muted)
    set({ muted })
    tellDevices()
  },
  async toggleCamera() {
    const own = room
    if (!own) return
    const cameraOff = !get().cameraOff
    // Shown at once, before the camera has answered. If it fails, the flag goes back to off and
    // the error is shown.
    set({ cameraOff, error: null })
    const error = await own.devices.setCamera(!cameraOff)
    if (room === own && error) set({ cameraOff: true, error })
  },

  // Says goodbye, hands on what is to be kept, and clears the room. Notes and moments are read
  // first, since the reset at the end empties them. With a recording they go into the wrap-up;
  // without one they are saved alone, unless this was a body double.
  leave() {
    const own = room
    if (!own) return
    const { recordingBy, notes, moments, bodyDouble } = get()
    if (recordingBy === ownId()) own.signalAll({ kind: 'recording-stopped' })
    // The condition holds as long as the user is not back in the same room, where a late goodbye
    // would take them out again.
    sendLastWord({ type: 'meetingLeave', payload: { roomId: own.id } }, () => room?.id !== own.id)
    clearTimeout(intro)
    if (own.recording) {
      const people = [...own.known]
      void useWrapupStore.getState().begin({
        recording: own.recording,
        title: own.title,
        accounts: new Map(people.map(([accountId, { name }]) => [name, accountId])),
        notes,
        moments,
        attendees: people.map(([accountId, { handle }]) => ({ accountId, handle })),
        leastSec: LEAST_RECORDING_SEC,
      })
    } else if (!bodyDouble) void saveNotesAlone({ title: own.title, notes, moments, time: own.joinedAt })
    // As in enter, cleared before closing so that late callbacks are ignored. The store is reset
    // last, which allows the next room.
    room = null
    own.close()
    set(EMPTY)
  },
}))
Object.assign(globalThis, { __zvMeetingRoom: useMeetingRoomStore })

export const speakingMembers = (): readonly string[] => room?.speaking() ?? []
/** How high a member's picture is shown here; 0 when it no longer is. */
export const showMember = (accountId: string, height: number): void => room?.show(accountId, height)
export const ownDevices = () => room?.devices ?? null
