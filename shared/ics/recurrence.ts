// When a repeated event takes place. Days are counted on the clock of its zone, so that a change of clocks loses and doubles nothing.
import { type Freq, RRuleTemporal, type TemporalZonedDateTimeInput } from 'rrule-temporal'
import type { RecurrenceRule } from './times.ts'
import { tzOffsetMs, wallToUtc, type Zone } from './zones.ts'

/** Of one series within one window. What lies around now stays; what falls away is far off. */
export const MAX_OCCURRENCES = 2000
/** Of those, so many may lie before now. */
const MOST_PAST = 400
const DAY = 86_400_000
const HOUR = 3_600_000
const MOST_STEPS = 1_000_000
/** The quickest first. */
const FREQUENCIES: readonly Freq[] = ['SECONDLY', 'MINUTELY', 'HOURLY', 'DAILY', 'WEEKLY', 'MONTHLY', 'YEARLY']

const inUtc = (ms: number): TemporalZonedDateTimeInput => ({
  timeZoneId: 'UTC',
  toString: () => `${new Date(ms).toISOString().replace('Z', '+00:00')}[UTC]`,
})

export interface ExpandOptions {
  /** Starts that are left out, in milliseconds. */
  exdates?: readonly number[]
  tz?: Zone | null
  /** The series has dates without times, which hours and minutes in a rule don't concern. */
  date?: boolean
  now?: number
}

/** The starts within the window, both ends included. Throws for a rule that finds nothing in a million steps. */
export function expandRecurrence(
  startMs: number,
  rule: RecurrenceRule,
  windowStart: number,
  windowEnd: number,
  { exdates = [], tz, date = false, now = Date.now() }: ExpandOptions = {},
): number[] {
  const freq = FREQUENCIES.find((known) => known === rule.freq)
  if (!freq || rule.count === 0) return []
  // Hours and less are steps of real time; all else stands on the clock.
  const exact = FREQUENCIES.indexOf(freq) < FREQUENCIES.indexOf('DAILY')
  const toWall = (ms: number) => (tz && !exact ? ms + tzOffsetMs(ms, tz) : ms)
  const toUtc = (wall: number) => (tz && !exact ? wallToUtc(wall, tz) : wall)
  const first = toWall(startMs)
  const last = rule.until === undefined ? null : rule.untilDate ? rule.until + DAY - 1 : toWall(rule.until)
  const excluded = new Set(exdates)
  const starts = new Set<number>()
  const add = (wall: number) => {
    const at = toUtc(wall)
    if (at >= windowStart && at <= windowEnd && !excluded.has(at)) starts.add(at)
  }
  // A day more at each side, since the clock may be that far from UTC.
  const until = Math.min(toWall(windowEnd) + DAY, last ?? Number.POSITIVE_INFINITY)
  const from = Math.max(first, toWall(windowStart) - DAY)
  const counted = countPlainSeries(rule, first, from, until)
  if (counted) for (const wall of counted) add(wall)
  else {
    const series = new RRuleTemporal({
      freq,
      interval: rule.interval,
      dtstart: inUtc(first),
      tzid: 'UTC',
      ...(rule.count !== undefined && { count: rule.count }),
      ...(last !== null && { until: inUtc(last) }),
      ...(rule.wkst && { wkst: rule.wkst }),
      ...partsOf(rule, first, date),
      maxIterations: MOST_STEPS,
      maxCandidateEvaluations: MOST_STEPS,
      cache: false,
    })
    const piece = pieceOf(rule)
    const collect = (start: number, end: number) => {
      for (const found of series.between(new Date(start), new Date(end), true)) add(found.epochMilliseconds)
    }
    // From now on, then back from now: "every hour" would use up its number long before today.
    const middle = Math.min(Math.max(from, toWall(now)), until + 1)
    for (let at = middle; at <= until && starts.size < MAX_OCCURRENCES; at += piece) collect(at, Math.min(until, at + piece - 1))
    const ahead = starts.size
    for (let at = middle - 1; at >= from && starts.size < ahead + MAX_OCCURRENCES; at -= piece) collect(Math.max(from, at - piece + 1), at)
  }
  const sorted = [...starts].sort((a, b) => a - b)
  if (sorted.length <= MAX_OCCURRENCES) return sorted
  const past = sorted.filter((at) => at < now).length
  const skipped = Math.max(0, Math.min(past - MOST_PAST, sorted.length - MAX_OCCURRENCES))
  return sorted.slice(skipped, skipped + MAX_OCCURRENCES)
}

const WEEKDAYS = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA']
const weekdayOf = (wall: number): number => (((Math.floor(wall / DAY) + 4) % 7) + 7) % 7

/**
 * Most series repeat every so many days or on some days of a week. Counting these here takes a hundredth of the library's time.
 * null for any other rule.
 */
function countPlainSeries(rule: RecurrenceRule, first: number, from: number, until: number): number[] | null {
  const { freq, interval, count, byDay, byMonth, byMonthDay, bySetPos, byYearDay, byWeekNo, byHour, byMinute, bySecond } = rule
  const isWeekly = freq === 'WEEKLY'
  const days = byDay.map((day) => WEEKDAYS.indexOf(day))
  const others = [byMonth, byMonthDay, bySetPos, byYearDay, byWeekNo, byHour, byMinute, bySecond]
  if ((!isWeekly && freq !== 'DAILY') || others.some((list) => list.length) || days.includes(-1) || !Number.isFinite(first + until))
    return null
  const wanted = new Set(days.length ? days : isWeekly ? [weekdayOf(first)] : WEEKDAYS.keys())
  const weekBegins = Math.max(WEEKDAYS.indexOf(rule.wkst ?? 'MO'), 0)
  const begin = isWeekly ? first - ((weekdayOf(first) - weekBegins + 7) % 7) * DAY : first
  const round = interval * (isWeekly ? 7 : 1) * DAY
  const starts: number[] = []
  let left = count ?? Number.POSITIVE_INFINITY
  // Only a limited number of times has to be counted from the first one.
  let at = begin + (count === undefined ? Math.max(0, Math.floor((from - begin) / round)) * round : 0)
  for (; at <= until && left > 0; at += round) {
    for (let start = at; start < at + (isWeekly ? 7 : 1) * DAY && left > 0; start += DAY) {
      if (start < first || start > until || !wanted.has(weekdayOf(start))) continue
      left--
      if (start >= from) starts.push(start)
    }
  }
  return starts
}

/** What the rule says beyond its frequency. */
function partsOf(rule: RecurrenceRule, first: number, date: boolean): Record<string, readonly (string | number)[]> {
  const { byDay, byMonthDay, bySetPos, byYearDay, byWeekNo, byHour, byMinute, bySecond } = rule
  // "Every year on the 29th" means the month in which it began.
  const birthday = rule.freq === 'YEARLY' && byMonthDay.length && ![byDay, byYearDay, byWeekNo].some((list) => list.length)
  const byMonth = rule.byMonth.length || !birthday ? rule.byMonth : [new Date(first).getUTCMonth() + 1]
  const times = date ? {} : { byHour, byMinute, bySecond }
  const lists = { byDay, byMonth, byMonthDay, bySetPos, byYearDay, byWeekNo, ...times }
  return Object.fromEntries(Object.entries(lists).filter(([, list]) => list.length))
}

/** How much of the window is asked for at once: a rule for every second would fill the memory. */
function pieceOf({ freq, byHour, byMinute, bySecond }: RecurrenceRule): number {
  const aDay = [
    byHour.length || (/^(SECOND|MINUTE|HOUR)/.test(freq) ? 24 : 1),
    byMinute.length || (/^(SECOND|MINUTE)/.test(freq) ? 60 : 1),
    bySecond.length || (freq === 'SECONDLY' ? 60 : 1),
  ].reduce((all, each) => all * each)
  return aDay <= 24 ? Number.POSITIVE_INFINITY : Math.max(HOUR, (MAX_OCCURRENCES / aDay) * DAY)
}
