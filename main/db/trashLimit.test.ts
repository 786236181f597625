import { expect, test } from 'vitest'
import { openTestDatabase } from './testing.ts'
import { trashLimit } from './trashLimit.ts'

const DAY = 86_400_000
const DELETED = 1000 * DAY
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at)

// By the day of each start, whether what was deleted on day 0 goes for good.
test.each([
  { clock: 'right', days: range(-3, 12), gone: [9, 10, 11, 12] },
  { clock: 'a month ahead for five days, then right again', days: [0, 1, ...range(32, 36), ...range(7, 16)], gone: [14, 15, 16] },
  { clock: 'years behind for a day', days: [0, -900, ...range(2, 11)], gone: [10, 11] },
])('the trash is emptied a week later with a clock that is $clock', ({ days, gone }) => {
  const { end } = openTestDatabase()
  expect(days.filter((day) => DELETED < trashLimit(DELETED + day * DAY))).toEqual(gone)
  end()
})
