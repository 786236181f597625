// The user's booked time. A repeated block is kept as real rows, made ahead up to a horizon, so that no reader knows about rules.
import { localZone, resolveZoneName, tzOffsetMs, wallToUtc, type Zone } from '../../shared/ics/zones.ts'
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import {
  type BlockMeeting,
  blockEnd,
  type DeleteScope,
  type TimeBlock,
  type TimeBlockDraft,
  type TimeBlockPatch,
} from '../../shared/records/timeBlock.ts'
import { getDb } from '../db/database.ts'
import { getActiveOrgId } from '../db/session.ts'
import type { Database } from '../db/sqliteFile.ts'
import { inTransaction, sql, sqlLists, sqlValue, updateColumns } from '../db/statements.ts'

/** Made ahead even when nobody looks. */
export const RECUR_HORIZON_MS = 5_184_000_000
const DAY_MS = 86_400_000
/** The furthest look ahead that a series is made for: five years. */
const FURTHEST_MS = 157_766_400_000
export const RECUR_MAX_PER_RUN = 500
/** A look has to find its days complete. */
const MOST_PER_LOOK = 5000
const LEAST_MINUTES = 5
/** A month: what overlaps a range has begun within that time before it. */
const MOST_MINUTES = 44_640

type BlockRow = { zone: string | null } & Omit<TimeBlock, 'meeting' | 'locked' | 'origin' | 'pushPolicy'> & {
    meeting: string | null
    locked: number
    origin: string
    pushPolicy: string
  }
const COLUMNS = `id, task_id AS taskId, title, start_ms AS startMs, duration_min AS durationMin, status, meeting_json AS meeting,
  recurrence, series_id AS seriesId, origin, locked, push_policy AS pushPolicy, calendar_id AS calendarId,
  external_event_id AS externalEventId, external_calendar_id AS externalCalendarId, created_at AS createdAt, updated_at AS updatedAt,
  time_zone AS zone`
const SELECT = `SELECT ${COLUMNS} FROM time_blocks`

export function readMeeting(stored: string | null): BlockMeeting | null {
  const meeting = stored ? parseJson(stored) : null
  if (!isObject(meeting) || typeof meeting.roomId !== 'string' || !Array.isArray(meeting.invitees)) return null
  return { ...meeting, roomId: meeting.roomId, invitees: meeting.invitees.filter((one) => typeof one === 'string') }
}

/** The values of COLUMNS. A month has hundreds of rows, and lists of values are read several times faster than objects. */
type Text = string | null
type BlockValues = [
  ...[id: string, taskId: Text, title: string, startMs: number, durationMin: number, status: string, meeting: Text, recurrence: Text],
  ...[seriesId: Text, origin: string, locked: number, pushPolicy: string, calendarId: Text, externalEventId: Text],
  ...[externalCalendarId: Text, createdAt: number, updatedAt: number, zone: Text],
]

/** A holiday is on the same days wherever the user is: it was put at midnight where they were then. */
export function daysAsHere(startMs: number, durationMin: number, zone: Text, here = localZone()): { startMs: number; durationMin: number } {
  const given = { startMs, durationMin }
  const from = zone && zone !== here ? resolveZoneName(zone) : null
  const endMs = startMs + durationMin * 60_000
  if (!from || timeIn(startMs, from) !== 0 || timeIn(endMs, from) !== 0) return given
  const [start, end] = [startMs, endMs].map((at) => wallToUtc(at + tzOffsetMs(at, from), here)) as [number, number]
  return { startMs: start, durationMin: (end - start) / 60_000 }
}

function toBlock(values: BlockValues, here = localZone()): TimeBlock {
  const [id, taskId, title, startMs, durationMin, status, meeting, recurrence, seriesId, origin, locked, pushPolicy, ...rest] = values
  const [calendarId, externalEventId, externalCalendarId, createdAt, updatedAt, zone] = rest
  return {
    id,
    taskId,
    title,
    ...daysAsHere(startMs, durationMin, zone, here),
    status,
    meeting: readMeeting(meeting),
    recurrence,
    seriesId,
    origin: origin === 'auto' ? 'auto' : 'manual',
    locked: locked === 1,
    pushPolicy: pushPolicy === 'push' ? 'push' : 'local',
    calendarId,
    externalEventId,
    externalCalendarId,
    createdAt,
    updatedAt,
  }
}

export function getTimeBlock(id: string): TimeBlock | null {
  const values = sqlLists<[string], BlockValues>(`${SELECT} WHERE id = ?`).get(id)
  return values ? toBlock(values) : null
}

/** Time that was only there for a desk or task which lies in the Trash comes back with it. */
const IS_WANTED = `NOT EXISTS (SELECT 1 FROM nodes WHERE nodes.id = time_blocks.task_id AND nodes.trashed_at IS NOT NULL
  AND time_blocks.meeting_json IS NULL AND time_blocks.title IN ('', nodes.title))`

/** The blocks of the active organisation that overlap the range, earliest first. */
export function listBlocksInRange(fromMs: number, toMs: number): TimeBlock[] {
  const here = localZone()
  // The sign before the organisation keeps the search on the index of the starts. Whole days may have been put down far from here.
  return sqlLists<[string, number, number, number], BlockValues>(
    `${SELECT} WHERE +org_id = ? AND trashed_at IS NULL AND start_ms > ? AND start_ms < ? AND start_ms + duration_min * 60000 > ?
       AND ${IS_WANTED} ORDER BY start_ms, id`,
  )
    .all(getActiveOrgId(), fromMs - MOST_MINUTES * 60_000 - DAY_MS, toMs + DAY_MS, fromMs - DAY_MS)
    .map((values) => toBlock(values, here))
    .filter((block) => block.startMs < toMs && blockEnd(block) > fromMs)
    .sort((a, b) => a.startMs - b.startMs)
}

/** What has time to come. The next days of a series are written down already, so nobody has to look further for it. */
export function listPlannedTasks(now = Date.now()): string[] {
  return sqlValue<[string, number, number], string>(
    `SELECT DISTINCT task_id FROM time_blocks WHERE +org_id = ? AND trashed_at IS NULL AND task_id IS NOT NULL AND status IN ('planned', 'done')
       AND start_ms > ? AND start_ms + duration_min * 60000 > ?`,
  ).all(getActiveOrgId(), now - MOST_MINUTES * 60_000, now)
}

export const minutes = (length: number) => Math.min(MOST_MINUTES, Math.max(LEAST_MINUTES, Math.round(length)))

/** What is there already stays as it is. */
const INSERT = `INSERT INTO time_blocks (id, task_id, title, start_ms, duration_min, status, meeting_json, recurrence, series_id, origin,
  org_id, created_at, updated_at, file_uid, file_sequence, time_zone, calendar_id)
  VALUES (@id, @taskId, @title, @startMs, @durationMin, 'planned', @meeting, @recurrence, @seriesId, @origin,
  @orgId, @now, @now, @fileUid, @fileSequence, @zone, @calendarId) ON CONFLICT (id) DO NOTHING`

/** A draft with the id of a block that exists gives that block, in whatever state it is. */
export function createTimeBlock(draft: TimeBlockDraft): TimeBlock {
  const { id = newId(), taskId, title, startMs, durationMin, meeting, recurrence, origin, fileUid = null, fileSequence = null } = draft
  const existing = getTimeBlock(id)
  if (existing) return existing
  sql<[object]>(INSERT).run({
    id,
    taskId: taskId || null,
    title: title ?? '',
    startMs: Math.round(startMs),
    durationMin: minutes(durationMin),
    meeting: meeting ? JSON.stringify(meeting) : null,
    recurrence: recurrence || null,
    // An occurrence that another device made joins its series.
    seriesId: recurrence ? id.replace(/@\d+$/, '') : null,
    origin: origin === 'auto' ? 'auto' : 'manual',
    orgId: getActiveOrgId(),
    now: Date.now(),
    zone: localZone(),
    calendarId: null,
    fileUid,
    fileSequence,
  })
  if (recurrence) {
    schedule = null
    materializeRecurringBlocks()
  }
  return getTimeBlock(id) as TimeBlock
}

const PATCH: { [K in keyof Required<TimeBlockPatch>]: [column: string, value: (given: TimeBlockPatch[K]) => unknown] } = {
  taskId: ['task_id', (given) => given || null],
  title: ['title', (given) => given],
  startMs: ['start_ms', (given) => Math.round(given ?? 0)],
  durationMin: ['duration_min', (given) => minutes(given ?? 0)],
  status: ['status', (given) => given],
  meeting: ['meeting_json', (given) => (given ? JSON.stringify(given) : null)],
  locked: ['locked', Number],
  pushPolicy: ['push_policy', (given) => (given === 'push' ? 'push' : 'local')],
  calendarId: ['calendar_id', (given) => given || null],
  externalEventId: ['external_event_id', (given) => given || null],
  externalCalendarId: ['external_calendar_id', (given) => given || null],
  fileUid: ['file_uid', (given) => given],
  fileSequence: ['file_sequence', (given) => given],
}

export function updateTimeBlock(id: string, patch: TimeBlockPatch): TimeBlock | null {
  const columns: Record<string, unknown> = {}
  for (const [key, [column, value]] of Object.entries(PATCH)) {
    const given = patch[key as keyof TimeBlockPatch]
    if (given !== undefined) columns[column] = (value as (given: unknown) => unknown)(given)
  }
  // It was put there where the user is now; a series goes by the clock that it was made by.
  if (patch.startMs !== undefined && !getTimeBlock(id)?.seriesId) columns.time_zone = localZone()
  if (Object.keys(columns).length) updateColumns('time_blocks', id, { ...columns, updated_at: Date.now() })
  return getTimeBlock(id)
}

/** "series": this block and all later ones go, and the series grows no further. */
export function deleteTimeBlock(id: string, scope: DeleteScope = 'one'): boolean {
  const now = Date.now()
  const block = getTimeBlock(id)
  const series = scope === 'series' && block?.seriesId
  if (!series)
    return sql('UPDATE time_blocks SET trashed_at = ?, updated_at = ? WHERE id = ? AND trashed_at IS NULL').run(now, now, id).changes > 0
  return inTransaction(() => {
    sql(
      'UPDATE time_blocks SET trashed_at = ?, updated_at = ? WHERE series_id = ? AND trashed_at IS NULL AND start_ms >= (SELECT start_ms FROM time_blocks WHERE id = ?)',
    ).run(now, now, series, id)
    // What is deleted keeps its rule, with which the series can be brought back.
    sql('UPDATE time_blocks SET recurrence = NULL, updated_at = ? WHERE series_id = ? AND trashed_at IS NULL').run(now, series)
    return true
  })
}

/** Undoes a deletion: each block is back as it was, and a series goes on. null: there is nothing to bring back. */
export function restoreTimeBlock(id: string, scope: DeleteScope = 'one'): TimeBlock | null {
  const deletedAt = sqlValue<[string], number | null>('SELECT trashed_at FROM time_blocks WHERE id = ?').get(id)
  const block = getTimeBlock(id)
  if (!deletedAt || !block) return block
  const now = Date.now()
  const { seriesId, recurrence } = block
  inTransaction(() => {
    if (scope === 'one' || !seriesId) sql('UPDATE time_blocks SET trashed_at = NULL, updated_at = ? WHERE id = ?').run(now, id)
    else {
      sql('UPDATE time_blocks SET trashed_at = NULL, updated_at = ? WHERE series_id = ? AND trashed_at = ?').run(now, seriesId, deletedAt)
      sql('UPDATE time_blocks SET recurrence = ?, updated_at = ? WHERE series_id = ?').run(recurrence, now, seriesId)
    }
  })
  schedule = null
  return getTimeBlock(id)
}

// ── series ───────────────────────────────────────────────────────────────────

interface Clock {
  zone?: Zone
  /** In milliseconds, where that of the start is another one. */
  timeOfDay?: number
  monthDay?: number
}
const timeIn = (ms: number, zone: Zone): number => (((ms + tzOffsetMs(ms, zone)) % DAY_MS) + DAY_MS) % DAY_MS
/** By the clock of this computer, in milliseconds. */
export const timeOfDayAt = (ms: number): number => timeIn(ms, localZone())
const dateIn = (ms: number, zone: Zone): Date => new Date(ms + tzOffsetMs(ms, zone))

/** The same time of day on the next day, in a week, or on this day of the next month: its last one where it is shorter. */
export function advanceSchedule(every: string, fromMs: number, { zone = localZone(), ...given }: Clock = {}): number {
  const { timeOfDay = timeIn(fromMs, zone), monthDay = dateIn(fromMs, zone).getUTCDate() } = given
  const from = dateIn(fromMs, zone)
  const [year, month, day] = [from.getUTCFullYear(), from.getUTCMonth(), from.getUTCDate()]
  let next = Date.UTC(year, month, day + 7)
  if (every === 'daily') next = Date.UTC(year, month, day + 1)
  else if (every !== 'weekly') next = Date.UTC(year, month + 1, Math.min(monthDay, new Date(Date.UTC(year, month + 2, 0)).getUTCDate()))
  return wallToUtc(next + timeOfDay, zone)
}

/** A block may have been moved, so a series goes on from the time that its last id names. Other devices come to the same ids. */
const slotOf = (seriesId: string, { id, startMs }: Pick<BlockRow, 'id' | 'startMs'>) =>
  id === seriesId ? startMs : Number(id.slice(seriesId.length + 1))

/** After February a series of the 31st goes on with the 31st. `slots`: the last ones, the latest first. */
function monthDayOf(slots: readonly number[], zone: Zone): number {
  const dates = slots.map((slot) => dateIn(slot, zone))
  const days = dates.map((date) => date.getUTCDate())
  const [day = 1] = days
  const isLastDay = new Date((dates[0]?.getTime() ?? 0) + DAY_MS).getUTCDate() === 1
  return isLastDay ? Math.max(...days) : day
}

/** The first time without a row of each living series. Kept for an hour, since other writers make series too. */
let schedule: { db: Database; at: number; due: Map<string, number> } | null = null
const SCHEDULE_MS = 3_600_000

function readSchedule(now: number): Map<string, number> {
  const db = getDb()
  if (schedule?.db !== db || Math.abs(now - schedule.at) > SCHEDULE_MS) {
    const living = sqlValue<[], string>(
      'SELECT DISTINCT series_id FROM time_blocks WHERE series_id IS NOT NULL AND trashed_at IS NULL AND recurrence IS NOT NULL',
    ).all()
    schedule = { db, at: now, due: new Map(living.map((id) => [id, Number.NEGATIVE_INFINITY])) }
  }
  return schedule.due
}

/** Makes the rows of every series up to the horizon, or as far as somebody looks. What the user deleted keeps its row, and so does not come back. */
export function materializeRecurringBlocks(now = Date.now(), lookedAt = 0): void {
  const horizon = now + RECUR_HORIZON_MS
  const until = Math.max(horizon, Math.min(lookedAt, now + FURTHEST_MS))
  const due = readSchedule(now)
  const waiting = [...due].filter(([, next]) => next < until)
  if (!waiting.length) return
  let budget = until > horizon ? MOST_PER_LOOK : RECUR_MAX_PER_RUN
  inTransaction(() => {
    for (const [seriesId] of waiting) {
      if (budget <= 0) break
      const { tried, next } = growSeries(seriesId, until, budget)
      budget -= tried
      if (next === null) due.delete(seriesId)
      else due.set(seriesId, next)
    }
  })
}

/** `next`: the first time without a row; null when the series has ended. */
function growSeries(seriesId: string, until: number, most: number): { tried: number; next: number | null } {
  const slots = sql<[string], { id: string; startMs: number }>(
    'SELECT id, start_ms AS startMs FROM time_blocks WHERE series_id = ? ORDER BY id DESC LIMIT 12',
  )
    .all(seriesId)
    .map((row) => slotOf(seriesId, row))
  const head = sql<[string], BlockRow & { org: string; recurrence: string }>(
    `SELECT ${COLUMNS}, org_id AS org FROM time_blocks
     WHERE series_id = ? AND trashed_at IS NULL AND recurrence IS NOT NULL ORDER BY id DESC LIMIT 1`,
  ).get(seriesId)
  const [latest] = slots
  if (!head || latest === undefined || !Number.isFinite(latest)) return { tried: 0, next: null }
  // On the night when clocks go forward the time may not exist and the block starts later; the one before it tells the real time.
  // Wherever the user is by now, and on their other devices, a series keeps the clock that it was made by.
  const zone = resolveZoneName(head.zone ?? '') ?? localZone()
  const timeOfDay = Math.min(...slots.slice(0, 2).map((slot) => timeIn(slot, zone)))
  const clock = { zone, timeOfDay, monthDay: monthDayOf(slots, zone) }
  const { taskId, title, durationMin, meeting, recurrence, origin, org, calendarId } = head
  // Whoever meets every week joins by the same way every week.
  const itsOwn = { calendarId, fileUid: null, fileSequence: null }
  const alike = { taskId, title, durationMin, meeting, recurrence, seriesId, origin, orgId: org, now: Date.now(), zone, ...itsOwn }
  const insert = sql<[object]>(INSERT)
  let next = advanceSchedule(recurrence, latest, clock)
  let tried = 0
  for (; next < until && tried < most; tried++) {
    insert.run({ ...alike, id: `${seriesId}@${next}`, startMs: next })
    next = advanceSchedule(recurrence, next, clock)
  }
  return { tried, next }
}
