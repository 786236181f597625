// What the members of a room tell each other through the account service. Everything here was written by somebody else.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { type PeerSignal, readPeerSignal } from '../../lib/peers/peerLink.ts'
import type { NamedPerson } from '../../lib/services/personName.ts'

export type Consent = 'pending' | 'accepted' | 'declined'
export type ConsentMap = Readonly<Record<string, Consent>>

export type RoomSignal =
  | PeerSignal
  | { kind: 'screen'; on: boolean }
  /** What is open: a camera that is off has no last picture to show. */
  | { kind: 'devices'; sound: boolean; camera: boolean }
  /** The sender has no connection to the receiver, who may believe in an earlier one. */
  | { kind: 'unlinked' }
  /** How high the receiver's picture is shown at the sender's, in pixels; 0 while it is not. */
  | { kind: 'view'; height: number }
  | { kind: 'consent-request'; by: string; byName: string }
  | { kind: 'consent-response'; choice: 'accepted' | 'declined' }
  | { kind: 'consent-state'; by: string; consent: ConsentMap }
  | { kind: 'recording-stopped' }

export interface RoomPerson extends NamedPerson {
  accountId: string
  handle: string
}
const LONGEST_NAME = 100
const textOf = (value: unknown) => (typeof value === 'string' ? value.slice(0, LONGEST_NAME) : undefined)

export function readPerson(value: unknown): RoomPerson | null {
  if (!isObject(value) || typeof value.accountId !== 'string') return null
  const { accountId, handle, firstName, lastName } = value
  return { accountId, handle: textOf(handle) ?? '', firstName: textOf(firstName), lastName: textOf(lastName) }
}

const isConsent = (value: unknown): value is Consent => value === 'pending' || value === 'accepted' || value === 'declined'
function readConsent(value: unknown): ConsentMap {
  const entries = isObject(value) ? Object.entries(value) : []
  return Object.fromEntries(entries.filter((entry): entry is [string, Consent] => isConsent(entry[1])))
}

export function readRoomSignal(text: unknown): RoomSignal | null {
  const data = parseJson(text)
  if (!isObject(data)) return null
  const { kind, by, choice } = data
  switch (kind) {
    case 'screen':
      return { kind, on: data.on === true }
    case 'devices':
      return { kind, sound: data.sound === true, camera: data.camera === true }
    case 'view':
      return typeof data.height === 'number' && data.height >= 0 ? { kind, height: data.height } : null
    case 'consent-request':
      return typeof by === 'string' ? { kind, by, byName: textOf(data.byName)?.trim() || 'The host' } : null
    case 'consent-response':
      return choice === 'accepted' || choice === 'declined' ? { kind, choice } : null
    case 'consent-state':
      return typeof by === 'string' ? { kind, by, consent: readConsent(data.consent) } : null
    case 'recording-stopped':
    case 'unlinked':
      return { kind }
    default:
      return readPeerSignal(data)
  }
}
