// How a session finds its partner, whoever does the matching.
import type { PairingMode } from '../../../../shared/meetings/bodyDouble.ts'

export interface Partner {
  handle: string
  workingOn: string | null
  joinedAt: number
}
export interface DoubleLine {
  id: string
  senderHandle: string
  text: string
  ts: number
}
export interface DoubleFault {
  code: string
  message: string
}
export interface LookRequest {
  mode: PairingMode
  workingOn: string | null
  handle: string
  /** The session of the account. */
  token?: string
}
export interface MatcherEvents {
  onPartnerMatched(partner: Partner, meeting: { roomId: string } | null): void
  onChatMessage(line: DoubleLine): void
  onPartnerLeft(): void
  onError(fault: DoubleFault): void
  onConnectionLost(): void
}
export interface Matcher {
  /** Resolves when it looks; rejects when it cannot. */
  startLooking(request: LookRequest, events: MatcherEvents): Promise<void>
  stopLooking(): void
  sendChat(text: string): void
  endSession(): void
  block(): void
}

export const textOr = <Otherwise>(value: unknown, otherwise: Otherwise): string | Otherwise =>
  typeof value === 'string' ? value : otherwise
export const numberOr = (value: unknown, otherwise: number): number => (typeof value === 'number' ? value : otherwise)
/** Eight letters and digits, or as many as asked. */
export const shortId = (length = 8): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(length)), (byte) => (byte % 36).toString(36)).join('')
