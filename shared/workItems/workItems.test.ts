import { afterAll, describe, expect, test, vi } from 'vitest'
import type { WorkItem } from '../records/workItem.ts'
import { normalizeAssigneeIds } from './assignees.ts'
import { addDays, calendarDaysBetween, dueOnDay, formatDueLabel, resolveDueInfo, storedDue } from './due.ts'
import { canonicalIntentClass, closeActionFor } from './intents.ts'
import { describeItemStatusLine, scoreWorkItemPriority, taskAsWorkItem } from './items.ts'
import {
  groupItemsByDueBucket,
  groupItemsByOrigin,
  groupItemsByQueue,
  groupRowsByDesk,
  matchesWorkItemFilter,
  recentlyClosedItems,
  scopeItemsToDesk,
  WORK_ITEM_FILTERS,
} from './lists.ts'
import { mailLink, parseMailLink } from './mailLink.ts'
import { packItems, unpackItems } from './packedItems.ts'
import { initialWorkItemState, statusForWorkItemState } from './states.ts'

// Clocks go forward here in the night to 29 March 2026.
vi.stubEnv('TZ', 'Europe/Berlin')
afterAll(() => void vi.unstubAllEnvs())

const at = (day: number, hour = 0, minute = 0, second = 0) => new Date(2026, 2, day, hour, minute, second).getTime()
const iso = (...when: Parameters<typeof at>) => new Date(at(...when)).toISOString()
const now = () => at(10, 12)
const item = (id: string, fields: Partial<WorkItem> = {}): WorkItem =>
  ({
    id,
    kind: 'work_item',
    title: id,
    parentId: null,
    intentClass: 'to_do',
    workItemState: 'open',
    wiOrigin: 'human',
    dueAt: null,
    createdAt: 0,
    updatedAt: now(),
    ...fields,
  }) as WorkItem
const ids = (items: readonly { id: string }[]) => items.map(({ id }) => id).join(' ')

test.each([
  [' acc_b1 ', '["acc_b1"]'],
  [['b', 'a ', 'b', ' '], '["a","b"]'],
  ['["b","a"]', '["a","b"]'],
  ['[]', null],
  ['', null],
  [undefined, null],
  ['null', false],
  [['a', 5], false],
  [5, false],
  ['dana', false],
  [Array.from({ length: 51 }, (_, k) => `acc_${k}`), false],
])('assignees %j are kept as %j', (given, kept) => {
  expect(normalizeAssigneeIds(given)).toBe(kept)
})

test('older names of classes and odd requests find their place', () => {
  expect(['fyi', 'to_know', null, 'toString', 'banana'].map(canonicalIntentClass)).toEqual(['to_know', 'to_know', null, null, null])
  expect([closeActionFor('banana').label, closeActionFor('direct').label]).toEqual(['Done', 'Responded'])
  expect([initialWorkItemState('suggested', 'in_progress'), initialWorkItemState('auto', 'completed')]).toEqual(['suggested', 'open'])
  expect(['archived', 'delegated', 'decided', 'stale', null].map(statusForWorkItemState)).toEqual([
    'parked',
    'in_progress',
    'done',
    'open',
    'open',
  ])
})

describe('a due time', () => {
  test.each([
    ['2026-03-10', 'Due today'],
    ['2026-03-10T00:00:00.000Z', 'Due today'],
    [iso(10, 11, 30), 'Past due'],
    [iso(10, 17), 'Due today'],
    [iso(9, 17), 'Past due'],
    [iso(11, 0, 30), 'Due tomorrow'],
    [iso(31, 9), 'Due in 21 days'],
    [at(12, 9), 'Due in 2 days'],
    ['someday', null],
    ['2026-02-31', null],
    [Number.NaN, null],
  ])('%s reads "%s" at noon of the 10th', (due, label) => {
    const info = resolveDueInfo(due, now())
    expect(info && formatDueLabel(info)).toBe(label)
  })

  test('at five in the afternoon means that day; a second later means that time', () => {
    expect([iso(10, 17), iso(10, 17, 0, 1)].map((due) => resolveDueInfo(due, at(10, 20))?.overdue)).toEqual([false, true])
  })

  test('at five in the afternoon is that day in Los Angeles too, where it is midnight in UTC', () => {
    vi.stubEnv('TZ', 'America/Los_Angeles')
    const summer = new Date(2026, 6, 14, 10).getTime()
    expect(resolveDueInfo(dueOnDay(summer), summer)).toMatchObject({ days: 0, allDay: true, ms: new Date(2026, 6, 14, 17).getTime() })
    expect(storedDue('2026-07-15T01:00:00+01:00')).toBe('2026-07-15T00:00:00.000+00:00')
    expect(storedDue('2026-07-15T00:00:00Z')).toBe('2026-07-15T00:00:00Z')
    vi.stubEnv('TZ', 'Europe/Berlin')
  })

  test('that names only a day is that day on every computer, and a time is the same moment', () => {
    const zones = ['Pacific/Honolulu', 'America/New_York', 'Europe/London', 'Asia/Kolkata', 'Pacific/Auckland']
    for (const there of zones) {
      vi.stubEnv('TZ', there)
      const [day, three] = [dueOnDay(new Date(2026, 6, 14, 9).getTime()), new Date(2026, 6, 14, 15).getTime()]
      expect([storedDue(day), Date.parse(day)]).toEqual([day, new Date(2026, 6, 14, 17).getTime()])
      for (const here of zones) {
        vi.stubEnv('TZ', here)
        expect(resolveDueInfo(day, new Date(2026, 6, 14, 20).getTime())).toMatchObject({ days: 0, allDay: true, overdue: false })
        expect(resolveDueInfo(new Date(three).toISOString(), three)?.ms).toBe(three)
      }
    }
    vi.stubEnv('TZ', 'Europe/Berlin')
  })

  test('is a whole day also where clocks go forward at midnight', () => {
    vi.stubEnv('TZ', 'Africa/Cairo')
    const day = new Date(2026, 3, 24).getTime()
    expect([new Date(day).getHours(), resolveDueInfo(day, day + 3_600_000)]).toMatchObject([1, { allDay: true, overdue: false }])
    vi.stubEnv('TZ', 'Europe/Berlin')
  })

  test('counts days over a change of clocks', () => {
    expect(calendarDaysBetween(at(28, 12), at(30))).toBe(2)
    expect(new Date(addDays(at(28, 12), 1)).getHours()).toBe(12)
  })
})

test('queues show what presses first, and only what is live', () => {
  const items = [
    item('old', { updatedAt: at(1) }),
    item('newer', { createdAt: 2 }),
    item('late', { dueAt: iso(9, 9) }),
    item('know', { intentClass: 'fyi' }),
    item('odd', { intentClass: 'banana' }),
    item('done', { workItemState: 'completed' }),
    item('asleep', { snoozeUntil: at(11) }),
    item('lost', { detachedFromId: 'desk' }),
    item('ai', { wiOrigin: 'ai' }),
    item('strange', { wiOrigin: 'other' }),
  ]
  const read = (groups: { label: string; items: WorkItem[] }[]) => groups.map(({ label, items: own }) => `${label}: ${ids(own)}`)
  expect(read(groupItemsByQueue(items, now()))).toEqual(['To Do: late old newer ai strange', 'Know: know', 'banana: odd'])
  expect(read(groupItemsByDueBucket(items, now()))).toEqual(['Past due: late', 'No date: old newer know odd ai strange'])
  expect(read(groupItemsByOrigin(items, now()))).toEqual(['You: late old newer know odd', 'Ombrix: ai'])
  expect(scoreWorkItemPriority(item('x', { updatedAt: at(1), wiOrigin: 'ai' }), at(31))).toBe(20)
  expect(scopeItemsToDesk(items, 'desk').fellBack).toBe(true)
})

test('what is due comes by its days, however long it lies', () => {
  const due = (id: string, day: number, changed: number) => item(id, { dueAt: iso(day, 17), updatedAt: at(changed) })
  const items = [due('tomorrow', 11, 1), due('today', 10, 10), due('far', 30, 1), due('farther', 31, 1), due('nearer', 25, 10)]
  expect(ids(groupItemsByQueue(items, now())[0]?.items ?? [])).toBe('today tomorrow nearer far farther')
  const hours = [item('sometime', { dueAt: dueOnDay(at(11)) }), item('three', { dueAt: iso(11, 15) }), item('noon', { dueAt: iso(11, 12) })]
  expect(ids(groupItemsByQueue(hours, now())[0]?.items ?? [])).toBe('noon three sometime')
})

test('what was captured together keeps its order as the minutes pass', () => {
  const list = Array.from({ length: 9 }, (_, step) =>
    item(`${step}`, { dueAt: '2026-03-11', createdAt: at(10, 9) + step, updatedAt: at(10, 9) + step * 40 }),
  )
  const orders = Array.from({ length: 30 }, (_, minute) => ids(groupItemsByQueue(list, at(10, 12, minute) + minute * 137)[0]?.items ?? []))
  expect(new Set(orders).size).toBe(1)
})

test('rows of one desk stand together, single ones flow', () => {
  const rows = ['A', 'B', 'A', null, 'C'].map((parentId, at) => ({ at, item: { parentId } }))
  const runs = groupRowsByDesk(rows).map(({ deskId, rows: own }) => [deskId, own.map((row) => row.at)])
  expect(runs).toEqual([
    ['A', [0, 2]],
    [null, [1, 3, 4]],
  ])
  const single = [null, 'A', null, 'B'].map((parentId, at) => ({ at, item: { parentId } }))
  expect(groupRowsByDesk(single).map(({ rows: own }) => own.map((row) => row.at))).toEqual([[0, 1, 2, 3]])
})

test('each filter shows its own', () => {
  const items = [
    item('today', { dueAt: '2026-03-10' }),
    item('tonight', { dueAt: iso(10, 20) }),
    item('late', { dueAt: iso(9, 9) }),
    item('asleep', { dueAt: iso(9, 9), snoozeUntil: at(11) }),
    item('busy', { workItemState: 'in_progress' }),
    item('stuck', { workItemState: 'blocked' }),
    item('closed', { workItemState: 'decided' }),
    item('closedLong', { workItemState: 'decided', updatedAt: at(2) }),
    item('away', { workItemState: 'archived' }),
  ]
  const shown = WORK_ITEM_FILTERS.map(({ id }) => `${id}: ${ids(items.filter((one) => matchesWorkItemFilter(one, id, now())))}`)
  expect(shown).toEqual([
    'open: today tonight late busy stuck',
    'due-today: today tonight late',
    'overdue: today late',
    'in-progress: busy',
    'waiting: stuck',
    'closed-7d: closed',
  ])
  expect(ids(recentlyClosedItems(items, now()))).toBe('closed')
})

test('the line below a title says the one thing that matters', () => {
  const line = (fields: Partial<WorkItem>) => describeItemStatusLine(item('x', fields), now())
  expect([
    line({ reasonCode: 'decayed', dueAt: iso(9, 9) }),
    line({ dueAt: iso(9, 9) }),
    line({ wiOrigin: 'ai', dueAt: iso(20) }),
    line({ wiOrigin: 'ai' }),
    line({}),
  ]).toEqual(['Faded out quietly', 'Past due', null, 'Suggested by Ombrix', null])
})

test('a focus task is shown as an item', () => {
  const task = {
    ...item('t'),
    kind: 'task' as const,
    intentClass: null,
    workItemState: null,
    status: 'done' as const,
    dueDate: at(12, 17),
    sortOrder: 4,
  }
  expect(taskAsWorkItem(task)).toMatchObject({ intentClass: 'to_do', workItemState: 'completed', dueAt: iso(12, 17), sortOrder: 0 })
})

test('a list arrives as it was sent', () => {
  const items = [item('a', { dueAt: 'x' }), item('b'), item('c', { workItemState: null, title: 'b' })]
  for (const list of [items, []]) expect(unpackItems(JSON.parse(JSON.stringify(packItems(list))))).toEqual(list)
})

test('a task finds the letter it came from', () => {
  const letter = { uid: 7, messageId: '<a+b&c@x.org>' }
  expect(parseMailLink(mailLink(letter))).toEqual(letter)
  expect(parseMailLink(mailLink({ uid: 7, messageId: null }))).toEqual({ uid: 7, messageId: null })
  expect(['ombrix://mail/x', 'ombrix://node/7', 'https://x.org'].map(parseMailLink)).toEqual([null, null, null])
})
