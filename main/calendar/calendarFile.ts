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

interface Row {
  id: string
  startMs: number
  durationMin: number
  isGone: number
}

/** The same event has the same id again, in every version of the file; a deleted block leaves its own free. */
function placeOf({ uid, recurrenceId }: IcsEvent): Pick<CalendarFileEvent, 'id' | 'known'> {
  const name = createHash('sha256')
    .update(`${uid} ${recurrenceId ?? ''}`)
    .digest('hex')
    .slice(0, 32)
  const rows = sql<[string, string], Row>(
    `SELECT id, start_ms AS startMs, duration_min AS durationMin, trashed_at IS NOT NULL AS isGone FROM time_blocks
     WHERE id >= ? AND id < ? ORDER BY created_at`,
  ).all(`file-${name}`, `file-${name}~`)
  const living = rows.find(({ isGone }) => !isGone)
  const known = living ? { id: living.id, startMs: living.startMs, durationMin: living.durationMin } : null
  return { id: `file-${name}${rows.length ? `.${rows.length}` : ''}`, known }
}

/** Whole days are dates, written as midnights in UTC. */
function localMidnight(utc: number): number {
  const date = new Date(utc)
  return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()).getTime()
}

function toFileEvent(event: IcsEvent): CalendarFileEvent {
  const { summary, start, end, allDay, location = null, description = null, url = null, organizer = null } = event
  const link = [url, location, description].map((words) => MEETING_LINK.exec(words ?? '')?.[0]).find(Boolean)
  return {
    ...placeOf(event),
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

export async function readCalendarFile(text: string, now = Date.now()): Promise<Result<{ file: CalendarFile }>> {
  if (!/BEGIN:VCALENDAR/i.test(text)) return { ok: false, error: 'This is no calendar file.' }
  const cancelled = /^METHOD:CANCEL\s*$/im.test(text)
  // What is called off would be left out, and here it is what the file is about.
  const words = cancelled ? text.replace(/^STATUS:CANCELLED\s*$/gim, 'STATUS:CONFIRMED') : text
  try {
    const { events } = await readFeed(words, now - YEAR_MS, now + 2 * YEAR_MS)
    const file = { cancelled, events: events.slice(0, MOST_EVENTS).map(toFileEvent), isCut: events.length > MOST_EVENTS }
    return { ok: true, file }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
