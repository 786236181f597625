import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import type { TimeBlock, TimeBlockDraft } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { momentText, parseDueValue } from '../../../../shared/workItems/due.ts'
import type { WorkItemDraft } from '../../../../shared/workItems/items.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { usePlanner } from './planner.ts'

/** The eighth is a Monday. */
const on = (day: number, hour = 0) => new Date(2024, 0, day, hour).getTime()
const shown = (ms: number) => new Date(ms).toLocaleString('sv').slice(8, 16)
let stored: TimeBlock[]
let core: FakeCore
let made = 0

const block = (id: string, startMs: number, more: Partial<TimeBlock> = {}) =>
  ({
    id,
    startMs,
    durationMin: 60,
    title: '',
    status: 'planned',
    taskId: null,
    meeting: null,
    locked: false,
    seriesId: null,
    ...more,
  }) as TimeBlock
const item = (id: string, more: Partial<WorkItem> = {}) =>
  ({
    id,
    title: id,
    kind: 'work_item',
    workItemState: 'open',
    intentClass: 'to_do',
    updatedAt: on(8),
    createdAt: on(8),
    ...more,
  }) as WorkItem
const plan = (intent: string) => usePlanner.getState().plan(intent, on(8))
const proposals = () => usePlanner.getState().proposals?.map(({ itemId, startMs }) => `${itemId} ${shown(startMs)}`)

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: on(8, 8) })
  stored = []
  core = answerCalls({
    timeBlocks: {
      list: (from, to) => stored.filter(({ startMs }) => startMs >= from && startMs < to),
      planned: () => stored.flatMap(({ taskId, startMs }) => (taskId && startMs > Date.now() ? taskId : [])),
      create(draft: TimeBlockDraft) {
        const one = block(`made ${++made}`, draft.startMs, { ...draft, id: `made ${made}` } as Partial<TimeBlock>)
        stored.push(one)
        return one
      },
      update(id, patch) {
        const one = stored.find((known) => known.id === id)
        return one ? { ...Object.assign(one, patch) } : null
      },
      delete(id) {
        stored = stored.filter((one) => one.id !== id)
        return true
      },
    },
    externalCalendars: { listEvents: () => [] },
    workItems: {
      planSelect: (intent, candidates) => ({
        ids: candidates.filter(({ title }) => intent.includes(title)).map(({ id }) => id),
        note: null,
        via: 'fallback',
      }),
    },
  })
  useWorkItemStore.setState({ items: [item('report'), item('bake')], loaded: true })
  useUndoStore.getState().clear()
  usePlanner.getState().discard()
  await useTimeBlockStore.getState().loadRange(on(8), on(15))
})
afterEach(() => vi.useRealTimers())

test('who asks for the work on a desk is not offered another hour for its appointments', async () => {
  useNodeStore.setState({ nodes: [{ id: 'd', kind: 'task', title: 'Seminar' } as Node] })
  const meeting = { parentId: 'd', intentClass: 'to_meet', dueAt: momentText(on(10, 14)) } as const
  useWorkItemStore.setState({ items: [item('essay', { parentId: 'd' }), item('Tomasz', meeting)] })
  await plan('seminar')
  const [, candidates] = core.argsOf('planner:selectItems')[0] ?? []
  expect(candidates).toMatchObject([{ context: 'Seminar' }, { context: '' }])
  useNodeStore.setState({ nodes: [] })
})

test('words choose the item, the day and the hours; accepting books, and one undo takes it back', async () => {
  await plan('write the report tomorrow afternoon')
  expect([proposals(), usePlanner.getState().note]).toEqual([['report 09 12:00'], 'Planning Tuesday. Keeping it to the afternoon.'])
  await usePlanner.getState().accept()
  expect(stored).toMatchObject([{ taskId: 'report', origin: 'auto', title: '' }])
  expect(useUndoStore.getState().toast?.label).toBe('Planned 1 block')
  await useUndoStore.getState().undo()
  expect(stored).toEqual([])

  const dueDesk = { id: 'paint', kind: 'task', title: 'Paint', status: 'active', dueDate: on(8, 12), parentId: null, updatedAt: 0 }
  useNodeStore.setState({ nodes: [dueDesk as Node] })
  await plan('')
  expect(proposals()).toEqual(['paint 08 09:00', 'report 08 09:55', 'bake 08 10:50'])
  useNodeStore.setState({ nodes: [] })

  await plan('')
  expect(proposals()).toEqual(['report 08 09:00', 'bake 08 09:55'])
  expect(core.argsOf('planner:selectItems')).toHaveLength(1)
  // Booked for months later.
  stored = [block('later', on(8 + 140), { taskId: 'report' })]
  await plan('')
  expect(proposals()).toEqual(['bake 08 09:00'])
  stored = []
  await plan('paint the door')
  expect(usePlanner.getState()).toMatchObject({
    proposals: null,
    note: 'No open items match that.',
    noMatch: true,
    newItem: 'Paint the door',
  })

  // Enter, and once more for what it offers.
  usePlanner.setState({ intent: 'dentist tomorrow at 9 for 30 min' })
  await usePlanner.getState().answer(on(8))
  expect(usePlanner.getState()).toMatchObject({ newItem: null, booking: { title: 'Dentist', startMs: on(9, 9), durationMin: 30 } })
  await usePlanner.getState().answer(on(8))
  expect(stored).toMatchObject([{ title: 'Dentist', startMs: on(9, 9) }])
  await useUndoStore.getState().undo()
  expect(stored).toEqual([])
  for (const [intent, booked] of [
    ['file the report tomorrow at 9', { title: 'File the report', taskId: null }],
    ['report tomorrow at 9', { title: '', taskId: 'report' }],
  ] as const) {
    usePlanner.setState({ intent })
    await usePlanner.getState().answer(on(8))
    const booking = usePlanner.getState().answer(on(8))
    // The line is free for the next words at once.
    const { intent: left } = usePlanner.getState()
    usePlanner.setState({ intent: `${left}call Tom` })
    await booking
    expect(usePlanner.getState().intent).toBe('call Tom')
    expect(stored).toMatchObject([{ ...booked, startMs: on(9, 9) }])
    await useUndoStore.getState().undo()
  }

  await plan('read the report today at 3:30 pm for 2 hours')
  expect(proposals()).toEqual(['report 08 15:30'])
  expect(usePlanner.getState()).toMatchObject({
    proposals: [{ durationMin: 120 }],
    booking: { title: 'Read the report', durationMin: 120 },
  })
  await plan('write the report for 90 minutes')
  expect(usePlanner.getState().proposals).toMatchObject([{ itemId: 'report', durationMin: 90 }])
})

test('something new keeps by when it is wanted, also where its plan is not booked', async () => {
  const made: WorkItemDraft[] = []
  core.answer({
    workItems: {
      create(draft) {
        made.push(draft)
        return { ...item(`new ${made.length}`), title: draft.title }
      },
    },
  })
  for (const intent of ['order 80 plates by Friday', 'fetch the keys on 11 January before 5pm', 'paint the door tomorrow morning']) {
    await plan(intent)
    await usePlanner.getState().planNewItem(on(8))
    expect(usePlanner.getState().proposals).toHaveLength(1)
  }
  expect(made.map(({ title, notes, dueAt }) => [title, notes, dueAt && shown(parseDueValue(dueAt)?.ms ?? 0)])).toEqual([
    ['Order 80 plates', 'order 80 plates by Friday', '12 17:00'],
    ['Fetch the keys', 'fetch the keys on 11 January before 5pm', '11 17:00'],
    ['Paint the door', 'paint the door tomorrow morning', null],
  ])
})

test('today’s blocks move to other days, meetings stay, and nothing goes before its new time is booked', async () => {
  stored = [
    block('a', on(8, 10), { taskId: 'report' }),
    block('b', on(8, 12), { taskId: 'bake', locked: true }),
    block('c', on(8, 14), { meeting: { roomId: 'r', invitees: [] } }),
  ]
  await useTimeBlockStore.getState().reload()
  await plan('move today to friday')
  expect(proposals()).toEqual(['report 12 09:00'])
  expect(usePlanner.getState().note).toBe(
    'Moving 1 of today’s blocks — Friday. Accepting removes them from today. Meetings and pinned blocks stay put — those need you.',
  )
  core.answer({ timeBlocks: { create: () => Promise.reject(new Error('no')) } })
  const silent = vi.spyOn(console, 'error').mockImplementation(() => {})
  await usePlanner.getState().accept()
  silent.mockRestore()
  expect(stored).toHaveLength(3)
  expect(proposals()).toEqual(['report 12 09:00'])
})

test('what slipped is marked and gets a new time; what was done stays', async () => {
  stored = [block('a', on(5, 10), { taskId: 'report' }), block('b', on(5, 12), { taskId: 'bake', status: 'done' })]
  await usePlanner.getState().replan(on(8))
  expect(stored.map(({ status }) => status)).toEqual(['missed', 'done'])
  expect(proposals()).toEqual(['report 08 09:00'])
  await usePlanner.getState().replan(on(8))
  expect(usePlanner.getState().note).toBe('Nothing slipped. Clean slate.')
})
