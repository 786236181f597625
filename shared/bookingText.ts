// What a typed booking says besides its title, and whom a typed guest means.
import { counted } from './counted.ts'
import { formatDayOfWeek } from './dates.ts'
import { readLength, sayClockTime, withoutLength } from './planner/intent.ts'
import { readMoment, withoutWords } from './spokenTime/moment.ts'

export interface Invitee {
  email: string
  name: string
}

/** "kim.lee@example.org" is probably Kim Lee. */
const nameFromAddress = (address: string): string =>
  (address.split('@')[0] ?? '')
    .split(/[._+-]+/)
    .filter(Boolean)
    .map((part) => part.charAt(0).toUpperCase() + part.slice(1))
    .join(' ')

export function parseInviteeToken(text: string, contacts: readonly Invitee[], defaultDomain?: string): Invitee | null {
  const typed = text.trim().replace(/[,\s]+$/, '')
  if (!typed) return null
  const lower = typed.toLowerCase()
  const [, named, address] = /^"?([^"<>]*?)"?\s*<([^<>]+@[^<>]+)>$/.exec(typed) ?? []
  if (address) return { email: address.trim().toLowerCase(), name: named?.trim() || nameFromAddress(address.trim().toLowerCase()) }
  if (lower.includes('@')) return { email: lower, name: nameFromAddress(lower) }
  const starts = ({ name, email }: Invitee) => name.toLowerCase().startsWith(lower) || email.toLowerCase().startsWith(lower)
  const known = contacts.find(starts) ?? contacts.find(({ name }) => name.toLowerCase().includes(lower))
  if (known) return known
  return { email: defaultDomain ? `${lower.replace(/\s+/g, '.')}@${defaultDomain}` : typed, name: typed }
}

const ROOM = /\b(?:in|at)\s+(?:the\s+)?(?:room\s+)?([\p{L}\p{N}][\p{L}\p{N} '-]*)$/iu
const MEETING = /\b(meeting|meet|call|sync|stand-?up|catch[- ]up|1:1|interview)\b/i
const WITH_SOMEBODY = /\bwith \p{Lu}/u

/** Longer ones are no titles, and to look for a time in them takes long. */
const LONGEST_READ = 500

export interface BookingText<Room> {
  cleaned: string
  durationMin: number | null
  /** `day` is its midnight, or null when only a time is named. */
  start: { day: number | null; minute: number } | null
  isWeekly: boolean
  room: Room | null
  meeting: boolean
  /** What was understood, to be shown beside the field. */
  echo: string | null
}

export const durationLabel = (minutes: number): string => {
  if (minutes && minutes % 1440 === 0) return counted(minutes / 1440, 'day')
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60]
  return [hours && `${hours} h`, (rest || !hours) && `${rest} min`].filter(Boolean).join(' ')
}

export function parseBookingText<Room extends { title: string }>(
  text: string,
  rooms: readonly Room[],
  suppressMeetingEcho = false,
  now = Date.now(),
): BookingText<Room> {
  if (text.length > LONGEST_READ)
    return { cleaned: text, durationMin: null, start: null, isWeekly: false, room: null, meeting: false, echo: null }
  const length = readLength(text)
  const lengthEnd = length ? length.at + length.words.length : 0
  const moment = readMoment(withoutLength(text), now)
  // "By Friday at 5" is no time at which something begins.
  const start = moment?.bound || moment?.isDayUnread ? null : moment
  const read = [...(length ? [[length.at, lengthEnd] as const] : []), ...(start?.words ?? [])]
  let cleaned = read.length ? withoutWords(text, read) : text
  const cut = (piece: string) => {
    cleaned = cleaned.replace(piece, '').replace(/ {2,}/g, ' ').trimStart()
  }
  const echo: string[] = []
  const durationMin = length?.minutes ?? start?.length ?? null
  if (durationMin) echo.push(`Set ${durationLabel(durationMin)}`)
  if (start) echo.push([start.day !== null && formatDayOfWeek(start.day, now), sayClockTime(start.minute)].filter(Boolean).join(' at '))
  const named = ROOM.exec(cleaned.trimEnd())
  const wanted = named?.[1]?.trim().toLowerCase()
  const room = wanted
    ? (rooms.find(({ title }) => title.toLowerCase().startsWith(wanted)) ??
      rooms.find(({ title }) => title.toLowerCase().includes(wanted)) ??
      null)
    : null
  if (room && named) {
    cut(named[0])
    echo.push(`room “${room.title}”`)
  }
  const meeting = MEETING.test(cleaned) || WITH_SOMEBODY.test(cleaned)
  if (meeting && !suppressMeetingEcho) echo.push('meeting')
  return {
    ...{ cleaned, durationMin, room, meeting },
    start: start && { day: start.day, minute: start.minute },
    isWeekly: start?.isWeekly ?? false,
    echo: echo.join(', ') || null,
  }
}
