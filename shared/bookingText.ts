// What a typed booking says besides its title, and whom a typed guest means.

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
  if (lower.includes('@')) return { email: lower, name: nameFromAddress(lower) }
  const starts = ({ name, email }: Invitee) => name.toLowerCase().startsWith(lower) || email.toLowerCase().startsWith(lower)
  const known = contacts.find(starts) ?? contacts.find(({ name }) => name.toLowerCase().includes(lower))
  if (known) return known
  return { email: defaultDomain ? `${lower.replace(/\s+/g, '.')}@${defaultDomain}` : typed, name: typed }
}

const DURATION = /(?:\bfor\s+)?\b(\d+(?:[.,]\d+)?)\s*(hours?|hrs?|h|minutes?|mins?|min|m)\b/i
const ROOM = /\b(?:in|at)\s+(?:the\s+)?(?:room\s+)?([\p{L}\p{N}][\p{L}\p{N} '-]*)$/iu
const MEETING = /\b(meeting|meet|call|sync|stand-?up|catch[- ]up|1:1|interview)\b/i
const WITH_SOMEBODY = /\bwith \p{Lu}/u

export interface BookingText<Room> {
  cleaned: string
  durationMin: number | null
  room: Room | null
  meeting: boolean
  /** What was understood, to be shown beside the field. */
  echo: string | null
}

export const durationLabel = (minutes: number): string => {
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60]
  return [hours && `${hours} h`, (rest || !hours) && `${rest} min`].filter(Boolean).join(' ')
}

export function parseBookingText<Room extends { title: string }>(
  text: string,
  rooms: readonly Room[],
  suppressMeetingEcho = false,
): BookingText<Room> {
  let cleaned = text
  const cut = (piece: string) => {
    cleaned = cleaned.replace(piece, '').replace(/ {2,}/g, ' ').trimStart()
  }
  const echo: string[] = []
  const length = DURATION.exec(cleaned)
  let durationMin: number | null = null
  if (length) {
    const amount = Number(length[1]?.replace(',', '.'))
    durationMin = Math.max(5, Math.round(amount * (/^h/i.test(length[2] ?? '') ? 60 : 1)))
    cut(length[0])
    echo.push(`Set ${durationLabel(durationMin)}`)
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
  return { cleaned, durationMin, room, meeting, echo: echo.join(', ') || null }
}
