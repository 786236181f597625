// Local calendar days as whole numbers. Counting with them instead of with milliseconds keeps plans right over changes of the clock.

export const DAY_MS = 86_400_000
/** No duration, delay or plan is longer: a slip of the keyboard must not make the application count for minutes. */
export const MOST_DAYS = 36_500

const furthest = 8_000_000_000_000_000
export const isTime = (value: unknown): value is number => typeof value === 'number' && Math.abs(value) <= furthest

/** The local day of an instant, counted from 1 January 1970. */
export function dayOf(time: number): number {
  const date = new Date(time)
  const year = date.getFullYear()
  // Date.UTC takes the years 0 to 99 for the twentieth century.
  if (year >= 0 && year < 100) return Math.round(new Date(0).setUTCFullYear(year, date.getMonth(), date.getDate()) / DAY_MS)
  return Date.UTC(year, date.getMonth(), date.getDate()) / DAY_MS
}

/** Local midnight, or the first moment of a day that has none. */
export function startOfDay(day: number): number {
  const date = new Date(day * DAY_MS)
  const year = date.getUTCFullYear()
  if (year >= 0 && year < 100) return new Date(2000, 0, 1).setFullYear(year, date.getUTCMonth(), date.getUTCDate())
  return new Date(year, date.getUTCMonth(), date.getUTCDate()).getTime()
}

/** What is due on a day is due with its last second. */
export const endOfDay = (day: number): number => startOfDay(day + 1) - 1000

/** 0 is Sunday. */
export const weekdayOf = (day: number): number => (((day + 4) % 7) + 7) % 7
