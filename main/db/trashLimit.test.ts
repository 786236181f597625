import { expect, test } from 'vitest'
import { openTestDatabase } from './testing.ts'
import { PURGE_WINDOW_MS, trashLimit } from './trashLimit.ts'

const DAY = 86_400_000
test('one day with a wrong clock empties no trash, and a week later all the same it is emptied', () => {
  const { end } = openTestDatabase()
  const deleted = 1000 * DAY
  // By the day of each start, whether what was deleted on the first one goes for good.
  const starts = [0, 1, 30, 30.1, 2, 3, 7.5, 9, 10].map((day) => [day, deleted < trashLimit(deleted + day * DAY)])
  expect(starts.filter(([, isGone]) => isGone)).toEqual([
    [9, true],
    [10, true],
  ])
  expect(trashLimit(deleted + 40 * DAY)).toBe(deleted + 10 * DAY - PURGE_WINDOW_MS)
  end()
})
