import { afterEach, expect, test, vi } from 'vitest'
import { clockOf, daysIntoWeek, formatDay, formatDayOfWeek, formatLongDay, formatNearDay, formatTime, weekdayNames } from './dates.ts'

const at = (year: number, month: number, day: number, hour = 9) => new Date(year, month - 1, day, hour, 5).getTime()
const now = at(2026, 12, 31, 23)

afterEach(() => {
  vi.unstubAllEnvs()
})

test.each([
  ['en-US', '3:05 PM', '12 AM', '12p'],
  ['en-GB', '15:05', '00:00', '12'],
  ['de-DE', '15:05', '00:00', '12'],
])('the clock of %s', (locale, time, midnight, noon) => {
  const clock = clockOf(locale)
  expect([clock.time(at(2027, 1, 5, 15)), clock.hour(0), clock.hour(12, true)]).toEqual([time, midnight, noon])
})

test('a day says its year only when it is another one, and has its name when it is near', () => {
  expect(formatDay(at(2026, 3, 2), now)).toMatch(/^(?:2 Mar|Mar 2)$/)
  expect(formatDay(at(2027, 3, 2), now)).toMatch(/^(?:2 Mar 2027|Mar 2, 2027)$/)
  expect(formatDayOfWeek(at(2026, 12, 24), now)).toMatch(/^(?:Thu 24 Dec|Thu, Dec 24)$/)
  expect(formatNearDay(at(2027, 1, 1, 0), now)).toBe('Tomorrow')
  expect(formatNearDay(at(2027, 1, 6), now)).toBe('Wednesday')
  expect(formatNearDay(at(2027, 1, 7), now)).toMatch(/^(?:7 Jan 2027|Jan 7, 2027)$/)
  expect(formatDay(Number.NaN, now)).toBe('')
})

test('weeks begin on the day whose name heads the first column', () => {
  expect(weekdayNames()[daysIntoWeek(at(2027, 1, 3))]).toBe('Sun')
  expect(weekdayNames()[0]).toBe('Mon')
})

test('after a journey days and times are those of the new zone, as the days of the calendar are', () => {
  const time = Date.UTC(2027, 2, 27, 23, 30)
  const shown = ['Europe/Berlin', 'America/New_York', 'Asia/Tokyo'].map((zone) => {
    vi.stubEnv('TZ', zone)
    return [formatLongDay(time).match(/\b\d\d\b/)?.[0], Number.parseInt(formatTime(time), 10) % 12]
  })
  expect(shown).toEqual([
    ['28', 0],
    ['27', 7],
    ['28', 8],
  ])
})
