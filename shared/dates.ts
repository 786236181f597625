// How the whole system writes days and times. The words are English, as all of the interface is; whether the month or the day comes first
// and whether the clock has 12 or 24 hours is the user's region's. Formatters are kept: making one takes longer than writing a hundred dates with it.
import { calendarDaysBetween, parseDueValue } from './workItems/due.ts'

const JANUARY = new Date(2000, 0, 15)
const JULY = new Date(2000, 6, 15)
/**
 * Keeps what was made for as long as the computer is in one time zone. A formatter stays in the zone in which it was made, and whoever
 * travels wakes a computer that is in another one.
 */
export function inThisZone<T>(make: () => T): () => T {
  let zone = Number.NaN
  let made: T
  return () => {
    const now = JANUARY.getTimezoneOffset() * 10_000 + JULY.getTimezoneOffset()
    if (now !== zone) made = make()
    zone = now
    return made
  }
}

/** "Mar 12" or "12 Mar" */
function writesMonthFirst(): boolean {
  const parts = new Intl.DateTimeFormat().formatToParts(0).map(({ type }) => type)
  return parts[0] !== 'year' && parts.indexOf('month') < parts.indexOf('day')
}
let dayLocale: string | undefined

const written = (options: Intl.DateTimeFormatOptions) => {
  const formatter = inThisZone(() => new Intl.DateTimeFormat(dayLocale, options))
  return (time: number): string => {
    if (!Number.isFinite(time)) return ''
    dayLocale ??= writesMonthFirst() ? 'en-US' : 'en-GB'
    const text = formatter().format(time)
    // After the weekday some browsers set a comma where none belongs.
    return dayLocale === 'en-GB' ? text.replace(/^(\p{L}+),/u, '$1') : text
  }
}

// ── the clock ────────────────────────────────────────────────────────────────
const has12Hours = (locale?: string): boolean => new Intl.DateTimeFormat(locale, { hour: 'numeric' }).resolvedOptions().hour12 === true

/** The clock of a region, by default the user's own. */
export function clockOf(locale?: string) {
  const hour12 = has12Hours(locale)
  const { format } = new Intl.DateTimeFormat('en-US', { hour: 'numeric', minute: '2-digit', hourCycle: hour12 ? 'h12' : 'h23' })
  return {
    hour12,
    /** "3:42 PM" or "15:42" */
    time: (time: number): string => (Number.isFinite(time) ? format(time).replace(/\s/g, ' ') : ''),
    /** The hour beside a day's grid: "3 PM", "3p" or "15:00", "15". */
    hour(hour: number, compact = false): string {
      if (!hour12) return compact ? `${hour}` : `${String(hour).padStart(2, '0')}:00`
      const half = hour < 12 ? ['a', ' AM'] : ['p', ' PM']
      return `${hour % 12 || 12}${half[compact ? 0 : 1]}`
    },
  }
}

const clock = inThisZone(() => clockOf())
export const formatTime = (time: number): string => clock().time(time)
export const formatHour = (hour: number, compact?: boolean): string => clock().hour(hour, compact)
/** The hour at which something is due; empty where only its day was named. */
export function formatDueHour(dueAt: string | number | null | undefined): string {
  const due = parseDueValue(dueAt)
  return due && !due.allDay ? formatTime(due.ms) : ''
}
/** "3:00 PM – 3:30 PM" */
export const formatTimeRange = (start: number, end: number): string => `${formatTime(start)} – ${formatTime(end)}`

// ── days ─────────────────────────────────────────────────────────────────────
const dayThisYear = written({ day: 'numeric', month: 'short' })
/** "12 Mar 2027" */
export const formatFullDay = written({ day: 'numeric', month: 'short', year: 'numeric' })
/** "12 March 2027" */
export const formatLongDay = written({ day: 'numeric', month: 'long', year: 'numeric' })
/** "12 March" */
export const formatDayAndMonth = written({ day: 'numeric', month: 'long' })
/** "Thu" */
export const formatShortWeekday = written({ weekday: 'short' })
/** "Thursday" */
export const formatWeekday = written({ weekday: 'long' })
const weekdayThisYear = written({ weekday: 'short', day: 'numeric', month: 'short' })
const weekdayOtherYear = written({ weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' })
/** "Thursday 12 March" */
export const formatLongWeekday = written({ weekday: 'long', day: 'numeric', month: 'long' })
/** "March 2027" */
export const formatMonth = written({ month: 'long', year: 'numeric' })
/** "Mar 2027" */
export const formatShortMonth = written({ month: 'short', year: 'numeric' })
/** "March" */
export const formatMonthName = written({ month: 'long' })

const isSameYear = (a: number, b: number) => new Date(a).getFullYear() === new Date(b).getFullYear()

/** "12 Mar"; with the year where it is another one than that of the other time. */
export const formatDay = (time: number, beside = Date.now()): string => (isSameYear(time, beside) ? dayThisYear : formatFullDay)(time)
/** "Thu 12 Mar" */
export const formatDayOfWeek = (time: number, beside = Date.now()): string =>
  (isSameYear(time, beside) ? weekdayThisYear : weekdayOtherYear)(time)
/** "12 Mar, 3:42 PM" */
export const formatMoment = (time: number, beside = Date.now()): string =>
  Number.isFinite(time) ? `${formatDay(time, beside)}, ${formatTime(time)}` : ''
/** "12 Mar 2027, 3:42 PM", for what is looked at years later. */
export const formatFullMoment = (time: number): string => (Number.isFinite(time) ? `${formatFullDay(time)}, ${formatTime(time)}` : '')

const NEAR: ReadonlyMap<number, string> = new Map([
  [-1, 'Yesterday'],
  [0, 'Today'],
  [1, 'Tomorrow'],
])
/** "Today", "Tomorrow", "Yesterday", a weekday of the next six days, otherwise the day. */
export function formatNearDay(time: number, now = Date.now()): string {
  const days = calendarDaysBetween(now, time)
  return NEAR.get(days) ?? (days > 1 && days < 7 ? formatWeekday(time) : formatDay(time, now))
}
/** The hour of a thing of today, otherwise its day: as short as a list has room for. */
export const formatTimeOrDay = (time: number, now = Date.now()): string =>
  calendarDaysBetween(now, time) === 0 ? formatTime(time) : formatDay(time, now)

// ── weeks ────────────────────────────────────────────────────────────────────
/** Every calendar begins its weeks on this day: Monday. */
const FIRST_WEEKDAY = 1
/** How many days of its week lie before a day. */
export const daysIntoWeek = (time: number): number => (new Date(time).getDay() - FIRST_WEEKDAY + 7) % 7
/** The heads of seven columns: "Mon" … "Sun". */
export const weekdayNames = (): string[] =>
  Array.from({ length: 7 }, (_, at) => formatShortWeekday(new Date(2024, 0, 7 + FIRST_WEEKDAY + at).getTime()))
