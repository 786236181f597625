// Every calendar the user sees: the own ones on which blocks sit, feeds, and those of linked accounts with a copy of their events.
import { newId } from '../../shared/newId.ts'
import type {
  CalendarDraft,
  CalendarPatch,
  CalendarProvider,
  EventAttendee,
  EventInput,
  ExternalCalendar,
  ExternalEvent,
  SyncMode,
} from '../../shared/records/calendar.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { getActiveOrgId } from '../db/session.ts'
import { inTransaction, sql, sqlValue, updateColumns } from '../db/statements.ts'

const OWN_NAME = 'Ombrix'
const OWN_COLOUR = '#2563eb'

export const capabilityOf = (provider: CalendarProvider): 'read' | 'both' => (provider === 'ics' ? 'read' : 'both')

function clampMode(provider: CalendarProvider, stored: string): SyncMode {
  if (capabilityOf(provider) === 'read' || (stored !== 'both' && stored !== 'write')) return 'read'
  return provider === 'internal' ? 'write' : stored
}

// ── calendars ────────────────────────────────────────────────────────────────
type CalendarRow = Omit<ExternalCalendar, 'enabled' | 'isDefault' | 'syncMode'> & { enabled: number; isDefault: number; syncMode: string }

const selectCalendars = (rest: string, ...args: string[]): ExternalCalendar[] =>
  sql<string[], CalendarRow>(
    `SELECT id, provider, name, color, source_ref AS sourceRef, account_id AS accountId, enabled, last_sync_at AS lastSyncAt,
     last_sync_error AS lastSyncError, sync_mode AS syncMode, push_target_id AS pushTargetId, is_default AS isDefault,
     created_at AS createdAt, updated_at AS updatedAt FROM external_calendars ${rest} ORDER BY created_at, rowid`,
  )
    .all(...args)
    .map((row) => ({
      ...row,
      enabled: row.enabled === 1,
      isDefault: row.isDefault === 1,
      syncMode: clampMode(row.provider, row.syncMode),
    }))

export const listCalendars = (): ExternalCalendar[] => selectCalendars('')
export const getCalendar = (id: string): ExternalCalendar | null => selectCalendars('WHERE id = ?', id)[0] ?? null
export const listLinkedCalendars = (): ExternalCalendar[] => selectCalendars("WHERE provider <> 'internal'")

export function createCalendar(draft: CalendarDraft): ExternalCalendar {
  const {
    id = newId(),
    provider,
    name,
    color = null,
    sourceRef,
    accountId = null,
    syncMode = 'read',
    pushTargetId = null,
    isDefault,
  } = draft
  const now = Date.now()
  sql(
    `INSERT INTO external_calendars (id, provider, name, color, source_ref, account_id, enabled, sync_mode, push_target_id, is_default,
     created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, 1, ?, ?, ?, ?, ?)`,
  ).run(id, provider, name, color, sourceRef, accountId, clampMode(provider, syncMode), pushTargetId, isDefault ? 1 : 0, now, now)
  return getCalendar(id) as ExternalCalendar
}

export function updateCalendar(id: string, patch: CalendarPatch): ExternalCalendar | null {
  const columns = Object.fromEntries(
    Object.entries({
      name: patch.name,
      color: patch.color,
      sync_mode: patch.syncMode,
      push_target_id: patch.pushTargetId,
      last_sync_at: patch.lastSyncAt,
      last_sync_error: patch.lastSyncError,
      enabled: patch.enabled === undefined ? undefined : Number(patch.enabled),
      is_default: patch.isDefault === undefined ? undefined : Number(patch.isDefault),
    }).filter(([, value]) => value !== undefined),
  )
  if (Object.keys(columns).length) updateColumns('external_calendars', id, { ...columns, updated_at: Date.now() })
  return getCalendar(id)
}

export const deleteCalendar = (id: string): boolean =>
  inTransaction(() => {
    // A block that names a calendar which is gone would never be written out again.
    sql('UPDATE time_blocks SET calendar_id = NULL WHERE calendar_id = ?').run(id)
    sql('DELETE FROM external_events WHERE calendar_id = ?').run(id)
    return sql('DELETE FROM external_calendars WHERE id = ?').run(id).changes > 0
  })

const ownCalendars = () => selectCalendars("WHERE provider = 'internal'")

/** There is always exactly one own calendar on which new blocks land. */
export function ensureDefaultInternalCalendar(): ExternalCalendar {
  const own = ownCalendars()
  const [oldest] = own
  const marked = own.find(({ isDefault }) => isDefault)
  if (marked) return marked
  if (oldest) return updateCalendar(oldest.id, { isDefault: true }) as ExternalCalendar
  return createCalendar({ provider: 'internal', name: OWN_NAME, color: OWN_COLOUR, sourceRef: '', isDefault: true })
}

export function listInternalCalendars(): ExternalCalendar[] {
  ensureDefaultInternalCalendar()
  return ownCalendars()
}

export function setDefaultInternalCalendar(id: string): void {
  const own = ownCalendars()
  if (!own.some((calendar) => calendar.id === id)) return
  inTransaction(() => {
    // Only new blocks land on the new one: those that name none stay where they were.
    const before = own.find((calendar) => calendar.isDefault)
    if (before && before.id !== id) sql('UPDATE time_blocks SET calendar_id = ? WHERE calendar_id IS NULL').run(before.id)
    for (const calendar of own) {
      const isDefault = calendar.id === id
      if (calendar.isDefault !== isDefault) updateCalendar(calendar.id, { isDefault })
    }
  })
}

// ── the copy of their events ─────────────────────────────────────────────────
const EVENT_COLUMNS = {
  uid: 'uid',
  title: 'title',
  description: 'description',
  location: 'location',
  startMs: 'start_ms',
  endMs: 'end_ms',
  allDay: 'all_day',
  status: 'status',
  organizer: 'organizer',
  url: 'url',
  attendees: 'attendees',
  conferenceUrl: 'conference_url',
  conferenceKind: 'conference_kind',
  selfResponse: 'self_response',
  seriesId: 'series_id',
} as const satisfies Record<keyof EventInput, string>
type EventRow = Omit<ExternalEvent, 'allDay' | 'attendees'> & { allDay: number; attendees: string | null }

const VALUE_COLUMNS = Object.values(EVENT_COLUMNS)
const SELECT_EVENTS = `SELECT e.id, e.calendar_id AS calendarId, ${Object.entries(EVENT_COLUMNS)
  .map(([key, column]) => `e.${column} AS ${key}`)
  .join(', ')}, e.updated_at AS updatedAt FROM external_events e`
const INSERT_EVENT = `INSERT OR REPLACE INTO external_events (id, calendar_id, ${VALUE_COLUMNS.join(', ')}, updated_at)
  VALUES (?, ?, ${VALUE_COLUMNS.map(() => '?').join(', ')}, ?)`

const text = (value: unknown) => (typeof value === 'string' ? value : null)
function readAttendees(stored: string | null): EventAttendee[] {
  const list = stored ? parseJson(stored) : null
  if (!Array.isArray(list)) return []
  return list.flatMap((one: unknown) => {
    if (!isObject(one) || typeof one.email !== 'string') return []
    const { email, name, response, optional, organizer, self } = one
    const flags = { optional: optional === true, organizer: organizer === true, self: self === true }
    return { email, name: text(name), response: text(response), ...flags }
  })
}

const LONGEST_TWIN_MS = 31 * 86_400_000
/** Whole days are dates, written as midnights in UTC. */
export function midnightOf(utc: number): number {
  const date = new Date(utc)
  return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()).getTime()
}

/** The events of shown calendars that overlap the range. Blocks that were written to a linked calendar don't come back as its events, deleted ones neither. */
export function listEvents(fromMs: number, toMs: number): ExternalEvent[] {
  const written = new Set(
    sqlValue<[], string>(
      "SELECT external_calendar_id || ':' || external_event_id FROM time_blocks WHERE external_event_id IS NOT NULL",
    ).all(),
  )
  // What was taken from a letter as well stands there once, as the user's own.
  const taken = new Set(
    sqlValue<[string, number, number], string>(
      `SELECT start_ms || ' ' || lower(trim(title)) FROM time_blocks WHERE file_uid IS NOT NULL AND trashed_at IS NULL AND org_id = ?
       AND start_ms >= ? AND start_ms < ?`,
    ).all(getActiveOrgId(), fromMs - LONGEST_TWIN_MS, toMs),
  )
  return sql<[number, number], EventRow>(
    `${SELECT_EVENTS} JOIN external_calendars c ON c.id = e.calendar_id AND c.enabled = 1
     WHERE e.start_ms < ? AND e.end_ms > ? ORDER BY e.start_ms, e.id`,
  )
    .all(toMs, fromMs)
    .filter(({ calendarId, uid, startMs, title, allDay }) => {
      const start = allDay ? midnightOf(startMs) : startMs
      return !written.has(`${calendarId}:${uid}`) && !taken.has(`${start} ${title.trim().toLowerCase()}`)
    })
    .map((row) => ({ ...row, allDay: row.allDay === 1, attendees: readAttendees(row.attendees) }))
}

const valuesOf = (event: EventInput): (string | number | null)[] => [
  event.uid,
  event.title,
  event.description ?? null,
  event.location ?? null,
  event.startMs,
  event.endMs,
  event.allDay ? 1 : 0,
  event.status ?? null,
  event.organizer ?? null,
  event.url ?? null,
  event.attendees?.length ? JSON.stringify(event.attendees) : null,
  event.conferenceUrl ?? null,
  event.conferenceKind ?? null,
  event.selfResponse ?? null,
  event.seriesId ?? null,
]

/** Afterwards the window holds exactly the given events. Only differences are written: repeated events make a hundred thousand rows. */
export function replaceEventsInWindow(calendarId: string, fromMs: number, toMs: number, events: readonly EventInput[]): number {
  return inTransaction(() => {
    const stored = new Map(
      sql<[string, number, number], EventRow>(`${SELECT_EVENTS} WHERE e.calendar_id = ? AND e.start_ms < ? AND e.end_ms > ?`)
        .all(calendarId, toMs, fromMs)
        .map((row) => [row.id, row]),
    )
    const delivered = new Map(events.map((event) => [`${calendarId}:${event.uid}:${event.startMs}`, event]))
    const remove = sql<[string], unknown>('DELETE FROM external_events WHERE id = ?')
    for (const id of stored.keys()) if (!delivered.has(id)) remove.run(id)
    const write = sql(INSERT_EVENT)
    const now = Date.now()
    const keys = Object.keys(EVENT_COLUMNS) as (keyof EventInput)[]
    for (const [id, event] of delivered) {
      const values = valuesOf(event)
      const before = stored.get(id)
      if (!before || keys.some((key, index) => before[key] !== values[index])) write.run(id, calendarId, ...values, now)
    }
    return events.length
  })
}
