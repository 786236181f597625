// When a repeated event takes place. Days are counted on the clock of its zone, so that a change of clocks loses and doubles nothing.
import { type Freq, RRuleTemporal, type TemporalZonedDateTimeInput } from 'rrule-temporal'
import type { RecurrenceRule } from './times.ts'
import { tzOffsetMs, wallToUtc, type Zone } from './zones.ts'

/** Of one series within one window. */
export const MAX_OCCURRENCES = 2000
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
}

/** The starts within the window, both ends included. Throws for a rule that finds nothing in a million steps. */
export function expandRecurrence(
  startMs: number,
  rule: RecurrenceRule,
  windowStart: number,
  windowEnd: number,
  { exdates = [], tz, date = false }: ExpandOptions = {},
): number[] {
  const freq = FREQUENCIES.find((known) => known === rule.freq)
  if (!freq || rule.count === 0) return []
  // Hours and less are steps of real time; all else stands on the clock.
  const exact = FREQUENCIES.indexOf(freq) < FREQUENCIES.indexOf('DAILY')
  const toWall = (ms: number) => (tz && !exact ? ms + tzOffsetMs(ms, tz) : ms)
  const toUtc = (wall: number) => (tz && !exact ? wallToUtc(wall, tz) : wall)
  const first = toWall(startMs)
  const last = rule.until === undefined ? null : rule.untilDate ? rule.until + DAY - 1 : toWall(rule.until)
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
  const excluded = new Set(exdates)
  const starts = new Set<number>()
  // A day more at each side, since the clock may be that far from UTC.
  const until = Math.min(toWall(windowEnd) + DAY, last ?? Number.POSITIVE_INFINITY)
  let from = Math.max(first, toWall(windowStart) - DAY)
  const piece = pieceOf(rule)
  while (from <= until && starts.size < MAX_OCCURRENCES) {
    const to = Math.min(until, from + piece)
    for (const found of series.between(new Date(from), new Date(to), true)) {
      const at = toUtc(found.epochMilliseconds)
      if (at >= windowStart && at <= windowEnd && !excluded.has(at)) starts.add(at)
    }
    from = to + 1
  }
  return [...starts].sort((a, b) => a - b).slice(0, MAX_OCCURRENCES)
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
