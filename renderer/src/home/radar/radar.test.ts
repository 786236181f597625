import { beforeEach, expect, test } from 'vitest'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import type { InboxPage } from '../../../../shared/records/mail.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { othersEvents, ownBlocks } from '../cards/timeBlocks.ts'
import { daysAgoLabel, daysUntilLabel, minutesUntilLabel } from './dayLabels.ts'
import { useRadarStore } from './radarStore.ts'
import { standupCountsLine } from './standup.ts'
import { collectMeetingRadarSuggestions, collectTaskRadarSuggestions } from './suggestions.ts'

const at = (day: number, hour: number, minute = 0) => new Date(2026, 5, day, hour, minute).getTime()
const now = at(12, 9)

test('days are those of the calendar, not of 24 hours', () => {
  expect([daysUntilLabel(now, at(12, 17)), daysUntilLabel(now, at(13, 8)), daysUntilLabel(now, at(15, 8))]).toEqual([
    'today',
    'tomorrow',
    'in 3 days',
  ])
  expect([daysAgoLabel(now, at(11, 23)), daysAgoLabel(now, at(13, 1))]).toEqual(['yesterday', 'today'])
  expect([59, 60, 1, 0].map((minutes) => minutesUntilLabel(now, now + minutes * 60_000))).toEqual([
    'in 59 minutes',
    'within the hour',
    'in 1 minute',
    'now',
  ])
  expect(standupCountsLine({ completed: 3, created: 0, updated: 1, deleted: 2 })).toBe('3 completed, 1 updated, 2 removed')
})

const desk = (id: string, fields: Partial<Node>) =>
  ({ id, kind: 'task', title: id, status: 'open', archived: false, dueDate: null, startedAt: null, ...fields }) as Node

test('desks are overdue, due soon or stalled, in this order', () => {
  const nodes = [
    desk('stalled', { status: 'in_progress', startedAt: at(1, 9) }),
    desk('soon', { dueDate: at(13, 17) }),
    desk('late', { dueDate: at(10, 17) }),
    desk('done', { dueDate: at(10, 17), status: 'done' }),
  ]
  expect(collectTaskRadarSuggestions(nodes, now).map(({ title, detail }) => `${title}, ${detail}`)).toEqual([
    '"late" is overdue, was due 2 days ago',
    '"soon" is due tomorrow, coming up',
    '"stalled" has stalled, in progress since 11 days ago, not finished',
  ])
})

test('booked time is called as its task, and meetings of other calendars are announced too', () => {
  const startMs = now + 10 * 60_000
  const block = (id: string, fields: object) =>
    ({ id, taskId: null, title: '', startMs, durationMin: 30, status: 'planned', ...fields }) as TimeBlock
  const event = { id: 'theirs', title: 'Dentist', startMs, endMs: startMs + 1, allDay: false } as ExternalEvent
  const blocks = ownBlocks([block('a', { taskId: 'tiles' }), block('b', { status: 'done' })], [{ id: 'tiles', title: 'Order new tiles' }])
  expect(collectMeetingRadarSuggestions([...blocks, ...othersEvents([event])], now).map(({ title }) => title)).toEqual([
    '"Order new tiles" starts in 10 minutes',
    '"Dentist" starts in 10 minutes',
  ])
})

beforeEach(() => localStorage.clear())
test('what is dismissed stays away, what is taken up is counted and may come back', async () => {
  const mail = { uid: 7, fromName: 'Maya', subject: 'Lunch', date: Date.now(), seen: false }
  const page = { items: [mail, { ...mail, uid: 8, seen: true }], hasMore: false, nextCursor: null, total: 2 } as unknown as InboxPage
  answerCalls({ mail: { list: () => ({ ok: true, ...page }) } })
  useNodeStore.setState({ nodes: [desk('late', { dueDate: Date.now() - 3 * 86_400_000 })] })
  const radar = () => useRadarStore.getState()
  const ids = () => radar().suggestions.map(({ id }) => id)
  await radar().refresh()
  expect(ids()).toEqual(['overdue:late', 'reply_needed:7'])
  radar().dismiss('reply_needed:7')
  const [late] = radar().suggestions
  if (late) radar().accept(late)
  expect(ids()).toEqual([])
  await radar().refresh()
  expect(ids()).toEqual(['overdue:late'])
  expect(JSON.parse(localStorage.getItem('zv.radar.accepts') ?? '')).toEqual({ overdue: 1 })
})
