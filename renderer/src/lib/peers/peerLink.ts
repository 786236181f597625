// The media connection to one other member. It has three places each way: sound, camera, screen. What is sent changes by
// filling or emptying a place, which needs no new negotiation; only a lost way is negotiated anew.
import { isObject } from '../../../../shared/records/common.ts'

export type PeerSignal =
  { kind: 'offer' | 'answer'; sdp: RTCSessionDescriptionInit } | { kind: 'candidate'; candidate: RTCIceCandidateInit }

/** A signal as somebody else wrote it; null for anything that is none. */
export function readPeerSignal({ kind, sdp, candidate }: Record<string, unknown>): PeerSignal | null {
  if (kind === 'candidate' && isObject(candidate)) return { kind, candidate }
  if ((kind !== 'offer' && kind !== 'answer') || !isObject(sdp) || typeof sdp.sdp !== 'string') return null
  return { kind, sdp: { type: kind, sdp: sdp.sdp } }
}
export const places = ['sound', 'camera', 'screen'] as const
export type Place = (typeof places)[number]
export type Sending = Readonly<Record<Place, MediaStreamTrack | null>>

export interface PeerLinkOptions {
  settings: RTCConfiguration
  /** Seeks a lost way anew. One of the two leads: an offer taken back for another leaves recordings of the other side silent. */
  leads: boolean
  /** What is sent now; asked when the connection is made. */
  sending(): Sending
  send(signal: PeerSignal): void
  onTrack(place: Place, track: MediaStreamTrack): void
  /** "lost" comes once the way has stayed away for ten seconds. */
  onState(state: 'connected' | 'interrupted' | 'lost'): void
}
/** What the camera sends to one member. */
export interface SentPicture {
  height: number
  framesPerSecond: number
}
export interface PeerLink {
  readonly connection: RTCPeerConnection
  /** Makes the first offer. Only the newcomer to a room, or the caller, does. */
  offer(): void
  receive(signal: PeerSignal): Promise<void>
  fill(place: Place, track: MediaStreamTrack | null): Promise<void>
  /** No larger and no more often than the other side shows it. */
  fit(picture: SentPicture): void
  /** From 0 to 1; what the other side says right now. */
  readonly loudness: number
  /** The realtime socket is back: an offer lost with it would leave both sides waiting for ever. */
  resume(): void
  close(): void
}

/** A face stays good with it, and three of them fit a usual line. */
const BITS_PER_PIXEL = 0.2
/** With fewer the browser shrinks even the smallest picture. */
const LEAST_BITS = 150_000
const RESTART_MS = 2000
const TICK_MS = 1000
/** Counted in ticks of a waking computer: after a closed lid the call gets its time to mend. */
const LOST_TICKS = 10
/** Nothing is sent while somebody is silent, and a voice comes in half as many packets, 20 ms later. */
const askForLittleSound = (sdp: string) =>
  sdp.replace(/useinbandfec=1(?!;usedtx)/, '$&;usedtx=1').replace(/a=rtpmap:\d+ opus\/[^\r\n]*\r\n/i, '$&a=ptime:40\r\n')
/** Each connection numbers itself: another number comes from a page that was loaded anew. */
const numberOf = (sdp: string | undefined) => /^o=\S+ (\d+)/m.exec(sdp ?? '')?.[1]
/** A connection cannot take this offer: the caller closes it and makes a fresh one. */
export function needsFreshLink({ connection }: PeerLink, leads: boolean, { sdp }: RTCSessionDescriptionInit): boolean {
  const known = numberOf(connection.remoteDescription?.sdp)
  return known ? known !== numberOf(sdp) : !leads && connection.signalingState === 'have-local-offer'
}

export function linkPeer({ settings, leads, sending, send, onTrack, onState }: PeerLinkOptions): PeerLink {
  const connection = new RTCPeerConnection({ bundlePolicy: 'max-bundle', ...settings })
  const early: RTCIceCandidateInit[] = []
  let turn = Promise.resolve()
  let restart: ReturnType<typeof setTimeout> | undefined
  let waiting: ReturnType<typeof setInterval> | undefined

  let picture: SentPicture | null = null
  let fitting = Promise.resolve()
  const fitCamera = () => {
    // One after another: parameters may be set only as they were last read.
    fitting = fitting
      .then(async () => {
        const sender = connection.getTransceivers()[places.indexOf('camera')]?.sender
        const parameters = sender?.getParameters()
        const encoding = parameters?.encodings?.[0]
        if (!picture || !sender || !parameters || !encoding) return
        const { height, framesPerSecond } = picture
        encoding.scaleResolutionDownBy = Math.max(1, (sender.track?.getSettings().height ?? height) / height)
        encoding.maxFramerate = framesPerSecond
        encoding.maxBitrate = Math.max(LEAST_BITS, Math.round(((height * height * 16) / 9) * framesPerSecond * BITS_PER_PIXEL))
        await sender.setParameters(parameters)
      })
      .catch((fault: unknown) => console.warn('[calls] the picture keeps its size:', fault))
  }

  const stopWaiting = () => {
    clearInterval(waiting)
    waiting = undefined
  }
  const beginWaiting = () => {
    if (waiting) return
    onState('interrupted')
    let ticks = 0
    waiting = setInterval(() => {
      ticks++
      if (ticks === LOST_TICKS) onState('lost')
    }, TICK_MS)
  }
  const sendDescription = (kind: 'offer' | 'answer') => {
    const description = connection.localDescription
    if (description?.type === kind) send({ kind, sdp: { type: kind, sdp: askForLittleSound(description.sdp) } })
  }
  connection.onnegotiationneeded = async () => {
    // The connection may have been closed meanwhile.
    await connection.setLocalDescription().catch(() => {})
    sendDescription('offer')
  }
  connection.onicecandidate = ({ candidate }) => candidate?.candidate && send({ kind: 'candidate', candidate: candidate.toJSON() })
  connection.ontrack = ({ track, transceiver }) => {
    const place = places[connection.getTransceivers().indexOf(transceiver)]
    if (place) onTrack(place, track)
  }
  connection.onconnectionstatechange = () => {
    const state = connection.connectionState
    if (state === 'connected') {
      clearTimeout(restart)
      stopWaiting()
      fitCamera()
      onState('connected')
    } else if (state === 'disconnected' || state === 'failed') {
      beginWaiting()
      clearTimeout(restart)
      if (leads) restart = setTimeout(() => connection.restartIce(), state === 'failed' ? 0 : RESTART_MS)
    }
  }

  async function take(signal: PeerSignal) {
    if (signal.kind === 'candidate') {
      if (!connection.remoteDescription) early.push(signal.candidate)
      // Those of an offer that was ignored fit nothing.
      else await connection.addIceCandidate(signal.candidate).catch(() => {})
      return
    }
    // Both made a first offer, and the leader's counts; or an offer that was sent twice is answered twice.
    if (connection.signalingState !== (signal.kind === 'offer' ? 'stable' : 'have-local-offer')) return
    const isFirst = !connection.remoteDescription
    await connection.setRemoteDescription(signal.sdp)
    for (const candidate of early.splice(0)) await connection.addIceCandidate(candidate).catch(() => {})
    if (signal.kind === 'answer') return
    if (isFirst) {
      for (const [at, transceiver] of connection.getTransceivers().entries()) {
        transceiver.direction = 'sendrecv'
        // Looked up each time: a device may open between two places.
        await transceiver.sender.replaceTrack(sending()[places[at] as Place] ?? null)
      }
    }
    await connection.setLocalDescription()
    sendDescription('answer')
  }
  return {
    connection,
    offer() {
      const now = sending()
      for (const place of places)
        connection.addTransceiver(now[place] ?? (place === 'sound' ? 'audio' : 'video'), { direction: 'sendrecv' })
    },
    // Descriptions are set over time: the next signal waits for the one before.
    receive: (signal) =>
      (turn = turn.then(() => take(signal)).catch((fault) => console.warn('[calls] a signal could not be used:', fault))),
    async fill(place, track) {
      await connection.getTransceivers()[places.indexOf(place)]?.sender.replaceTrack(track)
      if (place === 'camera' && track) fitCamera()
    },
    fit(wanted) {
      if (wanted.height === picture?.height && wanted.framesPerSecond === picture.framesPerSecond) return
      picture = wanted
      fitCamera()
    },
    get loudness() {
      const [source] = connection.getTransceivers()[0]?.receiver.getSynchronizationSources() ?? []
      return source?.audioLevel ?? 0
    },
    resume() {
      if (connection.signalingState === 'have-local-offer') sendDescription('offer')
      else if (leads && connection.remoteDescription && connection.connectionState !== 'connected') connection.restartIce()
    },
    close() {
      clearTimeout(restart)
      stopWaiting()
      connection.onconnectionstatechange = connection.onnegotiationneeded = connection.onicecandidate = connection.ontrack = null
      connection.close()
    },
  }
}
