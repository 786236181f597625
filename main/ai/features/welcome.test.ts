import { expect, test } from 'vitest'
import { buildBriefActions } from './welcome.ts'

test('time is offered tomorrow, for the most important desks that have none', () => {
  const desk = (id: string, importance: number) => ({ id, title: id, status: 'open', priority: 3, importance, dueDate: null })
  // The clocks change in the night between in many places.
  const now = new Date(2026, 9, 24, 22).getTime()
  const offers = buildBriefActions([desk('a', 1), desk('b', 5), desk('c', 4), desk('d', 3), desk('e', 2)], new Set(['b']), now)
  expect(offers.map(({ taskId, startMs, durationMin }) => [taskId, new Date(startMs).getHours(), durationMin])).toEqual([
    ['c', 9, 90],
    ['d', 11, 60],
    ['e', 13, 60],
  ])
  expect(new Date(offers[0]?.startMs ?? 0).getDate()).toBe(25)
})
