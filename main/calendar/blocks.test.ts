import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNode } from '../db/nodes.ts'
import { setActiveOrgId } from '../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import {
  advanceSchedule,
  createTimeBlock,
  deleteTimeBlock,
  listBlocksInRange,
  listPlannedTasks,
  materializeRecurringBlocks,
  RECUR_HORIZON_MS,
  restoreTimeBlock,
  updateTimeBlock,
} from './blocks.ts'

const DAY = 86_400_000
const MONDAY = new Date(2024, 0, 8, 9).getTime()
let workspace: TestDatabase
beforeEach(() => {
  process.env.TZ = 'Europe/Berlin'
  vi.useFakeTimers({ toFake: ['Date'], now: MONDAY })
  workspace = openTestDatabase()
})
afterEach(() => {
  workspace.end()
  vi.useRealTimers()
})
const all = (to = MONDAY + 400 * DAY) => listBlocksInRange(0, to)
const shown = (ms: number) => new Date(ms).toLocaleString('sv').slice(5, 16)
const later = (days: number) => {
  vi.setSystemTime(MONDAY + days * DAY)
  materializeRecurringBlocks()
}

test('a block is kept as it should be, and a known id makes no second one', () => {
  const block = createTimeBlock({ id: 'a', startMs: MONDAY + 0.6, durationMin: 3.4, title: 'Write', origin: 'auto' })
  expect(block).toMatchObject({ startMs: MONDAY + 1, durationMin: 5, status: 'planned', origin: 'auto', locked: false, meeting: null })
  expect(createTimeBlock({ id: 'a', startMs: 0, durationMin: 50, title: 'Other' })).toEqual(block)
  vi.setSystemTime(MONDAY + 5)
  expect(updateTimeBlock('a', {})).toEqual(block)
  const meeting = { roomId: 'r', invitees: ['kim@example.org'], agenda: 'Plans' }
  expect(updateTimeBlock('a', { meeting, locked: true, durationMin: 1 })).toMatchObject({
    meeting,
    locked: true,
    durationMin: 5,
    title: 'Write',
  })
  workspace.db.exec(`UPDATE time_blocks SET meeting_json = '{"roomId":"r"}'`)
  expect(all()[0]?.meeting).toBeNull()
  setActiveOrgId('team')
  expect(all()).toEqual([])
})

test('what is booked is planned, however far ahead, until its time is over or taken away', () => {
  const book = (title: string, startMs: number) => {
    createNode({ id: title, kind: 'task', title })
    return createTimeBlock({ taskId: title, startMs, durationMin: 60 }).id
  }
  book('over', MONDAY - 2 * DAY)
  book('far', MONDAY + 300 * DAY)
  book('running', MONDAY - 60_000)
  deleteTimeBlock(book('deleted', MONDAY + DAY))
  updateTimeBlock(book('missed', MONDAY + DAY), { status: 'missed' })
  expect(listPlannedTasks().sort()).toEqual(['far', 'running'])
})

test('a series is there for sixty days, grows with time, and keeps what was changed or deleted', () => {
  const first = createTimeBlock({
    startMs: MONDAY,
    durationMin: 30,
    title: 'Review',
    recurrence: 'weekly',
    meeting: { roomId: 'r', invitees: [] },
  })
  const made = all()
  expect(made).toHaveLength(9)
  expect(made[8]?.meeting?.roomId).toBe('r')
  expect(made[8]?.id).toBe(`${first.id}@${MONDAY + 56 * DAY}`)

  // The latest occurrence moves by a day, and the one before it goes: the others stay on Mondays.
  updateTimeBlock(made[8]?.id ?? '', { startMs: MONDAY + 57 * DAY })
  deleteTimeBlock(made[7]?.id ?? '')
  later(21)
  expect(all().map(({ startMs }) => Math.round((startMs - MONDAY) / DAY))).toEqual([0, 7, 14, 21, 28, 35, 42, 57, 63, 70, 77])

  deleteTimeBlock(all()[2]?.id ?? '', 'series')
  later(60)
  expect(all()).toHaveLength(2)
})

test('a deleted series comes back as it was, and goes on', () => {
  createTimeBlock({ startMs: MONDAY, durationMin: 30, title: 'Studio', recurrence: 'weekly' })
  const moved = all()[2]
  updateTimeBlock(moved?.id ?? '', { startMs: MONDAY + 15 * DAY })
  deleteTimeBlock(all()[4]?.id ?? '')
  const before = all()
  vi.setSystemTime(MONDAY + 1)
  deleteTimeBlock(moved?.id ?? '', 'series')
  expect(all()).toHaveLength(2)
  restoreTimeBlock(moved?.id ?? '', 'series')
  expect(all().map(({ startMs, recurrence }) => [startMs, recurrence])).toEqual(before.map(({ startMs }) => [startMs, 'weekly']))
  later(7)
  expect(all()).toHaveLength(before.length + 1)
})

test('a series is there as far as somebody looks', () => {
  createTimeBlock({ startMs: MONDAY, durationMin: 30, recurrence: 'daily' })
  const [from, to] = [MONDAY + 700 * DAY, MONDAY + 707 * DAY]
  materializeRecurringBlocks(MONDAY, to)
  expect(listBlocksInRange(from, to)).toHaveLength(7)
})

test('a series keeps its hour wherever it goes on, and two devices make the same days', () => {
  const start = new Date(2024, 1, 26, 10).getTime()
  vi.setSystemTime(start)
  createTimeBlock({ id: 'team', startMs: start, durationMin: 30, recurrence: 'weekly' })
  const atHome = all().map(({ id }) => id)
  workspace.db.prepare('DELETE FROM time_blocks WHERE start_ms > ?').run(start + 8 * DAY)
  // New York changes its clocks three weeks before Berlin.
  process.env.TZ = 'America/New_York'
  vi.setSystemTime(start + 1)
  createTimeBlock({ id: 'other', startMs: start, durationMin: 30, recurrence: 'weekly' })
  const away = all().map(({ id }) => id)
  expect(away.filter((id) => id.startsWith('team'))).toEqual(atHome)
})

test('a holiday is on its days wherever the user is, and a meeting at its moment', () => {
  const days = createTimeBlock({ title: 'Fair', startMs: new Date(2024, 2, 30).getTime(), durationMin: 47 * 60 })
  const call = createTimeBlock({ title: 'Call', startMs: MONDAY, durationMin: 30 })
  for (const zone of ['America/New_York', 'Asia/Tokyo']) {
    process.env.TZ = zone
    const [from, to] = [new Date(2024, 2, 30).getTime(), new Date(2024, 3, 1).getTime()]
    const seen = listBlocksInRange(from, from + DAY)
    expect(seen.map(({ id, startMs, durationMin }) => [id, startMs, durationMin])).toEqual([[days.id, from, (to - from) / 60_000]])
    expect(listBlocksInRange(from - DAY, from)).toEqual([])
    expect(listBlocksInRange(MONDAY, MONDAY + 1).map(({ id, startMs }) => [id, startMs])).toEqual([[call.id, MONDAY]])
  }
})

test('one run adds at most five hundred blocks, and the next goes on', () => {
  const starts = Array.from({ length: 10 }, (_, index) => MONDAY + index * 3_600_000)
  for (const startMs of starts) createTimeBlock({ startMs, durationMin: 30, recurrence: 'daily' })
  later(300)
  const before = all(MONDAY + 900 * DAY).length
  later(300)
  expect(all(MONDAY + 900 * DAY).length - before).toBe(500)
})

test('the end of a month and changes of clocks lose and double nothing', () => {
  const run = (every: string, from: Date, steps: number) => {
    let at = from.getTime()
    return Array.from({ length: steps }, () => {
      at = advanceSchedule(every, at)
      return shown(at)
    })
  }
  expect(run('monthly', new Date(2023, 0, 31, 9), 2)).toEqual(['02-28 09:00', '03-28 09:00'])
  expect(run('weekly', new Date(2024, 2, 25, 9), 1)).toEqual(['04-01 09:00'])

  vi.setSystemTime(new Date(2023, 0, 30))
  createTimeBlock({ id: 'rent', startMs: new Date(2023, 0, 31, 9).getTime(), durationMin: 30, recurrence: 'monthly' })
  // Each look goes on from the one before.
  for (const month of [1, 2, 3]) {
    vi.setSystemTime(new Date(2023, month, 1))
    materializeRecurringBlocks()
  }
  expect(
    all(new Date(2023, 4, 1).getTime())
      .slice(0, 4)
      .map(({ startMs }) => shown(startMs)),
  ).toEqual(['01-31 09:00', '02-28 09:00', '03-31 09:00', '04-30 09:00'])
  workspace.db.prepare('DELETE FROM time_blocks').run()

  // Half past two does not exist on the last Sunday of March.
  vi.setSystemTime(new Date(2024, 2, 29))
  createTimeBlock({ id: 'night', startMs: new Date(2024, 2, 29, 2, 30).getTime(), durationMin: 30, recurrence: 'daily' })
  expect(
    all()
      .slice(0, 4)
      .map(({ startMs }) => shown(startMs)),
  ).toEqual(['03-29 02:30', '03-30 02:30', '03-31 03:30', '04-01 02:30'])
  // Also when the list ends on that very night.
  const night = new Date(2024, 2, 31, 3, 30).getTime()
  workspace.db.prepare('DELETE FROM time_blocks WHERE start_ms > ?').run(night)
  vi.setSystemTime(night)
  materializeRecurringBlocks()
  expect(shown(all()[3]?.startMs ?? 0)).toBe('04-01 02:30')
  expect(all().at(-1)?.startMs).toBeLessThan(night + RECUR_HORIZON_MS)
})
