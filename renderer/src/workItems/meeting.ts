// The meeting that an item points at.

import type { WorkItem } from '../../../shared/records/workItem.ts'
import { formatNearDay, formatTime, formatTimeRange } from '../lib/dates.ts'

const RSVPS = ['needed', 'yes', 'no', 'maybe'] as const
export interface MeetingFields {
  startAtMs: number | null
  durationMin: number | null
  place: { url: string | null; location: string | null }
  /** E-mail addresses of people from outside. */
  attendees: string[]
  rsvp: (typeof RSVPS)[number] | null
  /**
   * Attendees or a duration alone do not make an invite.
   */
  isInvite: boolean
  awaitingRsvp: boolean
}

export function readMeetingFields(item: WorkItem): MeetingFields {
  // A missing or unreadable start ends as null by way of NaN, so no caller has to check for NaN.
  const start = item.meetStartAt ? Date.parse(item.meetStartAt) : Number.NaN
  const startAtMs = Number.isFinite(start) ? start : null
  // An answer outside the known list counts as no answer.
  const rsvp = RSVPS.find((known) => known === item.meetRsvp) ?? null
  // Blank text counts as missing, so isInvite below can compare with null.
  const place = { url: item.meetUrl?.trim() || null, location: item.meetLocation?.trim() || null }
  return {
    startAtMs,
    durationMin: item.meetDurationMin,
    place,
    attendees: (item.meetAttendees ?? '')
      .split(',')
      .map((address) => address.trim())
      .filter(Boolean),
    rsvp,
    isInvite: startAtMs !== null || place.url !== null || place.location !== null || rsvp !== null,
    awaitingRsvp: rsvp === 'needed',
  }
}

/**
 * Label first, then parts of host names. The first entry that matches wins.
 */
const PROVIDERS: readonly (readonly [label: string, ...hosts: string[]])[] = [
  ['Google Meet', 'meet.google'],
  ['Zoom', 'zoom'],
  ['Teams', 'teams.microsoft', 'teams.live'],
  ['Webex', 'webex'],
  ['Ombrix', 'vellicor', 'ombri'],
]

export function getMeetingProviderLabel(address: string | null | undefined): string {
  // The check comes first because the URL constructor throws on text that is no address.
  if (!address || !URL.canParse(address)) return 'Join'
  const host = new URL(address).hostname.toLowerCase()
  return PROVIDERS.find(([, ...names]) => names.some((name) => host.includes(name)))?.[0] ?? 'Join'
}

export function formatDayTimeRange(startMs: number, durationMin: number | null, now: number): string {
  // Without a duration, or with 0, only the start is shown. Minutes become milliseconds by 60,000.
  const time = durationMin ? formatTimeRange(startMs, startMs + durationMin * 60_000) : formatTime(startMs)
  return `${formatNearDay(startMs, now)} ${time}`
}

/**
 * Used where the item gives no duration, or 0.
 */
const DEFAULT_MEETING_MINUTES = 30

export interface MeetingBlockDraft {
  taskId: string
  title: string
  startMs: number
  durationMin: number
  meeting: { roomId: string; invitees: string[]; joinUrl: string | null; location: string | null }
  origin: 'manual'
}

/**
 * Turns the meeting of an item into the draft of a time block. An item without a readable start is
 * refused with a sentence for the user, and this happens before makeRoomId is called, so a refusal
 * uses up no room id.
 */
export function buildMeetingBlockDraft(
  item: WorkItem,
  makeRoomId: () => string,
): { ok: true; draft: MeetingBlockDraft } | { ok: false; reason: string } {
  const { startAtMs, durationMin, place, attendees } = readMeetingFields(item)
  if (startAtMs === null) return { ok: false, reason: 'Give it a date and time first — a meeting with no start has nothing to reserve.' }
  const meeting = { roomId: makeRoomId(), invitees: attendees, joinUrl: place.url, location: place.location }
  const draft = { taskId: item.id, title: item.title || 'Meeting', startMs: startAtMs, meeting, origin: 'manual' as const }
  return { ok: true, draft: { ...draft, durationMin: durationMin || DEFAULT_MEETING_MINUTES } }
}
