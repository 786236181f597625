// What the window knows of the meeting room that the user is in.
import type { PairingMode } from '../../../../shared/meetings/bodyDouble.ts'
import type { ConsentMap, RoomPerson } from './signals.ts'

/**
 * addMember makes an entry with sound and camera on and no streams, so a newcomer counts as open
 * until their first devices signal.
 */
export interface Participant extends RoomPerson {
  stream: MediaStream | null
  screenStream: MediaStream | null
  connected: boolean
  sound: boolean
  camera: boolean
  sharing: boolean
}
export interface MeetingInvite {
  roomId: string
  title?: string
  from: RoomPerson
}
export interface LiveLine {
  accountId: string
  name: string
  atMs: number
  text: string
}
export type DockSide = 'left' | 'top' | 'bottom' | 'right'

export interface RoomFields {
  roomId: string | null
  title: string | null
  /**
   * Goes from idle to joining to in; a failed opening of the devices puts it back to idle.
   * Entering is refused unless it is idle.
   */
  status: 'idle' | 'joining' | 'in'
  localStream: MediaStream | null
  screenStream: MediaStream | null
  sharingScreen: boolean
  participants: ReadonlyMap<string, Participant>
  muted: boolean
  cameraOff: boolean
  layout: 'stage' | 'collaborate'
  transcribing: boolean
  liveOpen: boolean
  liveLines: readonly LiveLine[]
  /**
   * The account id of whoever records, which may be another member; null while nobody does.
   */
  recordingBy: string | null
  consent: ConsentMap
  /**
   * The question this user has yet to answer. It goes back to null with the answer or when the
   * recording ends.
   */
  consentAsk: { by: string; byName: string } | null
  notes: string
  /** Milliseconds from the start of the recording, else of the stay. */
  moments: readonly number[]
  joinedAtMs: number | null
  bodyDouble: { mode: PairingMode; partnerHandle: string } | null
  introEndsAt: number | null
}
export interface RoomState extends RoomFields {
  /**
   * The fields from here on are not part of EMPTY, so an open invite, an error and the dock side
   * outlast leaving a room.
   */
  error: string | null
  incomingInvite: MeetingInvite | null
  ready: boolean
  dockSide: DockSide
  init(): void
  /** The room's id, once the user is in it. */
  start(title: string): Promise<string | null>
  join(roomId: string, title?: string): Promise<boolean>
  joinBodyDouble(roomId: string, about: { mode: PairingMode; partnerHandle: string }): Promise<boolean>
  invite(person: Pick<RoomPerson, 'accountId'>): void
  acceptInvite(): Promise<void>
  dismissInvite(): void
  toggleScreenShare(): Promise<void>
  setTranscribing(on: boolean): void
  setLiveOpen(open: boolean): void
  answerConsent(choice: 'accepted' | 'declined'): void
  setNotes(notes: string): void
  markMoment(): void
  setLayout(layout: RoomFields['layout']): void
  setDockSide(side: DockSide): void
  toggleMute(): void
  toggleCamera(): Promise<void>
  leave(): void
}

/**
 * Spread on entering and set on leaving. Its map is shared by each reset, so it must not be
 * changed in place; updates copy the map first.
 */
export const EMPTY: RoomFields = {
  roomId: null,
  title: null,
  status: 'idle',
  localStream: null,
  screenStream: null,
  sharingScreen: false,
  participants: new Map(),
  muted: false,
  cameraOff: false,
  layout: 'stage',
  transcribing: false,
  liveOpen: false,
  liveLines: [],
  recordingBy: null,
  consent: {},
  consentAsk: null,
  notes: '',
  moments: [],
  joinedAtMs: null,
  bodyDouble: null,
  introEndsAt: null,
}
/**
 * Ends a recording in the store while notes, moments and participants stay as they are.
 */
export const NO_RECORDING = {
  transcribing: false,
  recordingBy: null,
  consent: {},
  consentAsk: null,
  liveOpen: false,
  liveLines: [],
} satisfies Partial<RoomFields>
