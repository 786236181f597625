import { expect, test } from 'vitest'
import { daysOfEvent } from '../../lib/daysOfEvent.ts'
import { boxOf, dayIndex, laneOut, minuteOfDay, partOn, snapTime, timeAt } from './geometry.ts'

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

test('what goes on over midnight stands on each of its days', () => {
  process.env.TZ = 'Europe/Berlin'
  const at = (day: number, hour: number) => new Date(2027, 0, day, hour).getTime()
  const journey = { startMs: at(1, 18), endMs: at(3, 12), allDay: false }
  expect(daysOfEvent(journey)).toEqual([at(1, 0), at(2, 0), at(3, 0)])
  expect(daysOfEvent({ ...journey, endMs: at(2, 0) })).toEqual([at(1, 0)])
  expect(daysOfEvent({ startMs: Date.UTC(2027, 0, 1), endMs: Date.UTC(2027, 0, 3), allDay: true })).toEqual([at(1, 0), at(2, 0)])
  expect(daysOfEvent({ startMs: Date.UTC(2027, 0, 1), endMs: Date.UTC(2027, 6, 1), allDay: true }).at(-1)).toBe(
    new Date(2027, 5, 30).getTime(),
  )
  expect([1, 2, 3].map((day) => partOn(at(day, 0), journey.startMs, journey.endMs).durationMin / 60)).toEqual([6, 24, 12])
})
