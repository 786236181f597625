// Reads a calendar file that came by mail or was dropped on the calendar, and finds what of it the user has already.
import { createHash } from 'node:crypto'
import { parseLine, unfold } from '../../shared/ics/lines.ts'
import type { IcsEvent } from '../../shared/ics/parse.ts'
import { roomOfUid } from '../../shared/meetings/room.ts'
import type { CalendarFile, CalendarFileEvent, DroppedEvent, InvitationAnswer, KnownEvent } from '../../shared/records/calendar.ts'
import type { Result } from '../../shared/records/common.ts'
import { sql } from '../db/statements.ts'
import { daysAsHere, minutes, readMeeting } from './blocks.ts'
import { midnightOf } from './calendars.ts'
import { readFeed } from './feed.ts'

const YEAR_MS = 31_557_600_000
const MOST_EVENTS = 500
const MOST_WORDS = 2000
const MOST_NAME = 200
const MEETING_LINK =
  /https:\/\/[^\s"<>]*(?:meet\.google\.com|zoom\.us|zoom\.com|teams\.microsoft\.com|teams\.live\.com|webex\.com|whereby\.com|meet\.jit\.si)[^\s"<>]*/i

/** A series that its organiser moves has other days under the same name: each is that of the block next to it. */
const FURTHEST_MOVE_MS = 302_400_000

type Row = Omit<KnownEvent, 'meeting'> & { meeting: string | null; zone: string | null; isGone: number }
const ROWS = `SELECT id, title, start_ms AS startMs, duration_min AS durationMin, coalesce(file_sequence, 0) AS sequence,
  meeting_json AS meeting, time_zone AS zone, trashed_at IS NOT NULL AS isGone FROM time_blocks`
const toKnown = ({ id, title, startMs, durationMin, sequence, meeting, zone }: Row): KnownEvent => {
  return { id, title, ...daysAsHere(startMs, durationMin, zone), sequence, meeting: readMeeting(meeting) }
}

const FROM_FILE = 'file-'
const idOf = ({ uid, recurrenceId }: IcsEvent) =>
  `${FROM_FILE}${createHash('sha256')
    .update(`${uid} ${recurrenceId ?? ''}`)
    .digest('hex')
    .slice(0, 32)}`

/** The same event has the same id again, in every version of the file; a deleted block leaves its own free. */
const rowsOf = (event: IcsEvent): Row[] =>
  sql<[string, string], Row>(`${ROWS} WHERE id >= ? AND id < ? ORDER BY created_at`).all(idOf(event), `${idOf(event)}~`)

/** Also the user's own meeting, when an invitation to it comes back. */
const livingOfUid = (uid: string): Row[] =>
  sql<[string, string | null], Row>(
    `${ROWS} WHERE trashed_at IS NULL AND (file_uid = ? OR meeting_json ->> '$.roomId' = ?) ORDER BY start_ms`,
  ).all(uid, roomOfUid(uid))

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
    const isOff = !known && rows.some(({ isGone, sequence }) => isGone && sequence > event.sequence)
    return { ...toFileEvent(event, `${idOf(event)}${rows.length ? `.${rows.length}` : ''}`, known), isOff }
  })
}

/** A meeting of the user's own is where they put it last, whatever their invitation said. */
function asOrganised(known: KnownEvent, given: Pick<CalendarFileEvent, 'startMs' | 'durationMin' | 'sequence'>): KnownEvent {
  if (known.id.startsWith(FROM_FILE)) return known
  const isThere = known.startMs === given.startMs && known.durationMin === given.durationMin
  return { ...known, sequence: given.sequence + (isThere ? 0 : 1) }
}

function toFileEvent(event: IcsEvent, id: string, row: Row | undefined): Omit<CalendarFileEvent, 'isOff'> {
  const { uid, sequence, summary, allDay, location = null, description = null, url = null, organizer = null } = event
  // A day has 23 hours when the clocks go forward.
  const [start, end] = allDay ? [midnightOf(event.start), midnightOf(event.end)] : [event.start, event.end]
  const link = [url, location, description].map((words) => MEETING_LINK.exec(words ?? '')?.[0]).find(Boolean)
  // As a block can have it: one of no length would seem to be moved for ever.
  const given = { startMs: start, durationMin: minutes((end - start) / 60_000), sequence }
  return {
    id,
    uid,
    ...given,
    known: row ? asOrganised(toKnown(row), given) : null,
    title: summary || 'Untitled event',
    allDay,
    location: location === link ? null : location,
    description: description?.slice(0, MOST_WORDS) ?? null,
    joinUrl: link ?? null,
    organizer,
  }
}

/** A whole series may be called off by its name and first day alone, or the rest of it from one day on. */
function allOf(event: IcsEvent, andLater: boolean): IcsEvent[] {
  const { uid, recurrenceId } = event
  if (recurrenceId !== undefined && !andLater) return [event]
  const rows = livingOfUid(uid).filter(({ startMs }) => recurrenceId === undefined || startMs >= recurrenceId)
  if (rows.length < 2) return [event]
  return rows.map(({ startMs: start, durationMin }) => {
    return { ...event, start, end: start + durationMin * 60_000, allDay: false, recurrenceId: start }
  })
}

/** What a series has no longer. A file that tells of one day alone says nothing of the others. */
function findDropped(events: readonly CalendarFileEvent[], wholeUids: ReadonlySet<string>, now: number): DroppedEvent[] {
  const kept = new Set(events.flatMap(({ known }) => known?.id ?? []))
  const versions = new Map(events.map(({ uid, sequence }) => [uid, sequence]))
  return [...wholeUids].flatMap((uid) => {
    const version = versions.get(uid) ?? 0
    return livingOfUid(uid)
      .filter((row) => row.id.startsWith(FROM_FILE) && row.startMs > now && !kept.has(row.id) && row.sequence < version)
      .map((row) => ({ ...toKnown(row), version }))
  })
}

const ANSWERS = { ACCEPTED: 'accepted', DECLINED: 'declined', TENTATIVE: 'tentative' } as const
const isAnswer = (status: string): status is keyof typeof ANSWERS => status in ANSWERS

interface Message {
  /** The events will not take place. */
  cancelled: boolean
  /** With the day that is named, all later ones. */
  andLater: boolean
  answer: InvitationAnswer | null
  /** Events that the file tells with all their days. */
  wholeUids: Set<string>
}
function readMessage(text: string): Message {
  const message: Message = { cancelled: false, andLater: false, answer: null, wholeUids: new Set() }
  let method = ''
  let taking = 0
  let event: { uid: string; isOneDay: boolean; isOff: boolean } | null = null
  for (const raw of unfold(text)) {
    const line = parseLine(raw)
    const value = line?.value.trim() ?? ''
    if (line?.name === 'METHOD') method = value.toUpperCase()
    else if (line?.name === 'BEGIN' && /^vevent$/i.test(value)) event = { uid: '', isOneDay: false, isOff: false }
    else if (line?.name === 'UID' && event) event.uid = value
    else if (line?.name === 'RECURRENCE-ID' && event) {
      event.isOneDay = true
      message.andLater ||= line.params.get('RANGE')?.toUpperCase() === 'THISANDFUTURE'
    } else if (line?.name === 'STATUS' && event) event.isOff = /^cancelled$/i.test(value)
    else if (line?.name === 'END' && /^vevent$/i.test(value)) {
      if (event?.uid && !event.isOneDay) message.wholeUids.add(event.uid)
      if (!event?.isOff) taking++
      event = null
    } else if (line?.name === 'ATTENDEE' && !message.answer) {
      const status = line.params.get('PARTSTAT')?.toUpperCase() ?? ''
      const name = (line.params.get('CN') || value.replace(/^mailto:/i, '')).slice(0, MOST_NAME)
      if (isAnswer(status)) message.answer = { name, answer: ANSWERS[status] }
    }
  }
  message.cancelled = method === 'CANCEL' || (taking === 0 && message.wholeUids.size > 0)
  if (method === 'COUNTER') message.answer = { name: message.answer?.name ?? 'A guest', answer: 'counter' }
  else if (method !== 'REPLY') message.answer = null
  return message
}

export async function readCalendarFile(text: string, now = Date.now()): Promise<Result<{ file: CalendarFile }>> {
  if (!/BEGIN:VCALENDAR/i.test(text)) return { ok: false, error: 'This is no calendar file.' }
  const { cancelled, andLater, answer, wholeUids } = readMessage(text)
  // What is called off would be left out, and here it is what the file is about.
  const words = cancelled ? text.replace(/^STATUS:CANCELLED\s*$/gim, 'STATUS:CONFIRMED') : text
  try {
    const { events } = await readFeed(words, now - YEAR_MS, now + 2 * YEAR_MS)
    const given = events.slice(0, MOST_EVENTS)
    const isCut = events.length > MOST_EVENTS
    const found = findKnown(cancelled ? given.flatMap((event) => allOf(event, andLater)) : given)
    const dropped = cancelled || answer || isCut ? [] : findDropped(found, wholeUids, now)
    return { ok: true, file: { cancelled, events: found, dropped, answer, isCut } }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
