// Reads a calendar file that came by mail or was dropped on the calendar, and finds what of it the user has already.
import { createHash } from 'node:crypto'
import type { IcsEvent } from '../../shared/ics/parse.ts'
import type { CalendarFile, CalendarFileEvent } from '../../shared/records/calendar.ts'
import type { Result } from '../../shared/records/common.ts'
import { sql } from '../db/statements.ts'
import { readFeed } from './feed.ts'

const YEAR_MS = 31_557_600_000
const MOST_EVENTS = 500
const MOST_WORDS = 2000
const MEETING_LINK =
  /https:\/\/[^\s"<>]*(?:meet\.google\.com|zoom\.us|zoom\.com|teams\.microsoft\.com|teams\.live\.com|webex\.com|whereby\.com|meet\.jit\.si)[^\s"<>]*/i

/** A series that its organiser moves has other days under the same name: each is that of the block next to it. */
const FURTHEST_MOVE_MS = 302_400_000

interface Row {
  id: string
  startMs: number
  durationMin: number
  sequence: number
  isGone: number
}
const ROWS = `SELECT id, start_ms AS startMs, duration_min AS durationMin, coalesce(file_sequence, 0) AS sequence,
  trashed_at IS NOT NULL AS isGone FROM time_blocks`

const idOf = ({ uid, recurrenceId }: IcsEvent) =>
  `file-${createHash('sha256')
    .update(`${uid} ${recurrenceId ?? ''}`)
    .digest('hex')
    .slice(0, 32)}`

/** The same event has the same id again, in every version of the file; a deleted block leaves its own free. */
const rowsOf = (event: IcsEvent): Row[] =>
  sql<[string, string], Row>(`${ROWS} WHERE id >= ? AND id < ? ORDER BY created_at`).all(idOf(event), `${idOf(event)}~`)

const livingOfUid = (uid: string): Row[] =>
  sql<[string], Row>(`${ROWS} WHERE file_uid = ? AND trashed_at IS NULL ORDER BY start_ms`).all(uid)

/** Finds what stands on the calendar for each event of a file. */
function findKnown(events: readonly IcsEvent[]): CalendarFileEvent[] {
  const found = events.map((event) => ({ event, rows: rowsOf(event) }))
  const taken = new Set(found.flatMap(({ rows }) => rows.find(({ isGone }) => !isGone)?.id ?? []))
  const byUid = new Map([...new Set(events.map(({ uid }) => uid))].map((uid) => [uid, livingOfUid(uid)]))
  return found.map(({ event, rows }) => {
    const at = event.recurrenceId ?? event.start
    const distance = ({ startMs }: Row) => Math.abs(startMs - at)
    const near = () =>
      byUid
        .get(event.uid)
        ?.filter((row) => !taken.has(row.id) && distance(row) < FURTHEST_MOVE_MS)
        .sort((a, b) => distance(a) - distance(b))[0]
    const known = rows.find(({ isGone }) => !isGone) ?? near()
    if (known) taken.add(known.id)
    return toFileEvent(event, `${idOf(event)}${rows.length ? `.${rows.length}` : ''}`, known)
  })
}

/** Whole days are dates, written as midnights in UTC. */
function localMidnight(utc: number): number {
  const date = new Date(utc)
  return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()).getTime()
}

function toFileEvent(event: IcsEvent, id: string, row: Row | undefined): CalendarFileEvent {
  const { uid, sequence, summary, start, end, allDay, location = null, description = null, url = null, organizer = null } = event
  const link = [url, location, description].map((words) => MEETING_LINK.exec(words ?? '')?.[0]).find(Boolean)
  return {
    id,
    uid,
    sequence,
    known: row ? { id: row.id, startMs: row.startMs, durationMin: row.durationMin, sequence: row.sequence } : null,
    title: summary || 'Untitled event',
    startMs: allDay ? localMidnight(start) : start,
    durationMin: Math.round((end - start) / 60_000),
    allDay,
    location: location === link ? null : location,
    description: description?.slice(0, MOST_WORDS) ?? null,
    joinUrl: link ?? null,
    organizer,
  }
}

/** A whole series may be called off by its name and first day alone. */
function allOf(event: IcsEvent): IcsEvent[] {
  const rows = event.recurrenceId === undefined ? livingOfUid(event.uid) : []
  if (rows.length < 2) return [event]
  return rows.map(({ startMs: start, durationMin }) => {
    return { ...event, start, end: start + durationMin * 60_000, allDay: false, recurrenceId: start }
  })
}

export async function readCalendarFile(text: string, now = Date.now()): Promise<Result<{ file: CalendarFile }>> {
  if (!/BEGIN:VCALENDAR/i.test(text)) return { ok: false, error: 'This is no calendar file.' }
  const cancelled = /^METHOD:CANCEL\s*$/im.test(text)
  // What is called off would be left out, and here it is what the file is about.
  const words = cancelled ? text.replace(/^STATUS:CANCELLED\s*$/gim, 'STATUS:CONFIRMED') : text
  try {
    const { events } = await readFeed(words, now - YEAR_MS, now + 2 * YEAR_MS)
    const given = events.slice(0, MOST_EVENTS)
    const file = { cancelled, events: findKnown(cancelled ? given.flatMap(allOf) : given), isCut: events.length > MOST_EVENTS }
    return { ok: true, file }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
