import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTimeBlock } from '../calendar/blocks.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { takeMissedBlocks } from './missed.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

test('what began yesterday has slipped past only once it is over', () => {
  const at = (day: number, hour: number) => new Date(2026, 11, day, hour).getTime()
  createTimeBlock({ title: 'Report', startMs: at(6, 14), durationMin: 60 })
  createTimeBlock({ title: 'Late shift', startMs: at(6, 17), durationMin: 8 * 60 })
  createTimeBlock({ title: 'Night shift', startMs: at(6, 21), durationMin: 10 * 60 })
  createTimeBlock({ title: 'Today', startMs: at(7, 1), durationMin: 30 })
  expect(takeMissedBlocks(at(7, 2)).map(({ title }) => title)).toEqual(['Report', 'Late shift'])
})
