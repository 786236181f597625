// What a call shows of itself, and whom it is with.
import { isObject } from '../../../shared/records/common.ts'
import type { CallMedia } from '../lib/realtime/frames.ts'
import { type NamedPerson, personName } from '../lib/services/personName.ts'

export interface CallPeer extends NamedPerson {
  accountId: string
  handle: string
}
export type ConsentChoice = 'accepted' | 'declined'
export type CallStatus = 'idle' | 'calling' | 'incoming' | 'connecting' | 'connected' | 'ended'

export interface CallFields {
  status: CallStatus
  callId: string | null
  peer: CallPeer | null
  media: CallMedia
  localStream: MediaStream | null
  remoteStream: MediaStream | null
  muted: boolean
  cameraOff: boolean
  /** What the other side sends right now. */
  remote: { sound: boolean; camera: boolean }
  error: string | null
  transcribing: boolean
  recordingBy: 'me' | 'peer' | null
  peerConsent: ConsentChoice | 'pending' | null
  /** The other side asks whether it may write down what the user says. */
  consentAsk: { byName: string } | null
  /** When the other side was first seen or heard. */
  connectedAt: number | null
}
export interface CallState extends CallFields {
  ready: boolean
  /** Records each call from its beginning, and says yes when the other side asks. */
  transcribesCalls: boolean
  init(): void
  startCall(peer: CallPeer, media: CallMedia): Promise<void>
  accept(): Promise<void>
  decline(): void
  hangup(): void
  answerCallConsent(choice: ConsentChoice): void
  startTranscribing(): void
  stopTranscribing(): void
  setTranscribesCalls(on: boolean): void
  toggleMute(): void
  toggleCamera(): Promise<void>
}

/** What only a call has. */
export const NO_TALK: Omit<CallFields, 'status' | 'callId' | 'peer' | 'media' | 'error'> = {
  localStream: null,
  remoteStream: null,
  muted: false,
  cameraOff: false,
  remote: { sound: true, camera: true },
  transcribing: false,
  recordingBy: null,
  peerConsent: null,
  consentAsk: null,
  connectedAt: null,
}

export const calledName = (peer: NamedPerson | null, otherwise: string): string => (peer && personName(peer)) || otherwise

export function readPeer(value: unknown): CallPeer | null {
  if (!isObject(value) || typeof value.accountId !== 'string') return null
  const text = (key: string) => (typeof value[key] === 'string' ? value[key] : undefined)
  return {
    accountId: value.accountId,
    handle: text('handle') ?? '',
    firstName: text('firstName'),
    lastName: text('lastName'),
    name: text('name'),
  }
}

/** A call that the window left in the middle. */
export interface LastCall {
  peer: CallPeer
  media: CallMedia
}
export function readLastCall({ peer, media }: Record<string, unknown>): LastCall | null {
  const known = readPeer(peer)
  return known && { peer: known, media: media === 'audio' ? 'audio' : 'video' }
}
