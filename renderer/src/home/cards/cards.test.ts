import { expect, test } from 'vitest'
import type { ActivityEvent } from '../../../../shared/records/focus.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { clockText } from './FocusTimerCard.tsx'
import { readTrail } from './LastDeskCard.tsx'
import { mostPressing } from './OneThingNowCard.tsx'
import { mostStalled } from './StalledDeskCard.tsx'
import { agendaOf } from './TodayCard.tsx'
import { isOfToday, readBlocks } from './timeBlocks.ts'
import { kpiTiles, pulseStats, queueBreakdown, workInsights } from './workStats.ts'

const DAY = 86_400_000
const now = new Date(2026, 5, 12, 10).getTime()
let count = 0
const item = (fields: Partial<WorkItem> = {}) =>
  ({
    id: String(++count),
    title: `Item ${count}`,
    kind: 'work_item',
    intentClass: 'to_do',
    workItemState: 'open',
    dueAt: null,
    createdAt: now - 30 * DAY,
    updatedAt: now,
    ...fields,
  }) as WorkItem
const closed = (days: number) => item({ workItemState: 'completed', updatedAt: now - days * DAY })
const at = (hour: number, day = 12) => new Date(2026, 5, day, hour, 30).toISOString()

test('the figures of the pulse', () => {
  const items = [item({ dueAt: at(15) }), item({ dueAt: at(9) }), item(), closed(0), closed(6), closed(7)]
  const { closedByDay, ...stats } = pulseStats(items, now)
  expect(stats).toEqual({ open: 3, dueToday: 1, overdue: 1, closed7d: 2 })
  expect(closedByDay).toEqual([0, 0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 0, 0, 1])
  expect(kpiTiles([closed(1), closed(8)], now).at(-1)).toMatchObject({ value: 1, hint: '+0 vs prior week' })
  expect(kpiTiles([], now).every(({ hint, value }) => !hint && !value)).toBe(true)
})

test('queues with the most open work come first', () => {
  const items = [
    item({ intentClass: 'to_review' }),
    item({ intentClass: 'to_meet', workItemState: 'in_progress' }),
    item({ intentClass: 'to_meet', workItemState: 'blocked' }),
    closed(1),
  ]
  expect(
    queueBreakdown(items, now).map(({ label, notStarted, inProgress, waiting, done7d }) => [
      label,
      notStarted,
      inProgress,
      waiting,
      done7d,
    ]),
  ).toEqual([
    ['Meet', 0, 1, 1, 0],
    ['Review', 1, 0, 0, 0],
    ['To Do', 0, 0, 0, 1],
  ])
})

const made = (number: number, days: number) => Array.from({ length: number }, () => item({ createdAt: now - days * DAY }))
test.each<[string, WorkItem[], string[]]>([
  ['nothing', [], []],
  ['a streak that today may still go on', [closed(1), closed(2)], ["You've closed something 2 days in a row."]],
  ['too little to compare', [...made(1, 10), ...made(6, 1)], []],
  ['more than before', [...made(4, 10), ...made(6, 1)], ['New tasks are up 50% this week.', 'To Do tasks are up 50% this week.']],
  ['an old one', [item({ title: 'Taxes', updatedAt: now - 9 * DAY })], ['“Taxes” has waited 9 days for a touch.']],
])('insights from %s', (_, items, sentences) => expect(workInsights(items, now)).toEqual(sentences))

test('the day in its order, with what has no time at the end', () => {
  const blocks = readBlocks([
    { id: 'b', title: 'Kiln', startMs: new Date(2026, 5, 12, 14).getTime(), durationMin: 45, status: 'planned', meeting: null },
    { id: 'broken' },
  ])
  const items = [
    item({ id: 'later', dueAt: at(16) }),
    item({ id: 'sometime', dueAt: '2026-06-12' }),
    item({ id: 'tomorrow', dueAt: at(9, 13) }),
  ]
  expect(agendaOf(blocks, items, now).map(({ id }) => id)).toEqual(['b', 'later', 'sometime'])
})

test('the night shift one is in belongs to today, until it is over', () => {
  const [begin, end] = [new Date(2026, 5, 11, 21).getTime(), new Date(2026, 5, 12, 7).getTime()]
  const hours = [2, 10].map((hour) => isOfToday(begin, end, new Date(2026, 5, 12, hour).getTime()))
  expect([...hours, isOfToday(end, end + DAY, now), isOfToday(now + DAY, now + DAY, now)]).toEqual([true, false, true, false])
})

test('one thing, the stalled desk and the last one', () => {
  const [first, second] = [item(), item()]
  expect(mostPressing([first, second], now)).toBe(first)
  expect(mostPressing([first, item({ dueAt: at(9), title: 'late' })], now)?.title).toBe('late')
  const desk = (id: string, quiet: number) => ({ id, kind: 'task', status: 'in_progress', archived: false, updatedAt: now - quiet }) as Node
  expect(mostStalled([desk('exactly', 3 * DAY)], now)).toBeNull()
  expect(mostStalled([desk('a', 4 * DAY), desk('b', 5 * DAY)], now)?.id).toBe('b')
  const trail = [
    { taskId: null, kind: 'browser_nav', ts: 3, payload: { title: ' ', host: 'example.org' } },
    { taskId: 'd', kind: 'x', ts: 2, payload: {} },
  ] as unknown as ActivityEvent[]
  expect(readTrail(trail)).toEqual({ deskId: 'd', at: 2, page: 'example.org' })
  expect([clockText(59), clockText(300), clockText(-3)]).toEqual(['0:59', '5:00', '0:00'])
})
