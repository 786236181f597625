// Keeps the copies of linked calendars current and writes the user's blocks out, one calendar after another.
import { setImmediate as breathe } from 'node:timers/promises'
import { externalCalendars } from '../../bridge/families/externalCalendars.ts'
import type { CalendarDraft, CalendarSyncResult, EventInput, ExternalCalendar, PushResult } from '../../shared/records/calendar.ts'
import type { Result } from '../../shared/records/common.ts'
import { tellWindows } from '../calls/events.ts'
import { createCalendar, getCalendar, listCalendars, replaceEventsInWindow, updateCalendar } from './calendars.ts'
import { feedUrlProblem, fetchFeed, readFeed } from './feed.ts'
import { reasonOf } from './http.ts'
import { pushInternalCalendar } from './push.ts'
import { readGoogle, readMicrosoft } from './readLinked.ts'

export const SYNC_BACK_MS = 31_536_000_000
export const SYNC_FORWARD_MS = 63_072_000_000
const GONE = 'That calendar is no longer here.'
/** Longer than a month, so that a piece rarely holds more than can be written between two turns of the core. */
const PIECE_MS = 32 * 86_400_000

export function notifyExternalEventsChanged(): void {
  try {
    tellWindows(externalCalendars.onEventsChanged)
  } catch {
    // Whoever opens a calendar later reads it anew.
  }
}

/** Piece by piece, or a hundred thousand events would stop everything else for a second. */
async function storeEvents(calendarId: string, from: number, to: number, events: readonly EventInput[]): Promise<void> {
  const sorted = [...events].sort((a, b) => a.startMs - b.startMs)
  for (let start = from; start < to; start += PIECE_MS) {
    const end = Math.min(to, start + PIECE_MS)
    if (!getCalendar(calendarId)) return
    // What runs over an edge is written with both pieces, the second time without a difference.
    const own = sorted.filter(({ startMs, endMs }) => startMs < end && (endMs > start || startMs >= start))
    replaceEventsInWindow(calendarId, start, end, own)
    await breathe()
  }
}

async function syncIcs(
  { sourceRef }: ExternalCalendar,
  from: number,
  to: number,
): Promise<Result<{ events: EventInput[]; warnings: string[] }>> {
  const feed = await fetchFeed(sourceRef)
  if (!feed.ok) return feed
  const { events, unsupported } = await readFeed(feed.text, from, to)
  return {
    ok: true,
    warnings: unsupported,
    events: events.map(({ uid, summary, description, location, start, end, allDay, status, organizer, url }) => ({
      ...{ uid, title: summary, description, location, startMs: start, endMs: end, allDay, status, organizer, url },
    })),
  }
}

const READERS = { ics: syncIcs, google: readGoogle, microsoft: readMicrosoft, internal: readMicrosoft }

async function readCalendar(calendar: ExternalCalendar): Promise<CalendarSyncResult> {
  const calendarId = calendar.id
  // Whole seconds and one millisecond: no event begins exactly between two pieces.
  const now = Math.floor(Date.now() / 1000) * 1000 + 1
  const [from, to] = [now - SYNC_BACK_MS, now + SYNC_FORWARD_MS]
  try {
    const read = await READERS[calendar.provider](calendar, from, to)
    if (!read.ok) return { calendarId, ok: false, events: 0, error: read.error }
    await storeEvents(calendarId, from, to, read.events)
    return { calendarId, ok: true, events: read.events.length, ...('warnings' in read && { warnings: read.warnings as string[] }) }
  } catch (error) {
    return { calendarId, ok: false, events: 0, error: reasonOf(error) }
  }
}

const running = new Map<string, Promise<CalendarSyncResult>>()

/** Whoever asks while it is being read gets the same answer. */
export function syncCalendar(id: string): Promise<CalendarSyncResult> {
  const started = running.get(id)
  if (started) return started
  const calendar = getCalendar(id)
  if (!calendar) return Promise.resolve({ calendarId: id, ok: false, events: 0, error: GONE })
  const own = readCalendar(calendar).then((result) => {
    updateCalendar(id, result.ok ? { lastSyncAt: Date.now(), lastSyncError: null } : { lastSyncError: result.error ?? 'Sync failed.' })
    if (result.ok) notifyExternalEventsChanged()
    return result
  })
  running.set(id, own)
  return own.finally(() => running.delete(id))
}

export async function addCalendar(draft: CalendarDraft): Promise<Result<{ calendar: ExternalCalendar; result: CalendarSyncResult }>> {
  const problem = draft.provider === 'ics' ? feedUrlProblem(String(draft.sourceRef ?? '')) : null
  if (problem) return { ok: false, error: problem }
  // Added again after it could not be read: two of one address would show each event twice.
  const unread = listCalendars().find(
    ({ provider, sourceRef, lastSyncAt, lastSyncError }) =>
      provider === 'ics' && sourceRef === draft.sourceRef && !lastSyncAt && lastSyncError,
  )
  const { id } = (unread && updateCalendar(unread.id, { name: draft.name, enabled: true })) ?? createCalendar(draft)
  const result = await syncCalendar(id)
  const calendar = getCalendar(id)
  return calendar ? { ok: true, calendar, result } : { ok: false, error: GONE }
}

export async function pushNow(id: string): Promise<PushResult> {
  const calendar = getCalendar(id)
  return calendar ? pushInternalCalendar(calendar) : { ok: false, created: 0, updated: 0, error: GONE }
}

export async function syncAll(): Promise<CalendarSyncResult[]> {
  const results: CalendarSyncResult[] = []
  const enabled = listCalendars().filter((calendar) => calendar.enabled)
  for (const { id, provider, syncMode } of enabled) {
    if (provider !== 'internal' && syncMode !== 'write') results.push(await syncCalendar(id))
  }
  for (const calendar of enabled) {
    const { id, provider, syncMode, pushTargetId } = calendar
    if (provider !== 'internal' || syncMode === 'read' || !pushTargetId) continue
    const { ok, created, updated, error } = await pushInternalCalendar(calendar)
    updateCalendar(
      id,
      ok ? { lastSyncAt: Date.now(), lastSyncError: null } : { lastSyncError: error ?? 'Could not write to the linked calendar.' },
    )
    results.push({ calendarId: id, ok, events: created + updated, ...(error && { error }) })
  }
  if (results.some(({ ok }) => ok)) notifyExternalEventsChanged()
  return results
}
