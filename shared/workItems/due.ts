// When something is due. Stored values are texts or numbers; days are calendar days where the user is.

export const DAY_MS = 86_400_000
/** At this hour something is due that names only a day. */
export const DUE_HOUR = 17

export interface DueInfo {
  /** Calendar days from today, negative in the past. */
  days: number
  overdue: boolean
  ms: number
  /** Only the day counts. */
  allDay: boolean
}

/** "Sometime that day" is never kept with it. */
const NAMED_SECOND = 1

/** The times of day that stand for "sometime that day". */
export function looksAllDay(time: number): boolean {
  const at = new Date(time)
  const hour = at.getHours()
  const minute = at.getMinutes()
  if (hour === 23 && minute === 59) return at.getSeconds() !== NAMED_SECOND
  // Where clocks go forward at midnight, that day begins at one.
  return time === startOfDay(time) || (hour === DUE_HOUR && minute === 0 && at.getSeconds() === 0 && at.getMilliseconds() === 0)
}

/** A date, midnight in UTC, or what `dueOnDay` writes. */
const CALENDAR_DATE = /^(\d{4})-(\d{2})-(\d{2})(?:T00:00(?::00(?:\.0+)?)?Z|(T17:00:00\.000)[+-]\d{2}:\d{2})?$/

export function parseDueValue(value: string | number | null | undefined): { ms: number; allDay: boolean } | null {
  if (value === null || value === undefined || value === '') return null
  // A date written without a time, or at midnight in UTC, means that day here, not the evening before.
  const date = typeof value === 'string' ? CALENDAR_DATE.exec(value) : null
  if (date) {
    const [year, month, day] = [Number(date[1]), Number(date[2]) - 1, Number(date[3])]
    const at = new Date(2000, 0, 1, date[4] ? DUE_HOUR : 0)
    at.setFullYear(year, month, day)
    return at.getMonth() === month && at.getDate() === day ? { ms: at.getTime(), allDay: true } : null
  }
  const ms = typeof value === 'number' ? value : Date.parse(value)
  return Number.isFinite(ms) && Math.abs(ms) <= 8.64e15 ? { ms, allDay: looksAllDay(ms) } : null
}

/**
 * A due moment as it is kept. Midnight in UTC, written the usual way, reads as that whole day; but in Los Angeles it is five in the
 * afternoon of the day before.
 */
export function momentText(time: number): string {
  const text = new Date(time).toISOString()
  return parseDueValue(text)?.ms === time ? text : text.replace('Z', '+00:00')
}

/**
 * What is due at that very time. Five o'clock sharp, midnight and the minute before it stand for "sometime that day", of which nobody is told
 * at that hour: a second more says that it was named.
 */
export function dueAtMoment(time: number): string {
  return momentText(looksAllDay(time) ? new Date(time).setSeconds(NAMED_SECOND) : time)
}

/** Times go to UTC, so that they compare as texts. Whole days and what cannot be read stay as they are. */
export function storedDue<T extends string | null | undefined>(value: T): T | string {
  const due = typeof value === 'string' && !CALENDAR_DATE.test(value) ? parseDueValue(value) : null
  return due ? momentText(due.ms) : value
}

export function startOfDay(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0)
}

/** The same time of day so many calendar days later; a day on which clocks change is one day. */
export function addDays(time: number, days: number): number {
  const date = new Date(time)
  return date.setDate(date.getDate() + days)
}

const QUARTER_MS = 900_000
/**
 * A whole day is kept by its first moment, or by its last second, where it was chosen. One zone further that lies on the day beside it. This
 * gives the same day as it begins or ends here; what is no such moment stays as it is.
 */
export function sameDayHere(time: number, kept: 'start' | 'end'): number {
  const midnight = kept === 'start' ? time : time + 1000
  return midnight % QUARTER_MS ? time : startOfDay(midnight + DAY_MS / 2) - (midnight - time)
}

/** The last second of that day, by which desks and their tasks keep it. */
export const endOfDueDay = (time: number): number => new Date(time).setHours(23, 59, 59, 0)

// Rounded: a day on which clocks change has 23 or 25 hours.
export const calendarDaysBetween = (from: number, to: number): number => Math.round((startOfDay(to) - startOfDay(from)) / DAY_MS) || 0

export function resolveDueInfo(dueAt: string | number | null | undefined, now: number): DueInfo | null {
  const due = parseDueValue(dueAt)
  if (!due) return null
  const days = calendarDaysBetween(now, due.ms)
  return { days, overdue: due.allDay ? days < 0 : due.ms < now, ...due }
}

export function formatDueLabel({ days, overdue }: Pick<DueInfo, 'days' | 'overdue'>): string {
  if (overdue) return 'Past due'
  if (days <= 0) return 'Due today'
  return days === 1 ? 'Due tomorrow' : `Due in ${days} days`
}

const two = (value: number) => String(value).padStart(2, '0')
/**
 * The chosen calendar day at the hour at which things are due, as it is stored: by the clock of this place, with how far that is from UTC.
 * So it is the same day on a computer far away, where the moment alone may lie on the next one.
 */
export function dueOnDay(time: number): string {
  const at = new Date(time).setHours(DUE_HOUR, 0, 0, 0)
  const ahead = -new Date(at).getTimezoneOffset()
  const distance = `${ahead < 0 ? '-' : '+'}${two(Math.floor(Math.abs(ahead) / 60))}:${two(Math.abs(ahead) % 60)}`
  return new Date(at + ahead * 60_000).toISOString().replace('Z', distance)
}
