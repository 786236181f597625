import { expect, test } from 'vitest'
import { countsPerGroup, sevenDayDelta, weeklyBuckets } from './dashboard.ts'

const day = 86_400_000
const now = 100 * day
const ago = (...days: number[]) => days.map((count) => now - count * day)

test('a time exactly seven days ago counts once', () => {
  expect(sevenDayDelta(ago(7), now)).toEqual({ dir: 'down', text: '−1' })
  expect(sevenDayDelta(ago(1, 2, 8), now)).toEqual({ dir: 'up', text: '+1' })
  expect(sevenDayDelta(ago(1, 9, 40), now)).toEqual({ dir: 'flat', text: '0' })
  expect(weeklyBuckets(ago(0, 6, 7, 55, 56, -1), 8, now)).toEqual([1, 0, 0, 0, 0, 0, 1, 2])
})

test('groups come largest first', () => {
  expect(countsPerGroup(['a', 'b', 'b'], (letter) => letter)).toEqual([
    { label: 'b', value: 2 },
    { label: 'a', value: 1 },
  ])
})
