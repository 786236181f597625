import { expect, test } from 'vitest'
import { boxOf, dayIndex, laneOut, minuteOfDay, snapTime, timeAt } from './geometry.ts'

test('what overlaps stands side by side, and only that', () => {
  const entries = [
    { id: 'a', top: 0, height: 60 },
    { id: 'b', top: 30, height: 60 },
    { id: 'c', top: 60, height: 20 },
    { id: 'd', top: 90, height: 10 },
  ]
  expect(Object.fromEntries(laneOut(entries))).toEqual({
    a: { index: 0, of: 2 },
    b: { index: 1, of: 2 },
    c: { index: 0, of: 2 },
    d: { index: 0, of: 1 },
  })
})

test('a day on which clocks change looks like any other', () => {
  process.env.TZ = 'Europe/Berlin'
  const sunday = new Date(2024, 2, 31).getTime()
  const nine = timeAt(sunday, 9 * 60)
  expect([minuteOfDay(nine), new Date(nine).getHours(), dayIndex(new Date(2024, 2, 25).getTime(), nine)]).toEqual([540, 9, 6])
  expect(boxOf(nine, 60, 48)).toEqual({ top: 432, height: 47, tight: false })
  expect(boxOf(timeAt(sunday, 23 * 60), 180, 48).height).toBe(48)
  expect(snapTime(timeAt(sunday, 9 * 60 + 8))).toBe(timeAt(sunday, 9 * 60 + 15))
})
