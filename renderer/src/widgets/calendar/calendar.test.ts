import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { nameOfBlock } from '../../lib/services/nameOfBlock.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { type CalendarEntry, describeCalendarFilter, matchesCalendarFilter, monthCells, monthOf, readCalendarWidget } from './filter.ts'
import { useMonth } from './useMonth.ts'

const usualZone = process.env.TZ
afterEach(() => {
  vi.useRealTimers()
  if (usualZone) process.env.TZ = usualZone
  else delete process.env.TZ
})

const { filter } = readCalendarWidget('{"scope":"desk"}')
const entry = (more: Partial<CalendarEntry>): CalendarEntry => ({
  id: 'a',
  source: 'task',
  title: 'Ridge auction',
  startMs: 0,
  inScope: true,
  ...more,
})

test.each<[string, Partial<CalendarEntry>, object, boolean]>([
  ['a subscribed event belongs to no desk', { source: 'external', inScope: false }, {}, true],
  ['a block of another desk', { source: 'block', inScope: false }, {}, false],
  ['a parked task is open', { status: 'parked' }, {}, true],
  ['a done task is not', { status: 'done' }, {}, false],
  ['one of several words', {}, { match: ['kiln', 'ridge'] }, true],
  ['an excluded word', {}, { match: ['ridge'], exclude: ['auction'] }, false],
  ['nobody is assigned', {}, { assignees: ['ann'] }, false],
  ['a source that is switched off', { source: 'external' }, { sources: { external: false } }, false],
])('%s', (_, one, change, passes) => expect(matchesCalendarFilter(entry(one), { ...filter, ...change })).toBe(passes))

test('a filter reads as people say it', () => {
  const off = { task: false, block: false, external: false }
  expect(describeCalendarFilter({ ...filter, sources: off, match: ['kiln', 'ridge'], taskStatus: 'all' })).toBe(
    'This desk · nothing · about kiln or ridge',
  )
  expect(describeCalendarFilter({ ...filter, scope: 'all', taskStatus: 'all' })).toBe('Everything')
})

test('the weeks of a month are whole local days from a Monday on', () => {
  for (let month = monthOf(Date.UTC(2026, 5, 15)), count = 0; count < 14; count++, month = monthOf(month, 1)) {
    const { days, end } = monthCells(month)
    expect(days).toHaveLength(42)
    expect([...days, end].map((day) => new Date(day).getHours()).every((hour) => hour === 0)).toBe(true)
    expect(new Date(days[0] ?? 0).getDay()).toBe(1)
    expect(days.slice(0, 7)).toContain(month)
  }
})

test('time that was planned for a task is called by it, until it has a title of its own', () => {
  useWorkItemStore.setState({ items: [{ id: 'rent', title: 'Pay rent' } as WorkItem] })
  const blocks = [
    { title: '', taskId: 'rent' },
    { title: 'Bank', taskId: 'rent' },
    { title: '', taskId: null },
  ]
  expect(blocks.map(nameOfBlock)).toEqual(['Pay rent', 'Bank', 'Time block'])
})

test('a month that was chosen on another computer is that month on every clock', () => {
  const zones = ['Pacific/Honolulu', 'America/New_York', 'Europe/Berlin', 'Pacific/Auckland']
  for (const there of zones) {
    process.env.TZ = there
    const content = JSON.stringify({ month: new Date(2027, 2, 1).getTime() })
    for (const here of zones) {
      process.env.TZ = here
      expect([there, here, readCalendarWidget(content).month]).toEqual([there, here, new Date(2027, 2, 1).getTime()])
    }
  }
})

test('whole days of linked calendars and of the own one stand on each of their days, also in America', async () => {
  process.env.TZ = 'America/Los_Angeles'
  const at = (day: number) => new Date(2027, 2, day).getTime()
  const fair = { id: 'fair', title: 'Fair', startMs: Date.UTC(2027, 2, 13), endMs: Date.UTC(2027, 2, 15), allDay: true }
  // On the second of its days clocks go forward.
  const leave = { id: 'leave', title: 'Leave', startMs: at(13), durationMin: (at(15) - at(13)) / 60_000, taskId: null }
  const night = { id: 'night', title: 'Night', startMs: at(20) - 3_600_000, durationMin: 120, taskId: null }
  answerCalls({
    timeBlocks: { list: () => [leave, night] as TimeBlock[] },
    externalCalendars: { listEvents: () => [fair as ExternalEvent], list: () => [] },
  })
  const everything = { ...filter, scope: 'all' as const }
  const { result } = renderHook(() => useMonth(at(1), at(32), everything, 'desk'))
  await act(async () => {})
  const found = [...result.current.days].map(([day, { blocks, events }]) => [
    new Date(day).getDate(),
    ...[...blocks, ...events].map(({ id }) => id),
  ])
  expect(found.sort(([a], [b]) => Number(a) - Number(b))).toEqual([
    [13, 'leave', 'fair'],
    [14, 'leave', 'fair'],
    [19, 'night'],
  ])
})
