/*
 * These tests drive the call store through a fake desktop core: hear feeds in frames as if the
 * service had sent them, and sent lists what the store gave out. The browser's streams and devices
 * are replaced by small fakes, and a test decides itself when the system answers a request for the
 * microphone or camera. The store is shared by the whole run, so each test gets a fresh core and
 * socket and is followed by hangups that bring the store back to idle. The last tests need no call
 * and check partner matching between windows, the devices and the remembered talk directly.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { OwnDevices } from '../lib/peers/devices.ts'
import { readLastTalk, TalkNote } from '../lib/peers/lastTalk.ts'
import { readStunAddresses } from '../lib/peers/servers.ts'
import { dispatchText } from '../lib/realtime/handlers.ts'
import { connectRealtime, disconnectRealtime } from '../lib/realtime/socket.ts'
import { BridgeMatcher, type DoubleTransport } from './bodyDouble/bridgeMatcher.ts'
import type { MatcherEvents } from './bodyDouble/matcher.ts'
import { useCallStore } from './callStore.ts'

/**
 * Has just what the tests need of a media track; readyState shows afterwards whether somebody
 * stopped it.
 */
class FakeTrack extends EventTarget {
  readyState = 'live'
  enabled = true
  readonly kind: string
  constructor(kind: string) {
    super()
    this.kind = kind
  }
  stop() {
    this.readyState = 'ended'
  }
}
class FakeStream {
  readonly tracks: FakeTrack[]
  constructor(tracks: FakeTrack[] = []) {
    // Copies the list, so that adding a track to one stream does not change another built from the
    // same array.
    this.tracks = [...tracks]
  }
  getTracks = () => this.tracks
  getAudioTracks = () => this.tracks.filter(({ kind }) => kind === 'audio')
  getVideoTracks = () => this.tracks.filter(({ kind }) => kind === 'video')
  addTrack = (track: FakeTrack) => void this.tracks.push(track)
}

const BEN = { accountId: 'ben', handle: 'ben', firstName: 'Ben' }
let core: FakeCore
/**
 * Resolves the latest getUserMedia request. Until a test calls it, the system is still asking the
 * user.
 */
let answerDevices: (stream: FakeStream) => void
/**
 * Flattens each payload beside its type and leaves out the authenticate frame, so that tests
 * compare only what a call has said.
 */
const sent = () =>
  core.argsOf('realtime:send').flatMap(([value]) => {
    const { type, payload } = JSON.parse((value as { text: string }).text)
    return type === 'authenticate' ? [] : [{ type, ...payload }]
  })
const hear = (type: string, payload: object) => dispatchText(JSON.stringify({ type, payload }))
const state = () => useCallStore.getState()

beforeAll(() => {
  vi.stubGlobal('MediaStream', FakeStream)
  const getUserMedia = () => new Promise((done) => (answerDevices = done as typeof answerDevices))
  vi.stubGlobal('navigator', { mediaDevices: Object.assign(new EventTarget(), { getUserMedia }) })
  // Runs once for all tests, after the globals are in place, because init registers its handlers a
  // single time.
  useCallStore.getState().init()
})
beforeEach(() => {
  core = answerCalls({ realtime: { open: () => {}, close: () => {} }, notifications: { post: () => ({ id: 'n' }) as never } })
  connectRealtime('token')
  // The socket picks its own id when it opens, so the id is read back from the recorded call and
  // reported as opened.
  const [id] = core.argsOf('realtime:open')[0] ?? []
  core.tell('realtime:opened', id)
})
afterEach(() => {
  // The first hangup ends a running call, and the second turns 'ended' into 'idle' without waiting
  // for the timer. On an idle store no frame goes out, as there is no call id.
  state().hangup()
  state().hangup()
  disconnectRealtime()
})
afterAll(() => vi.unstubAllGlobals())

test('hanging up while the system still asks for the microphone leaves nothing open and rings nobody', async () => {
  const started = state().startCall(BEN, 'video')
  expect(state().status).toBe('calling')
  state().hangup()
  const tracks = [new FakeTrack('audio'), new FakeTrack('video')]
  // The system says yes only after the hangup, so the tracks arrive for a call that is over and
  // have to be stopped.
  answerDevices(new FakeStream(tracks))
  await started
  expect(tracks.map(({ readyState }) => readyState)).toEqual(['ended', 'ended'])
  // No callInvite appears, because startCall sends it only after the devices are open.
  expect(sent().map(({ type }) => type)).toEqual(['callEnd'])
})

// An address without a prefix gets 'stun:', and blank text gives an empty list. Null stands for a
// refusal: the port 99999 lies above 65535, and one bad entry refuses the whole text.
test.each([
  ['stun:a.example.org:3478 b.example.org', ['stun:a.example.org:3478', 'stun:b.example.org']],
  ['stun:[2001:db8::1]:3478', ['stun:[2001:db8::1]:3478']],
  ['  ', []],
  ['stun:a b:99999', null],
  ['https://example.org', null],
])('the servers that calls ask: %j', (text, expected) => {
  const read = readStunAddresses(text)
  expect(read.ok ? read.addresses : null).toEqual(expected)
})

test('who is called already is busy for others, and a repeated ring changes nothing', () => {
  hear('callIncoming', { callId: 'c1', from: BEN, media: 'audio' })
  hear('callIncoming', { callId: 'c1', from: BEN, media: 'audio' })
  hear('callIncoming', { callId: 'c2', from: { accountId: 'eve', handle: 'eve' }, media: 'audio' })
  expect(state()).toMatchObject({ status: 'incoming', callId: 'c1', media: 'audio', peer: { firstName: 'Ben' } })
  // The repeated ring for c1 sends nothing, while Eve's c2 is declined under its own id.
  expect(sent()).toEqual([{ type: 'callDecline', callId: 'c2', to: 'eve' }])
  state().decline()
  expect(state()).toMatchObject({ status: 'idle', callId: null, peer: null })
})

test('the line loses an answer and a farewell: both are said again', async () => {
  hear('callIncoming', { callId: 'c4', from: BEN, media: 'audio' })
  const accepted = state().accept()
  const said = () => sent().flatMap(({ type, callId }) => (callId === 'c4' && type !== 'callSignal' ? [type] : []))
  // Whoever still rings has not heard the answer.
  hear('callIncoming', { callId: 'c4', from: BEN, media: 'audio' })
  // One acceptance comes from accept itself, the other from the repeated ring that finds the call
  // already connecting.
  expect(said()).toEqual(['callAccept', 'callAccept'])
  state().hangup()
  answerDevices(new FakeStream())
  await accepted
  hear('authenticated', {})
  hear('authenticated', {})
  // Two authenticated frames add only one more callEnd, so a farewell is not repeated at every
  // sign-in.
  expect(said()).toEqual(['callAccept', 'callAccept', 'callEnd', 'callEnd'])
})

test('the user is asked before being written down, and a lost answer is given again', () => {
  const ask = () => hear('callSignal', { callId: 'c3', from: 'ben', data: JSON.stringify({ kind: 'consent-request', byName: 'Ben' }) })
  const answers = () => sent().flatMap(({ type, data }) => (type === 'callSignal' ? [JSON.parse(data)] : []))
  hear('callIncoming', { callId: 'c3', from: BEN, media: 'audio' })
  // Somebody else cannot speak in the caller's name.
  hear('callSignal', { callId: 'c3', from: 'eve', data: JSON.stringify({ kind: 'consent-request', byName: 'Ben' }) })
  expect(state().consentAsk).toBeNull()
  ask()
  expect(state()).toMatchObject({ consentAsk: { byName: 'Ben' }, transcribing: false })
  expect(answers()).toEqual([])
  state().answerCallConsent('declined')
  ask()
  // The second question brings no new dialog; the stored answer goes out again, which is why the
  // same entry stands here twice.
  expect(answers()).toEqual([
    { kind: 'consent-response', choice: 'declined' },
    { kind: 'consent-response', choice: 'declined' },
  ])
  expect(state()).toMatchObject({ consentAsk: null, transcribing: false })
})

/** Windows that hear each other. */
function makeBus() {
  const ears = new Map<object, (message: unknown) => void>()
  const log: { type: string; payload: Record<string, unknown> }[] = []
  const open = (): DoubleTransport => {
    const own = {}
    return {
      broadcast(message) {
        log.push(message as (typeof log)[number])
        // The listeners are copied first, since one may close itself while it handles a message.
        // Cloning keeps the windows from sharing an object, and a window does not hear itself.
        for (const [other, take] of [...ears]) if (other !== own) take(structuredClone(message))
      },
      subscribe: (take) => void ears.set(own, take),
      close: () => void ears.delete(own),
    }
  }
  return { open, log }
}
test('windows pair by mode, the longest waiting first; whoever comes too late is told', async () => {
  vi.useFakeTimers()
  const { open, log } = makeBus()
  const partners: Record<string, string> = {}
  const look = async (handle: string, mode: 'silent' | 'open') => {
    // Moves the fake clock by 10 ms before each search, so that no two members begin at the same
    // time and the order of waiting is clear.
    vi.advanceTimersByTime(10)
    const matcher = new BridgeMatcher(open)
    const events: MatcherEvents = {
      onPartnerMatched: (partner) => {
        partners[handle] = partner.handle
      },
      onPartnerLeft: () => delete partners[handle],
      ...{ onChatMessage: () => {}, onError: () => {}, onConnectionLost: () => {} },
    }
    await matcher.startLooking({ handle, mode, workingOn: null }, events)
    return matcher
  }
  const fox = await look('Fox', 'silent')
  await look('Owl', 'open')
  await look('Hare', 'silent')
  await look('Mole', 'silent')
  // Fox and Hare both want silence. Owl is alone in 'open', and Mole arrives when both silent
  // members are taken.
  expect(partners).toEqual({ Fox: 'Hare', Hare: 'Fox' })
  const own = log.find(({ type, payload }) => type === 'announce' && payload.fromHandle === 'Fox')?.payload.sessionId
  const late = open()
  // Accepts Fox although Fox already has a partner; the last message in the log must be the
  // refusal sent back to 'late'.
  late.broadcast({ type: 'match-accept', payload: { toSessionId: own, fromSessionId: 'late', fromHandle: 'Late' } })
  expect(log.at(-1)).toMatchObject({ type: 'end', payload: { toSessionId: 'late' } })
  fox.endSession()
  // Ending on Fox's side reaches Hare as onPartnerLeft, which deletes the entry.
  expect(partners.Hare).toBeUndefined()
  vi.useRealTimers()
})

test('a camera that is turned off while it still opens stays off', async () => {
  const devices = new OwnDevices({ changed: () => {}, tell: () => {} })
  const opening = devices.setCamera(true)
  // Overtakes the request above, which is still waiting for the system. The track that arrives
  // later must be stopped and not sent.
  void devices.setCamera(false)
  const track = new FakeTrack('video')
  answerDevices(new FakeStream([track]))
  await opening
  expect([track.readyState, devices.sending.camera]).toEqual(['ended', null])
  devices.close()
})

test('a talk is remembered for the next window until somebody ends it', async () => {
  const note = new TalkNote({ roomId: 'r', notes: '' })
  note.change({ notes: 'Ask Jo' })
  // The change is merged into the note, so roomId is still there beside the new text.
  expect(await readLastTalk()).toEqual({ about: { roomId: 'r', notes: 'Ask Jo' }, isRecent: true })
  note.end()
  expect(await readLastTalk()).toBeNull()
})
