// One call with one other member. Media go from computer to computer; whatever else they tell each other goes through the account service.

import { newId } from '../../../shared/newId.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { postLiveNotification } from '../lib/notice/liveNotification.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { NOT_ALLOWED, OwnDevices } from '../lib/peers/devices.ts'
import { TalkNote } from '../lib/peers/lastTalk.ts'
import { linkPeer, type PeerLink, type PeerSignal, type Place, readPeerSignal } from '../lib/peers/peerLink.ts'
import { connectionSettings } from '../lib/peers/servers.ts'
import { beginTalking } from '../lib/peers/talking.ts'
import type { CallMedia, ReceivedFrame } from '../lib/realtime/frames.ts'
import { onRealtime } from '../lib/realtime/handlers.ts'
import { sendLastWord, sendRealtimeFrame } from '../lib/realtime/socket.ts'
import { accountName } from '../lib/services/personName.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { LiveRecording, useWrapupStore } from '../meetings/index.ts'
import { type CallPeer, type CallState, type ConsentChoice, calledName, type LastCall, NO_TALK, readPeer } from './callState.ts'

/**
 * Everything the two sides tell each other during a call, sent as JSON text in the data field of a
 * callSignal frame. A PeerSignal goes on to the link; takeSignal handles the other kinds itself.
 */
type CallSignal =
  | PeerSignal
  | { kind: 'consent-request'; byName: string }
  | { kind: 'consent-response'; choice: ConsentChoice }
  | { kind: 'recording-stopped' }
  | { kind: 'devices'; sound: boolean; camera: boolean }

const SWITCH = 'zv.calls.transcribe'
/**
 * How long an ended call stays in the store with its peer before the status falls back to idle.
 */
const ENDED_MS = 1500
const LEAST_RECORDING_SEC = 2
/**
 * The speaker key of the user's own voice in a recording. The other voice goes under the account
 * id of the peer.
 */
const ME = 'me'
export const NO_WAY = 'The connection failed. Your network may need a TURN server.'
const LOST = 'The connection was lost. You can call again.'
const IN_A_MEETING = 'You are in a meeting. Leave it to make a call.'

/** What lives as long as one call, and ends with it at once. */
class Talk {
  readonly callId: string
  readonly peer: CallPeer
  readonly devices: OwnDevices
  /**
   * Collects the tracks that arrive. The recorder taps this object, while the store gets a fresh
   * stream for each new track.
   */
  readonly remote = new MediaStream()
  /**
   * True for the caller, false for the one who is called. It decides whether signals are held
   * back, who repeats an acceptance and who declines when the devices fail.
   */
  readonly leads: boolean
  link: PeerLink | null = null
  /** Also after "Stop": what was said until then is wrapped up when the call is over. */
  recording: LiveRecording | null = null
  /**
   * Set at the first connection and never taken back. It chooses between the two failure texts and
   * keeps followLink from doing its first-time work again after an interruption.
   */
  wasConnected = false
  /** For the way back. */
  note: TalkNote<LastCall> | null = null
  /** The caller's offer is ready before anybody answers; it waits here until then. */
  #held: PeerSignal[] | null
  /** What the user said to the present recording of the other side. */
  answered: ConsentChoice | null = null
  readonly #endTalking: () => void
  /** Asked for while it still rings. */
  readonly #settings = connectionSettings()
  /** Signals that come while the servers are still being asked for. */
  #link: Promise<PeerLink | null> = Promise.resolve(null)

  /**
   * A caller starts with an empty list, so signals gather in it. The one who is called starts with
   * null, so signals leave at once.
   */
  constructor(callId: string, peer: CallPeer, { leads, endTalking }: { leads: boolean; endTalking: () => void }) {
    this.callId = callId
    this.peer = peer
    this.leads = leads
    this.#held = leads ? [] : null
    this.#endTalking = endTalking
    this.devices = new OwnDevices({
      changed: (place, track) => {
        void this.link?.fill(place, track)
        const stream = this.devices.stream
        // A changed microphone track has to be tapped anew, or a running recording would stay with
        // the old one.
        if (place === 'sound') this.tapOwn()
        // Devices can still report a change after the call is over. By then the store may belong
        // to another call, so nothing is written.
        if (talk !== this) return
        useCallStore.setState({ localStream: stream, ...(place === 'camera' && { cameraOff: track === null }) })
        this.tellDevices()
      },
      tell: (error) => talk === this && useCallStore.setState({ error }),
    })
  }
  /**
   * Only the current talk may speak. Work that finishes late for an ended call sends nothing.
   */
  signal(data: CallSignal): void {
    const { callId, peer } = this
    if (talk === this) sendRealtimeFrame({ type: 'callSignal', payload: { callId, to: peer.accountId, data: JSON.stringify(data) } })
  }
  /**
   * Reads the mute state from the store, so the store has to be updated before this is called. A
   * muted microphone is reported as no sound even though its track exists.
   */
  tellDevices(): void {
    const { muted } = useCallStore.getState()
    const { sound, camera } = this.devices.sending
    this.signal({ kind: 'devices', sound: sound !== null && !muted, camera: camera !== null })
  }
  askConsent(): void {
    const { account } = useAccountStore.getState()
    this.signal({ kind: 'consent-request', byName: (account && accountName(account)) || 'Your contact' })
  }
  /** Whatever was said while the line to the service was cut is lost. */
  sayAgain(): void {
    // Each line repeats only what may still matter: an acceptance while the first connection is
    // pending, the state of the devices, an open question for consent, a stop of the recording and
    // the last answer given. Receivers cope with hearing these twice.
    const { status, recordingBy, peerConsent } = useCallStore.getState()
    if (status === 'connecting' && !this.leads && !this.wasConnected) tellPeer('callAccept')
    this.link?.resume()
    this.tellDevices()
    if (recordingBy === 'me' && peerConsent === 'pending') this.askConsent()
    if (recordingBy !== 'me' && this.recording) this.signal({ kind: 'recording-stopped' })
    if (this.answered) this.signal({ kind: 'consent-response', choice: this.answered })
  }
  connect(): void {
    // Replaces #link at once with a promise, so offer and receive wait for the server settings
    // instead of finding no link. Before connect has run they get null and do nothing.
    this.#link = this.#settings.then((settings) => {
      // The call may have ended while the settings were on their way; without this check a link
      // would be opened that nobody closes.
      if (talk !== this) return null
      this.link = linkPeer({
        settings,
        leads: this.leads,
        sending: () => this.devices.sending,
        // Read anew for each signal, so the same callback stores signals before release and sends
        // them afterwards.
        send: (signal) => (this.#held ? this.#held.push(signal) : this.signal(signal)),
        onTrack: (place, track) => this.#take(place, track),
        onState: (state) => followLink(this, state),
      })
      return this.link
    })
  }
  async receive(signal: PeerSignal): Promise<void> {
    await (await this.#link)?.receive(signal)
  }
  async offer(): Promise<void> {
    ;(await this.#link)?.offer()
  }
  /** Somebody has answered. */
  release(): void {
    // The list is taken out before sending, and the loop runs without a pause, so held signals
    // leave in their original order ahead of later ones. A second release finds null and sends
    // nothing.
    const held = this.#held ?? []
    this.#held = null
    for (const signal of held) this.signal(signal)
  }
  #take(place: Place, track: MediaStreamTrack): void {
    if (place === 'screen') return
    this.remote.addTrack(track)
    // A new stream object, so that whoever shows it notices the new track.
    useCallStore.setState({ remoteStream: new MediaStream(this.remote.getTracks()) })
    this.tapPeer()
  }
  tapOwn(): void {
    const { stream } = this.devices
    if (stream && useCallStore.getState().recordingBy === 'me') this.recording?.recorder.tap(ME, stream)
  }
  /** The other voice is recorded only after a yes. */
  tapPeer(): void {
    const { recordingBy, peerConsent } = useCallStore.getState()
    if (recordingBy === 'me' && peerConsent === 'accepted') this.recording?.recorder.tap(this.peer.accountId, this.remote)
  }
  /** Everything that hears or shows somebody, at once. */
  close(): void {
    // end calls this after it has cleared talk, so a change reported by the closing devices no
    // longer reaches the store or the peer.
    this.note?.end()
    this.devices.close()
    this.link?.close()
    this.#endTalking()
  }
}

/**
 * The one current call of this window. Code that has waited compares its own Talk with this
 * variable to learn whether its call is still on.
 */
let talk: Talk | null = null
let fading: ReturnType<typeof setTimeout> | undefined

/**
 * Turns the state of the link into the state of the call. After an interruption connectedAt keeps
 * its first value: connected at 1000, cut at 5000 and back at 7000 still gives 1000. The note and
 * the automatic recording start only at the first connection.
 */
function followLink(own: Talk, state: 'connected' | 'interrupted' | 'lost') {
  if (talk !== own) return
  if (state === 'lost') return end('ended', own.wasConnected ? LOST : NO_WAY, { tellsPeer: true })
  if (state === 'interrupted') return useCallStore.setState({ status: 'connecting' })
  useCallStore.setState(({ connectedAt }) => ({ status: 'connected', connectedAt: connectedAt ?? Date.now() }))
  own.tellDevices()
  if (own.wasConnected) return
  own.wasConnected = true
  own.note = new TalkNote({ peer: own.peer, media: useCallStore.getState().media })
  const { transcribesCalls, startTranscribing } = useCallStore.getState()
  if (transcribesCalls) startTranscribing()
}

/**
 * Takes the call and the peer from the store, so it must run before those fields are cleared.
 * Without them it sends nothing.
 */
function tellPeer(type: 'callInvite' | 'callAccept' | 'callDecline' | 'callEnd'): void {
  const { callId, peer, media } = useCallStore.getState()
  if (!callId || !peer) return
  const payload = { callId, to: peer.accountId }
  if (type === 'callInvite') sendRealtimeFrame({ type, payload: { ...payload, media } })
  else if (type === 'callAccept') sendRealtimeFrame({ type, payload })
  else sendLastWord({ type, payload })
}

/**
 * The single way out of a call. The peer is told first, then talk is cleared so that late
 * callbacks fall silent, then the devices and the link are closed. With 'idle' the call and peer
 * vanish at once; with 'ended' they stay until the timer below runs out.
 */
function end(status: 'ended' | 'idle', error: string | null = null, { tellsPeer = false } = {}): void {
  const own = talk
  if (tellsPeer) tellPeer('callEnd')
  talk = null
  own?.close()
  if (own?.recording) void wrapUp(own, own.recording)
  clearTimeout(fading)
  // The card goes too soon for a sentence that says what to do.
  if (error) showNotice({ text: error, icon: 'call' }, 9000)
  if (status === 'idle') {
    useCallStore.setState({ ...NO_TALK, status, callId: null, peer: null, error })
    return
  }
  useCallStore.setState({ ...NO_TALK, status, error })
  // Any earlier timer was cleared above, so a call that ended just before cannot cut short the
  // display of this one.
  fading = setTimeout(() => {
    if (useCallStore.getState().status === 'ended') useCallStore.setState({ status: 'idle', callId: null, peer: null, error: null })
  }, ENDED_MS)
}

async function wrapUp({ peer }: Talk, recording: LiveRecording): Promise<void> {
  // The key is built like the name that nameOf gives the other voice in startTranscribing,
  // fallback included. Change both together, or the speaker and the account no longer carry the
  // same name.
  await useWrapupStore.getState().begin({
    recording,
    accounts: new Map([[calledName(peer, 'Them'), peer.accountId]]),
    attendees: [peer],
    leastSec: LEAST_RECORDING_SEC,
  })
}

/**
 * Returns null when beginTalking refuses because another talk is going on, and leaves the present
 * talk untouched. On success the Talk owns endTalking and calls it when it closes.
 */
function startTalk(callId: string, peer: CallPeer, leads: boolean): Talk | null {
  const endTalking = beginTalking()
  if (!endTalking) return null
  talk = new Talk(callId, peer, { leads, endTalking })
  return talk
}

/**
 * Signals for the link are sorted out first. What remains is chosen by kind, and an unknown kind
 * or unreadable text changes nothing.
 */
function takeSignal(own: Talk, text: unknown) {
  const data = parseJson(text)
  if (!isObject(data)) return
  const signal = readPeerSignal(data)
  if (signal) {
    void own.receive(signal)
    return
  }
  const { recordingBy, transcribesCalls } = useCallStore.getState()
  switch (data.kind) {
    case 'devices':
      // Only a plain true counts as on, so a missing field shows the device as off.
      return useCallStore.setState({ remote: { sound: data.sound === true, camera: data.camera === true } })
    case 'consent-request': {
      // The first answer was lost, not forgotten.
      if (own.answered) return own.signal({ kind: 'consent-response', choice: own.answered })
      // With the setting on, the answer is yes without a question on the screen.
      if (transcribesCalls) return answerConsent('accepted')
      const byName =
        typeof data.byName === 'string' && data.byName.trim() ? data.byName.trim().slice(0, 100) : calledName(own.peer, 'Your contact')
      return useCallStore.setState({ consentAsk: { byName } })
    }
    case 'consent-response':
      // An answer counts only while this side records. One that arrives after the user has stopped
      // is ignored, as is any other choice.
      if (recordingBy !== 'me' || (data.choice !== 'accepted' && data.choice !== 'declined')) return
      useCallStore.setState({ peerConsent: data.choice })
      // A no can follow an earlier yes, so the voice is untapped. The tapPeer call below then does
      // nothing, because consent is no longer 'accepted'.
      if (data.choice === 'declined') own.recording?.recorder.untap(own.peer.accountId)
      return own.tapPeer()
    case 'recording-stopped':
      // Nobody records any more, so there is nothing left to answer.
      own.answered = null
      useCallStore.setState({ consentAsk: null })
      // If this user is the one recording, the peer's stop leaves that recording alone.
      if (recordingBy === 'peer') useCallStore.setState({ transcribing: false, recordingBy: null })
  }
}

/**
 * The answer is kept on the talk so that it can be repeated when the peer asks again or the line
 * returns. When the user is recording too, recordingBy stays 'me' even after a yes.
 */
function answerConsent(choice: ConsentChoice): void {
  if (talk) talk.answered = choice
  talk?.signal({ kind: 'consent-response', choice })
  const isMine = useCallStore.getState().recordingBy === 'me'
  useCallStore.setState({ consentAsk: null, ...(choice === 'accepted' && !isMine && { transcribing: true, recordingBy: 'peer' }) })
}

function takeInvite({ callId, from, media }: Record<string, unknown>) {
  const peer = readPeer(from)
  if (typeof callId !== 'string' || !peer) return
  const { status, callId: current } = useCallStore.getState()
  // The caller was away for a moment and rings again. An answer given already has not arrived.
  if (current === callId && status !== 'ended') {
    // While it still rings here there is no answer to repeat. In a later state the acceptance is
    // sent once more.
    if (status !== 'incoming') tellPeer('callAccept')
    return
  }
  // Nobody rings from within a call: their side of this one is gone, as after a crash.
  if (talk?.wasConnected && talk.peer.accountId === peer.accountId) end('ended')
  // A call that has just ended only shows its last sentence.
  if (talk || !startTalk(callId, peer, false)) {
    // Sent directly, because tellPeer would name the call in the store, which is not the one being
    // refused.
    return sendRealtimeFrame({ type: 'callDecline', payload: { callId, to: peer.accountId } })
  }
  clearTimeout(fading)
  const kind = media === 'audio' ? 'audio' : 'video'
  useCallStore.setState({ ...NO_TALK, status: 'incoming', callId, peer, media: kind, error: null })
  postLiveNotification(`Incoming ${kind} call`, `${calledName(peer, 'Someone')} is calling`, { force: true, tag: `call-${callId}` })
}

/**
 * An invitation brings its own call id and is handled first. Every other frame must name the
 * current call, so a late frame from an earlier one is ignored.
 */
function take({ type, payload }: ReceivedFrame) {
  if (type === 'callIncoming') return takeInvite(payload)
  const { callId, peer, status } = useCallStore.getState()
  if (!callId || payload.callId !== callId || !talk) return
  switch (type) {
    case 'callDeclined':
      return end('ended', `${calledName(peer, 'They')} declined the call.`)
    case 'callEnded':
      // The other side gave up while this computer was away, as behind a closed lid.
      return end('ended', status === 'connecting' && talk.wasConnected ? LOST : null)
    case 'callAccepted':
      // The acceptance can arrive more than once; a repeat finds the status changed and releases
      // nothing.
      if (status !== 'calling') return
      useCallStore.setState({ status: 'connecting' })
      return talk.release()
    case 'callSignal':
      if (typeof payload.from === 'string' && payload.from !== talk.peer.accountId) return
      return takeSignal(talk, payload.data)
  }
}

/** Opens what the call needs; false when it ended meanwhile, or cannot go on. */
async function openDevices(own: Talk, media: CallMedia): Promise<boolean> {
  // Waits as long as the system takes to ask the user. If the call ended meanwhile, end has
  // already run and must not run again.
  const error = await own.devices.open({ sound: true, camera: media === 'video' })
  if (talk !== own) return false
  if (!error) {
    // A video call goes on with sound alone when there is no camera track.
    if (media === 'video' && !own.devices.sending.camera) useCallStore.setState({ cameraOff: true })
    return true
  }
  // The one who is called has to decline so that the caller stops waiting. A caller who fails here
  // has not sent the invitation yet.
  if (!own.leads) tellPeer('callDecline')
  end('ended', error || NOT_ALLOWED)
  return false
}

export const useCallStore = createWindowStore<CallState>((set, get) => ({
  status: 'idle',
  callId: null,
  peer: null,
  media: 'video',
  error: null,
  ...NO_TALK,
  ready: false,
  transcribesCalls: readStored(SWITCH) === true,

  init() {
    // A second run would register the handlers twice, and each frame would then be taken twice.
    if (get().ready) return
    onRealtime('call', take)
    // What was said while the socket was down is lost; the call itself goes on.
    onRealtime('reconnect', () => {
      // A caller who is still ringing sends the invitation again with the same call id, which
      // takeInvite recognises. In other states the talk repeats what may have been lost.
      if (get().status === 'calling') tellPeer('callInvite')
      else talk?.sayAgain()
    })
    // A window that closes leaves nobody waiting.
    addEventListener('pagehide', () => get().status !== 'idle' && get().hangup())
    set({ ready: true })
  },

  async startCall(peer, media) {
    if (get().status !== 'idle' && get().status !== 'ended') return
    const callId = newId()
    const own = startTalk(callId, peer, true)
    clearTimeout(fading)
    if (!own) {
      // No talk exists here, so the store is given the peer by hand and then shows an ended call
      // with the reason.
      set({ ...NO_TALK, callId: null, peer, media })
      return end('ended', IN_A_MEETING)
    }
    set({ ...NO_TALK, status: 'calling', callId, peer, media, error: null })
    // Nobody is rung before the devices are open. Hanging up during the question leaves through
    // this return.
    if (!(await openDevices(own, media))) return
    own.connect()
    // The offer is prepared while it rings and stays in the held list until callAccepted arrives.
    void own.offer()
    tellPeer('callInvite')
  },

  async accept() {
    const { status, media, transcribesCalls, startTranscribing } = get()
    const own = talk
    if (status !== 'incoming' || !own) return
    // Changed before anything waits, so a second press fails the check above.
    set({ status: 'connecting' })
    own.connect()
    tellPeer('callAccept')
    // Devices may take longer than all else, so the way to the other side is found meanwhile.
    if ((await openDevices(own, media)) && transcribesCalls) startTranscribing()
  },
  decline() {
    // Has to come first, because ending with 'idle' removes the call id that tellPeer needs.
    tellPeer('callDecline')
    end('idle')
  },
  hangup() {
    // A second hangup clears the ended call at once instead of waiting for the timer.
    if (get().status === 'ended') return end('idle')
    end('ended', null, { tellsPeer: true })
  },

  answerCallConsent(choice) {
    if (get().consentAsk) answerConsent(choice)
  },
  startTranscribing() {
    const own = talk
    const stream = own?.devices.stream
    // Needs both an own stream and a connected status. Both followLink and accept call this, so
    // whichever is ready last starts the recording and the earlier call returns here.
    if (!own || !stream || get().recordingBy === 'me' || get().status !== 'connected') return
    const { peer } = own
    // Stopping keeps the recording, so starting again continues the same one and a call leaves one
    // recording behind.
    own.recording ??= new LiveRecording({
      about: () => ({ title: `Call with ${calledName(peer, 'someone')}` }),
      nameOf: (speaker) => (speaker === ME ? 'You' : calledName(peer, 'Them')),
    })
    set({ transcribing: true, recordingBy: 'me', peerConsent: 'pending' })
    own.tapOwn()
    own.askConsent()
  },
  stopTranscribing() {
    const own = talk
    if (!own?.recording || get().recordingBy !== 'me') return
    // Only the voices are removed. The recording itself stays on the talk until end hands it to
    // wrapUp.
    for (const speaker of [ME, own.peer.accountId]) own.recording.recorder.untap(speaker)
    own.signal({ kind: 'recording-stopped' })
    set({ transcribing: false, recordingBy: null, peerConsent: null })
  },
  setTranscribesCalls(on) {
    writeStored(SWITCH, on)
    set({ transcribesCalls: on })
    // Turning the setting on starts recording a connected call right away; turning it off does not
    // stop a recording that runs.
    if (on) get().startTranscribing()
  },

  toggleMute() {
    if (!talk || !get().localStream) return
    const muted = !get().muted
    // The store is written before tellDevices, which reads the mute state from there.
    talk.devices.setMuted(muted)
    set({ muted })
    talk.tellDevices()
  },
  async toggleCamera() {
    const own = talk
    if (!own || get().media !== 'video') return
    const cameraOff = !get().cameraOff
    set({ cameraOff, error: null })
    const error = await own.devices.setCamera(!cameraOff)
    // The switch moved at once, so a failure moves it back, unless another call has taken over
    // meanwhile.
    if (talk === own && error) set({ cameraOff: true, error })
  },
}))
