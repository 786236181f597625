// A meeting as a calendar file, opened with whatever program keeps the user's calendar.
import { chmod, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { localZone, tzOffsetMs } from '../../shared/ics/zones.ts'
import { meetingUid } from '../../shared/meetings/room.ts'
import { platform } from '../platform/contract.ts'
import { wallStamp, zoneLines } from './zoneLines.ts'

export interface MeetingIcsEvent {
  uid: string
  title: string
  startMs: number
  durationMin: number
  description?: string
  joinUrl?: string
  /** Where there is one, the link stands among the words alone. */
  location?: string
  /** With both, whoever gets the file is asked to come. */
  organizer?: string
  guests?: readonly string[]
  /** How it repeats, on the clock of this computer. */
  recurrence?: string
  /** The time that the series itself gives the one which this is about. */
  occurrence?: number
  andLater?: boolean
  /** Of two versions the higher one holds. */
  sequence?: number
  cancelled?: boolean
}

/** After the 28th, months without such a day have it on their last one. */
function ruleOf(recurrence: string, startMs: number): string | null {
  if (recurrence === 'daily' || recurrence === 'weekly') return `RRULE:FREQ=${recurrence.toUpperCase()}`
  if (recurrence !== 'monthly') return null
  const day = new Date(startMs).getDate()
  const days = Array.from({ length: Math.max(0, day - 27) }, (_, at) => 28 + at)
  return `RRULE:FREQ=MONTHLY${days.length > 1 ? `;BYMONTHDAY=${days.join(',')};BYSETPOS=-1` : ''}`
}

const escapeText = (text: string) => text.replace(/[\\;,]/g, '\\$&').replace(/\r\n?|\n/g, '\\n')
const stamp = (ms: number) => new Date(ms).toISOString().replace(/[-:]|\.\d+/g, '')

/** Lines of more than 75 bytes are refused by some programs; a sign has up to four. */
const fold = (line: string) => line.match(/[^\u0080-\u{10ffff}]{1,70}|.{1,17}/gsu)?.join('\r\n ') ?? line

export function buildMeetingIcs(meeting: MeetingIcsEvent, now = meeting.startMs): string {
  const { uid, title, startMs, durationMin, description, joinUrl, location, organizer, guests = [] } = meeting
  const { recurrence, occurrence, andLater, sequence, cancelled } = meeting
  const words = [description, joinUrl && `Join the meeting: ${joinUrl}`].filter(Boolean).join('\n')
  const link = joinUrl && escapeText(joinUrl)
  const place = location ? escapeText(location) : link
  const asks = organizer && guests.length > 0
  const rule = recurrence && occurrence === undefined ? ruleOf(recurrence, startMs) : null
  const zone = rule || occurrence !== undefined ? localZone() : null
  const at = (name: string, ms: number) => (zone ? `${name};TZID=${zone}:${wallStamp(ms, tzOffsetMs(ms, zone))}` : `${name}:${stamp(ms)}`)
  const method = asks ? (cancelled ? 'CANCEL' : 'REQUEST') : 'PUBLISH'
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//OmbriDesk//Meeting//EN',
    'CALSCALE:GREGORIAN',
    `METHOD:${method}`,
    ...(zone ? zoneLines(zone, startMs) : []),
    'BEGIN:VEVENT',
    `UID:${escapeText(uid)}`,
    `DTSTAMP:${stamp(now)}`,
    at('DTSTART', startMs),
    at('DTEND', startMs + Math.max(1, durationMin) * 60_000),
    ...(rule ? [rule] : []),
    ...(occurrence === undefined ? [] : [at(`RECURRENCE-ID${andLater ? ';RANGE=THISANDFUTURE' : ''}`, occurrence)]),
    ...(sequence ? [`SEQUENCE:${sequence}`] : []),
    ...(cancelled ? ['STATUS:CANCELLED'] : []),
    `SUMMARY:${escapeText(title) || 'Meeting'}`,
    ...(words ? [`DESCRIPTION:${escapeText(words)}`] : []),
    ...(link ? [`URL:${link}`] : []),
    ...(place ? [`LOCATION:${place}`] : []),
    ...(asks
      ? [`ORGANIZER:mailto:${organizer}`, ...guests.map((guest) => `ATTENDEE;PARTSTAT=NEEDS-ACTION;RSVP=TRUE:mailto:${guest}`)]
      : []),
    'END:VEVENT',
    'END:VCALENDAR',
  ]
    .map(fold)
    .join('\r\n')
}

export interface MeetingInvite {
  roomId: string
  title: string
  startMs: number
  durationMin: number
}

export async function addMeetingIcs({
  roomId,
  title,
  startMs,
  durationMin,
}: MeetingInvite): Promise<{ ok: true } | { ok: false; error: string }> {
  if (typeof roomId !== 'string' || !roomId)
    return { ok: false, error: 'This meeting has no room yet, so there is no link to put in a calendar.' }
  if (Number.isNaN(new Date(startMs).getTime()))
    return { ok: false, error: 'This meeting has no time yet, so it cannot go into a calendar.' }
  try {
    const joinUrl = `vellicor://meet?room=${encodeURIComponent(roomId)}`
    const text = buildMeetingIcs({
      uid: meetingUid(roomId),
      title: String(title ?? ''),
      startMs,
      durationMin: durationMin || 1,
      joinUrl,
    })
    const { host, system } = platform()
    const file = join(host.tempFolder, `ombri-meeting-${roomId.replace(/[^a-z0-9]/gi, '')}.ics`)
    // Everyone on this computer can read that folder, and whoever has the link can come in.
    await writeFile(file, text, { mode: 0o600 })
    await chmod(file, 0o600)
    return await system.openPath(file)
  } catch (error) {
    console.warn('[calendar] the file of a meeting could not be opened:', error)
    return { ok: false, error: 'The calendar file of this meeting could not be written or opened.' }
  }
}
