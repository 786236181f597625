// Which days a plan works on, and counting them. Whole weeks are counted at once, so that a far date costs no more than a near one.
import { dayOf, startOfDay, weekdayOf } from './days.ts'

export interface ProjectCalendar {
  /** Seven, from Sunday to Saturday. */
  workingDays: boolean[]
  /** Instants, each standing for its local date. */
  holidays?: number[]
}
export const DEFAULT_CALENDAR: ProjectCalendar = { workingDays: [false, true, true, true, true, true, false] }

/** The days, as numbers, on which nobody works although the week says so. */
export const holidaySet = (calendar: ProjectCalendar): Set<number> => new Set((calendar.holidays ?? []).map(dayOf))

export const isWorking = (time: number, calendar: ProjectCalendar, holidays = holidaySet(calendar)): boolean => {
  const day = dayOf(time)
  return calendar.workingDays[weekdayOf(day)] === true && !holidays.has(day)
}

interface Counter {
  /** How many working days lie before this day, from a fixed day on. */
  before(day: number): number
  /** The working day with so many before it. */
  at(count: number): number
}

/** The first position whose value is not below `wanted`. */
function lowerBound(sorted: readonly number[], wanted: number): number {
  let [low, high] = [0, sorted.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if ((sorted[middle] as number) < wanted) low = middle + 1
    else high = middle
  }
  return low
}

function makeCounter(calendar: ProjectCalendar): Counter {
  const open = [0, 1, 2, 3, 4, 5, 6].filter((weekday) => calendar.workingDays[weekday])
  if (!open.length) return { before: (day) => day, at: (count) => count }
  const earlier = [0, 1, 2, 3, 4, 5, 6].map((weekday) => open.filter((one) => one < weekday).length)
  const weekly = (day: number) => {
    const weekday = weekdayOf(day)
    return ((day + 4 - weekday) / 7) * open.length + (earlier[weekday] as number)
  }
  const free = [...holidaySet(calendar)].filter((day) => open.includes(weekdayOf(day))).sort((a, b) => a - b)
  const skipped = free.map((day, index) => weekly(day) - index)
  return {
    before: (day) => weekly(day) - lowerBound(free, day),
    at(count) {
      const place = count + lowerBound(skipped, count + 1)
      const week = Math.floor(place / open.length)
      return week * 7 - 4 + (open[place - week * open.length] as number)
    },
  }
}

const counters = new WeakMap<ProjectCalendar, Counter>()
function counterOf(calendar: ProjectCalendar): Counter {
  const counter = counters.get(calendar) ?? makeCounter(calendar)
  counters.set(calendar, counter)
  return counter
}

/** From an offset in working days to the start of that day. Offset 0 is the first working day on or after the anchor. */
export function makeDayToMs(anchorMs: number, calendar = DEFAULT_CALENDAR): (offset: number) => number {
  const { before, at } = counterOf(calendar)
  const first = before(dayOf(anchorMs))
  const least = calendar.workingDays.includes(true) ? 0 : Number.NEGATIVE_INFINITY
  return (offset) => startOfDay(at(first + Math.max(least, offset)))
}

/** An end at midnight leaves its day out, a later one counts it. */
const dayAfter = (endMs: number): number => {
  const day = dayOf(endMs)
  return endMs > startOfDay(day) ? day + 1 : day
}

export function workingDaysBetween(startMs: number, endMs: number, calendar = DEFAULT_CALENDAR): number {
  if (endMs <= startMs) return 0
  const { before } = counterOf(calendar)
  return before(dayAfter(endMs)) - before(dayOf(startMs))
}

/** Working days from the anchor to the start of that instant's day. */
export function workingOffset(anchorMs: number, time: number, calendar = DEFAULT_CALENDAR): number {
  const { before } = counterOf(calendar)
  return Math.max(0, before(dayOf(time)) - before(dayOf(anchorMs)))
}

/** The offset by which something has to be finished that may last until then. */
export function finishOffset(anchorMs: number, time: number, calendar = DEFAULT_CALENDAR): number {
  const { before } = counterOf(calendar)
  return Math.max(0, before(dayAfter(time)) - before(dayOf(anchorMs)))
}
