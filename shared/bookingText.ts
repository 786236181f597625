// What a typed booking says besides its title, and whom a typed guest means.
import { counted } from './counted.ts'
import { NAMED_DATE, parseClockTime, parseTargetDay, readLength, sayClockTime } from './planner/intent.ts'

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

const WEEKDAY = '(?:mon|tues|wednes|thurs|fri|satur|sun)day'
const DAY = `(?:(?:on|next|this)\\s+)?(?:${WEEKDAY},?\\s+(?=${NAMED_DATE}))?(?<day>today|tonight|tomorrow|${WEEKDAY}|${NAMED_DATE})`
const END =
  '\\s*(?:[-–]|(?:to|until)\\s+(?=\\d{1,2}(?::\\d{2}|\\s*[ap]m)))\\s*(?<endHour>\\d{1,2})(?::(?<endMinutes>\\d{2}))?\\s*(?<endHalf>am|pm)?\\b'
const HOUR = `(?<hour>\\d{1,2})(?::(?<minutes>\\d{2}))?\\s*(?<half>am|pm)?\\b(?:${END})?`
/** A number alone is no time: it needs "at", minutes, or a half of the day. */
const CLEAR_HOUR = `(?=at\\s|(?:from\\s+)?(?:\\d{1,2}\\s*[-–]\\s*)?\\d{1,2}(?::\\d{2}|\\s*[ap]m))(?:(?:at|from)\\s+)?${HOUR}`
/** A day counts only beside a time. "Prepare the Monday meeting" is a title. */
const STARTS = [`${DAY},?\\s+${CLEAR_HOUR}`, `${DAY}\\s+${HOUR}\\s*$`, `${CLEAR_HOUR},?\\s+${DAY}\\b`, `${CLEAR_HOUR}\\s*$`].map(
  (pattern) => new RegExp(`\\b${pattern}`, 'i'),
)
const ROOM = /\b(?:in|at)\s+(?:the\s+)?(?:room\s+)?([\p{L}\p{N}][\p{L}\p{N} '-]*)$/iu
const MEETING = /\b(meeting|meet|call|sync|stand-?up|catch[- ]up|1:1|interview)\b/i
const WITH_SOMEBODY = /\bwith \p{Lu}/u

export interface BookingText<Room> {
  cleaned: string
  durationMin: number | null
  /** `day` is its midnight, or null when only a time is named. */
  start: { day: number | null; minute: number } | null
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

interface Start {
  words: string
  day: number | null
  minute: number
  /** Minutes, where an end is named too. */
  length: number | null
  echo: string
}
type Half = 'am' | 'pm' | undefined

function readStart(text: string, now: number): Start | null {
  for (const pattern of STARTS) {
    const found = pattern.exec(text)
    if (!found) continue
    const { day, hour, minutes = 0, half, endHour, endMinutes = 0, endHalf } = found.groups ?? {}
    const at = (name: string | undefined) => parseClockTime(Number(hour), Number(minutes), name?.toLowerCase() as Half)
    const end = endHour ? parseClockTime(Number(endHour), Number(endMinutes), endHalf?.toLowerCase() as Half) : null
    // "7-8pm" begins in the evening, "11-2pm" before noon.
    const minute = [at(half ?? endHalf), at(half)].find((one) => one !== null && (end === null || one < end)) ?? at(half)
    if (minute === null) continue
    const echo = [day, sayClockTime(minute)].filter(Boolean).join(' ')
    const length = end !== null && end > minute ? end - minute : null
    return { words: found[0], day: day ? parseTargetDay(day, now) : null, minute, length, echo }
  }
  return null
}

export function parseBookingText<Room extends { title: string }>(
  text: string,
  rooms: readonly Room[],
  suppressMeetingEcho = false,
  now = Date.now(),
): BookingText<Room> {
  let cleaned = text
  const cut = (piece: string) => {
    cleaned = cleaned.replace(piece, '').replace(/ {2,}/g, ' ').trimStart()
  }
  const echo: string[] = []
  const length = readLength(cleaned)
  if (length) cut(length.words)
  const start = readStart(cleaned, now)
  const durationMin = length?.minutes ?? start?.length ?? null
  if (durationMin) echo.push(`Set ${durationLabel(durationMin)}`)
  if (start) {
    cut(start.words)
    echo.push(start.echo)
  }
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
  return { cleaned, durationMin, start: start && { day: start.day, minute: start.minute }, room, meeting, echo: echo.join(', ') || null }
}
