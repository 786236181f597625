import { expect, test } from 'vitest'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { nameOfBlock } from '../../lib/services/nameOfBlock.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { type CalendarEntry, describeCalendarFilter, matchesCalendarFilter, monthCells, monthOf, readCalendarWidget } from './filter.ts'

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
