// Calendars, whoever keeps them, and the events that were read from those of others.

import type { BlockMeeting } from './timeBlock.ts'

export type CalendarProvider = 'internal' | 'ics' | 'google' | 'microsoft'
export type AccountProvider = 'google' | 'microsoft'
export type SyncMode = 'read' | 'write' | 'both'

export interface ExternalCalendar {
  id: string
  provider: CalendarProvider
  name: string
  color: string | null
  /** A feed's address, or the provider's own id of the calendar; empty for the user's own. */
  sourceRef: string
  accountId: string | null
  /** Shown, and kept up to date. */
  enabled: boolean
  lastSyncAt: number | null
  /** A whole sentence; null after a success. */
  lastSyncError: string | null
  syncMode: SyncMode
  /** Of an own calendar: the linked calendar that gets its blocks. */
  pushTargetId: string | null
  /** Where new blocks land. */
  isDefault: boolean
  createdAt: number
  updatedAt: number
}

export interface CalendarDraft {
  id?: string
  provider: CalendarProvider
  name: string
  color?: string | null
  sourceRef: string
  accountId?: string | null
  syncMode?: SyncMode
  pushTargetId?: string | null
  isDefault?: boolean
}

export type CalendarPatch = Partial<
  Pick<ExternalCalendar, 'name' | 'color' | 'syncMode' | 'pushTargetId' | 'lastSyncAt' | 'lastSyncError' | 'enabled' | 'isDefault'>
>

export interface EventAttendee {
  email: string
  name: string | null
  /** In the provider's words; "needsAction" without an answer. */
  response: string | null
  optional: boolean
  organizer: boolean
  self: boolean
}

export type ConferenceKind = 'meet' | 'zoom' | 'teams' | 'other'

export interface EventInput {
  uid: string
  title: string
  description?: string | null
  location?: string | null
  startMs: number
  endMs: number
  /** Start and end are then midnights in UTC: take the date there, or it shows a day early in the west. */
  allDay?: boolean
  status?: string | null
  organizer?: string | null
  url?: string | null
  attendees?: EventAttendee[]
  conferenceUrl?: string | null
  conferenceKind?: ConferenceKind | null
  /** The user's own answer. */
  selfResponse?: string | null
  seriesId?: string | null
}

export interface ExternalEvent extends Required<EventInput> {
  id: string
  calendarId: string
  updatedAt: number
}

export interface ExternalAccount {
  id: string
  provider: AccountProvider
  email: string | null
}

export interface CalendarSyncResult {
  calendarId: string
  ok: boolean
  events: number
  error?: string
  /** What a feed holds that cannot be shown, in sentences. */
  warnings?: string[]
}

export interface PushResult {
  calendarId?: string
  ok: boolean
  created: number
  updated: number
  error?: string
}

export interface RemoteCalendar {
  id: string
  name: string
  color: string | null
  primary: boolean
}

// ── calendar files, by mail or from a folder ─────────────────────────────────
export interface CalendarFileEvent {
  /** For the block that it becomes: who gets a later version finds it by this. */
  id: string
  title: string
  /** Whole days begin at midnight here. */
  startMs: number
  durationMin: number
  allDay: boolean
  location: string | null
  description: string | null
  joinUrl: string | null
  organizer: string | null
  uid: string
  /** Later versions of an event have higher numbers. */
  sequence: number
  /** What stands on the user's calendar for it already. */
  known: KnownEvent | null
  /** A newer version called it off, and the user took it off the calendar with that. */
  isOff: boolean
}
export interface KnownEvent {
  id: string
  title: string
  startMs: number
  durationMin: number
  sequence: number
  meeting: BlockMeeting | null
}
/** Whether it would give the block on the calendar another time. What an older version of the event says holds no more. */
export const isMoved = ({ known, sequence, startMs, durationMin }: CalendarFileEvent): boolean =>
  known !== null && sequence >= known.sequence && (known.startMs !== startMs || known.durationMin !== durationMin)
/** Whether a newer version has another name or place. What the user has written there since stays until then. */
export function isReworded({ known, sequence, title, joinUrl, location }: CalendarFileEvent): boolean {
  if (!known || sequence <= known.sequence) return false
  const { joinUrl: link, location: place } = known.meeting ?? {}
  return known.title !== title || (link ?? null) !== joinUrl || (place ?? null) !== location
}

/** What somebody answered to an invitation. */
export interface InvitationAnswer {
  name: string
  answer: 'accepted' | 'declined' | 'tentative' | 'counter'
}
/** `version` is the one that has it no longer. */
export type DroppedEvent = KnownEvent & { version: number }
export interface CalendarFile {
  /** It says that these will not take place. */
  cancelled: boolean
  events: CalendarFileEvent[]
  /** Days that a series no longer has, and that are still on the user's calendar. */
  dropped: DroppedEvent[]
  /** With one, the file brings nothing onto a calendar: the events are the user's own. */
  answer: InvitationAnswer | null
  /** There were more than can be taken in. */
  isCut: boolean
}
