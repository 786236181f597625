import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../shared/records/node.ts'
import type { TimeBlock } from '../../../shared/records/timeBlock.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { dueOnDay, momentText } from '../../../shared/workItems/due.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { cloudEndpoints } from '../lib/cloud/endpoints.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { openFocusItem, useOpenItemStore } from '../lib/services/focusItem.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { announceWorkItems, useWorkItemStore } from '../lib/stores/workItems.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { AttentionQueuesCard } from './AttentionQueuesCard.tsx'
import { AttentionWidget } from './AttentionWidget.tsx'
import { reserveMeetingOnCalendar } from './calendarBlock.ts'
import { FocusItemList } from './FocusItemRow.tsx'
import { itemPatch, readItemEdits, saveWorkItemEdits, withDue } from './itemEdits.ts'
import { buildMultiItemPrompt } from './itemPrompts.ts'
import { changeItemOfBlock } from './meetingTimes.ts'
import { buildNodeMenuItems } from './menus.ts'
import { archiveNodes, deleteNodePermanently } from './nodeActions.ts'
import OpenItemDialog from './OpenItemDialog.tsx'
import { type FocusSection, readSection, selectSectionItems } from './sections.ts'
import { privateGroupName, shareNodeWithTeam } from './shareFlow.ts'
import { WorkItemDetailsDialog } from './WorkItemDetailsDialog.tsx'

const NOW = new Date(2026, 2, 12, 10).getTime()
const day = (date: number, hour = 17, minute = 0) => momentText(new Date(2026, 2, date, hour, minute).getTime())
const item = (id: string, fields: Partial<WorkItem> = {}): WorkItem =>
  ({
    id,
    kind: 'work_item',
    title: id,
    description: '',
    parentId: null,
    groupId: null,
    intentClass: 'to_do',
    workItemState: 'open',
    wiOrigin: 'human',
    dueAt: null,
    createdAt: 0,
    updatedAt: NOW,
    ...fields,
  }) as WorkItem
const node = (id: string, fields: Partial<Node> = {}) =>
  ({ id, kind: 'task', title: id, parentId: null, archived: false, sharedRootId: null, sharedFromHandle: null, ...fields }) as Node

let core: FakeCore
beforeEach(() => {
  core = answerCalls({ nodes: { staleDesks: () => [], list: () => [] }, workItems: { markRead: () => undefined, list: () => [] } })
  localStorage.clear()
})
afterEach(() => {
  stopAnswering()
  cleanup()
  vi.unstubAllGlobals()
  useWorkItemStore.setState({ items: [], loaded: false })
  useUndoStore.getState().clear()
  useAccountStore.setState({ sessionToken: null, account: null })
})
let stopAnswering = () => {}
/** Answers the coming questions in order, and gives their titles. */
function answer(...values: (string | null)[]): string[] {
  const asked: string[] = []
  stopAnswering()
  stopAnswering = usePromptStore.subscribe(({ req, settle }) => {
    if (!req || asked.length === values.length) return
    asked.push(req.title)
    queueMicrotask(() => settle(values[asked.length - 1] ?? null))
  })
  return asked
}

test.each<[FocusSection, string]>([
  ['all', 'late tomorrow review plain'],
  ['to_do', 'late tomorrow plain'],
  ['to_review', 'review'],
  ['upcoming', 'late tomorrow asleep meet'],
  ['completed', 'archived done'],
  ['system', 'signal sleepingSignal'],
])('the section "%s" shows %s', (section, ids) => {
  const items = [
    item('plain', { createdAt: 1 }),
    item('tomorrow', { dueAt: day(13) }),
    item('late', { dueAt: day(10) }),
    item('asleep', { dueAt: day(14), snoozeUntil: NOW + 1 }),
    item('review', { intentClass: 'review', createdAt: 5 }),
    item('meet', { intentClass: 'to_meet', snoozeUntil: NOW + 1 }),
    item('done', { workItemState: 'completed', updatedAt: NOW - 5 }),
    item('archived', { workItemState: 'archived' }),
    item('dismissed', { workItemState: 'dismissed' }),
    item('signal', { wiOrigin: 'system', detachedFromId: 'x' }),
    item('sleepingSignal', { wiOrigin: 'system', detachedFromId: 'x', snoozeUntil: NOW + 1 }),
  ]
  expect(
    selectSectionItems(items, section, NOW)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(ids)
  expect([readSection('reviews'), readSection(null), readSection('stale')]).toEqual(['to_review', 'all', 'stale'])
})

test.each(['Done: b', 'b'])('when a row leaves, the keys go on with the same button of the next: "%s"', async (name) => {
  const list = (...ids: string[]) => <FocusItemList items={ids.map((id) => item(id))} now={NOW} />
  const { rerender } = render(list('a', 'b', 'c'))
  screen.getByRole('button', { name }).focus()
  rerender(list('a', 'c'))
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('button', { name: name.replace('b', 'c') })))
})

test('a card remembers its list, and closing from it can be taken back', async () => {
  let stored = item('Call Dana')
  core.answer({
    workItems: {
      setState: (_, workItemState) => {
        stored = { ...stored, workItemState }
        return true
      },
      get: () => stored,
    },
  })
  const card = render(<AttentionQueuesCard storageKey="here" />)
  expect(screen.queryByText(/Nothing needs you/)).toBeNull()
  useWorkItemStore.setState({ items: [stored], loaded: true })
  await userEvent.click(screen.getByLabelText('Review'))
  screen.getByText('No reviews waiting.')
  card.unmount()
  render(<AttentionQueuesCard storageKey="here" />)
  screen.getByText('No reviews waiting.')
  await userEvent.click(screen.getByLabelText('To Do'))
  await userEvent.click(await screen.findByLabelText('Done: Call Dana'))
  await screen.findByText(/^Nothing to do\. Capture with (⌘K|Ctrl K)\.$/)
  await useUndoStore.getState().undo()
  await screen.findByText('Call Dana')
})

test('only what was changed is written', () => {
  const due = item('Write', {
    dueAt: day(13, 9, 30),
    assigneeIds: '["b","a"]',
    tags: 'x,y',
    meetStartAt: day(14, 8, 15),
    intentClass: 'to_meet',
  })
  const edits = readItemEdits(due)
  expect(itemPatch(due, edits)).toEqual({})
  expect(itemPatch(due, { ...edits, title: ' Write it ' })).toEqual({ title: 'Write it' })
  expect(itemPatch(due, { ...edits, dueDay: '2026-03-20', meetTime: '08:45', tags: ['x'] })).toEqual({
    dueAt: day(20, 9, 30),
    meetStartAt: day(14, 8, 45),
    tags: 'x',
  })
  expect(itemPatch(item('x'), { ...edits, title: 'x', dueDay: '2026-03-20', dueTime: '' })).toMatchObject({
    dueAt: dueOnDay(Date.parse(day(20))),
  })
  expect(itemPatch({ ...due, kind: 'task' }, { ...edits, tags: [], urgency: 'high', dueDay: '' })).toEqual({ dueAt: null })
})

test('the editor keeps what was typed until it is saved or given up', async () => {
  const closed = vi.fn()
  const update = vi.fn((_id: string, _patch: object): WorkItem | null => null)
  core.answer({ workItems: { updateFields: update } })
  useNodeStore.setState({ nodes: [node('Studio')] })
  render(<WorkItemDetailsDialog item={item('Write')} desks={[]} onClose={closed} />)
  const tags = screen.getByLabelText('Tags and mentions')
  await userEvent.type(tags, '#Big  Idea,@stu{Enter}')
  await userEvent.clear(screen.getByLabelText('Title'))
  await userEvent.click(screen.getByText('Save'))
  await screen.findByText('A task needs a title.')
  await userEvent.type(screen.getByLabelText('Title'), 'Write it')
  await userEvent.click(screen.getByText('Save'))
  await screen.findByText('That change could not be saved. Nothing was changed.')
  expect(update.mock.lastCall?.[1]).toEqual({
    title: 'Write it',
    tags: 'big idea',
    mentions: JSON.stringify([{ kind: 'desk', id: 'Studio', title: 'Studio' }]),
  })
  const asked = answer(null, '')
  await userEvent.click(screen.getByText('Cancel'))
  expect(asked).toEqual(['Discard your changes?'])
  expect(closed).not.toHaveBeenCalled()
  await userEvent.click(screen.getByText('Cancel'))
  await waitFor(() => expect(closed).toHaveBeenCalledWith(false))
})

test('what was changed in the editor waits while one is elsewhere, and nothing waits that was not changed', async () => {
  const open = (fields: Partial<WorkItem>) => render(<WorkItemDetailsDialog item={item('Paint', fields)} desks={[]} onClose={() => {}} />)
  const value = (name: string) => screen.getByLabelText<HTMLInputElement>(name).value
  open({ intentClass: 'to_meet' })
  await userEvent.type(screen.getByLabelText('Title'), ' it')
  await userEvent.type(screen.getByLabelText('Tags and mentions'), 'colours{Enter}')
  await userEvent.type(screen.getByLabelText('Due'), '2026-03-14')
  cleanup()
  open({ intentClass: 'to_meet' })
  expect(value('Title')).toBe('Paint it')
  cleanup()
  open({ intentClass: 'to_meet', title: 'Paint the hall' })
  expect([value('Title'), value('Due')]).toEqual(['Paint the hall', '2026-03-14'])
  screen.getByText('colours')
  cleanup()
  // A day that it was given elsewhere since is the newer one.
  open({ intentClass: 'to_meet', dueAt: '2026-03-20' })
  expect(value('Due')).toBe('2026-03-20')
  screen.getByText('colours')
})

test('a colleague’s task opens from a search with its present state, and it is said when it has gone', async () => {
  let theirs: WorkItem | null = item('Order chairs', { assigneeIds: '["ben"]' })
  core.answer({
    workItems: {
      get: () => theirs,
      setState: (_id: string, workItemState: WorkItem['workItemState']) => {
        theirs = theirs && { ...theirs, workItemState }
        return true
      },
    },
  })
  useWorkItemStore.setState({ items: [], loaded: true })
  render(<OpenItemDialog />)
  act(() => openFocusItem('Order chairs'))
  expect(await screen.findByRole('textbox', { name: 'Title' })).toHaveProperty('value', 'Order chairs')
  await act(() => useWorkItemStore.getState().setState('Order chairs', 'in_progress'))
  await screen.findByRole('button', { name: /In progress/ })
  theirs = null
  act(() => announceWorkItems())
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(useOpenItemStore.getState().itemId).toBeNull()
})

test('a changed title can be had back, and nothing else is undone for it', async () => {
  const update = vi.fn((_id: string, patch: object): WorkItem | null => ({ ...item('Write'), ...patch }))
  core.answer({ workItems: { updateFields: update } })
  const before = item('Write', { title: 'Write to the landlord' })
  await saveWorkItemEdits(before, { ...readItemEdits(before), title: 'Call him' })
  await useUndoStore.getState().undo()
  expect(update.mock.calls.map(([, patch]) => patch)).toEqual([{ title: 'Call him' }, { title: 'Write to the landlord' }])
})

test('what another device changes while the editor is open stays', async () => {
  const update = vi.fn((_id: string, _patch: object): WorkItem | null => null)
  core.answer({ workItems: { updateFields: update } })
  const editor = render(<WorkItemDetailsDialog item={item('Write')} desks={[]} onClose={() => {}} />)
  editor.rerender(<WorkItemDetailsDialog item={item('Write', { title: 'Write it', dueAt: day(13) })} desks={[]} onClose={() => {}} />)
  await userEvent.type(screen.getByLabelText('Notes'), 'soon')
  await userEvent.click(screen.getByText('Save'))
  await waitFor(() => expect(update.mock.lastCall?.[1]).toEqual({ notes: 'soon' }))
})

test('a meeting that moves keeps its room and what was planned for it', async () => {
  const booked = { id: 'block', meeting: { roomId: 'room', invitees: [], agenda: 'Colours' } } as unknown as TimeBlock
  core.answer({ timeBlocks: { update: () => booked, list: () => [] } })
  const meet = item('Paint', { intentClass: 'to_meet', meetStartAt: day(14, 9) })
  expect(await reserveMeetingOnCalendar(meet, { ...readItemEdits(meet), meetTime: '10:00' }, booked)).toBe('Calendar updated.')
  expect(core.argsOf('timeblocks:update')).toMatchObject([
    ['block', { startMs: Date.parse(day(14, 10)), meeting: { roomId: 'room', agenda: 'Colours' } }],
  ])
})

test('what is due when it takes place is due at its new time, unless another one was chosen', () => {
  const meet = item('Paint', { intentClass: 'to_meet', dueAt: day(14, 9) })
  const edits = readItemEdits(meet)
  expect(withDue(meet, edits, { meetDay: '2026-03-16' })).toEqual({ meetDay: '2026-03-16', dueDay: '2026-03-16' })
  expect(withDue(meet, { ...edits, dueDay: '2026-03-12' }, { meetDay: '2026-03-16' })).toEqual({ meetDay: '2026-03-16' })
  const reminded = item('Paint', { intentClass: 'to_meet', dueAt: day(13), meetStartAt: day(14, 9) })
  expect(withDue(reminded, readItemEdits(reminded), { meetTime: '11:00' })).toEqual({ meetTime: '11:00' })
})

test('a meeting has one name and one time, in Focus and on the calendar', async () => {
  const at = (date: number) => Date.parse(day(date, 9))
  const planned = (fields: Partial<TimeBlock> = {}) =>
    ({ id: 'block', taskId: 'paint', title: 'Paint', startMs: at(14), durationMin: 30, meeting: { invitees: [] }, ...fields }) as TimeBlock
  let block = planned()
  const meet = item('paint', { title: 'Paint', intentClass: 'to_meet', meetStartAt: day(14, 9), dueAt: day(14, 9) })
  let now = meet
  core.answer({
    timeBlocks: { list: () => [block], update: (_, patch) => (block = { ...block, ...patch }) },
    workItems: { updateFields: (_, patch) => (now = { ...now, ...patch } as WorkItem) },
  })
  useWorkItemStore.setState({ items: [meet], loaded: true })
  await saveWorkItemEdits(meet, { ...readItemEdits(meet), title: 'Paint the hall', meetDay: '2026-03-16' })
  await waitFor(() => expect(block).toMatchObject({ title: 'Paint the hall', startMs: at(16) }))
  await useUndoStore.getState().undo()
  await waitFor(() => expect(block).toMatchObject({ title: 'Paint', startMs: at(14) }))

  await changeItemOfBlock(planned(), planned({ startMs: at(18), title: 'Paint it' }))
  expect(now).toMatchObject({ title: 'Paint it', meetStartAt: day(18, 9), dueAt: day(18, 9) })
  // Due that day, at whatever hour.
  now = { ...now, meetStartAt: day(18), dueAt: day(18) }
  useWorkItemStore.setState({ items: [now] })
  await changeItemOfBlock(planned({ startMs: Date.parse(day(18)) }), planned({ startMs: at(19) }))
  expect(now).toMatchObject({ meetStartAt: day(19, 9), dueAt: day(18) })
  // What was moved there alone stays.
  block = planned({ startMs: at(20), title: 'Colours' })
  await saveWorkItemEdits(now, { ...readItemEdits(now), title: 'Paint', meetDay: '2026-03-16' })
  expect(core.argsOf('timeblocks:update')).toHaveLength(2)
})

test('a meeting is not booked again while the calendar cannot be read', async () => {
  core.answer({ timeBlocks: { list: () => Promise.reject(new Error('busy')), create: () => ({}) as TimeBlock } })
  render(<WorkItemDetailsDialog item={item('Paint', { intentClass: 'to_meet', meetStartAt: day(14, 9) })} desks={[]} onClose={() => {}} />)
  await userEvent.click(screen.getByText('Put it on the calendar'))
  expect(await screen.findByText('Your calendar could not be read. Try again.')).toBeTruthy()
  expect(core.argsOf('timeblocks:create')).toEqual([])
})

test('a desk counts what is awake on it', () => {
  const on = (id: string, snoozeUntil: number | null) => item(id, { parentId: 'desk', snoozeUntil })
  useWorkItemStore.setState({ items: [on('a', null), on('b', Date.now() - 1), on('c', Date.now() + 60_000)], loaded: true })
  const widget = { id: 'w', taskId: 'desk', kind: 'attention', title: '', content: '' } as Widget
  render(<AttentionWidget widget={widget} />)
  screen.getByText('This desk · 2')
})

test('the assistant is told what it needs to know about several items', () => {
  const nodes = new Map([['desk', node('desk', { title: 'Opening' })]])
  const items = [item('Write', { parentId: 'desk', dueAt: day(13), wiUrgency: 'high' }), item('Call')]
  expect(buildMultiItemPrompt(items, nodes).split('\n').slice(0, 4)).toEqual([
    'I want to get moving on these 2 items:',
    '',
    '- Write (Opening · due 13 Mar · High)',
    '- Call',
  ])
})

test('a shared desk is left or archived, never trashed', () => {
  const rows = (one: Node) =>
    buildNodeMenuItems(one, { onShare: () => {} }).flatMap((row) =>
      row.separator ? [] : [`${row.label}${row.disabled ? ` (${row.hint})` : ''}`],
    )
  const shared = rows(node('d', { sharedRootId: 'd', sharedFromHandle: 'ada' }))
  expect(shared.slice(-3)).toEqual(['Leave share', 'Archive for me', 'Move to Trash (Shared by @ada: leave or archive instead)'])
  expect(rows(node('r', { kind: 'folder', archived: true, isPlan: true }))).toEqual([
    'Open',
    'Add to Focus…',
    'Rename',
    'Details…',
    'Unarchive',
    'Share…',
    'Remove from Plans',
    'Chat about this room',
    'Ask OmbrixAssist',
    'Move to Trash',
  ])
})

test('archiving is one step back, and the change before it stays', async () => {
  const nodes = [node('a'), node('b', { sharedRootId: 'b' })]
  core.answer({
    nodes: {
      list: () => nodes,
      update: (id, patch) =>
        Object.assign(nodes.find((one) => one.id === id) as Node, patch) && ({ ...nodes.find((one) => one.id === id) } as Node),
    },
  })
  const archived = () => nodes.map((one) => one.archived)
  await useNodeStore.getState().refresh()
  await useNodeStore.getState().update('a', { title: 'Kiln' })
  await archiveNodes([...nodes], true)
  expect(archived()).toEqual([true, true])
  await useUndoStore.getState().undo()
  expect([...archived(), nodes[0]?.title]).toEqual([false, false, 'Kiln'])
  await useUndoStore.getState().redo()
  expect(archived()).toEqual([true, true])
})

test('deleting for good wants the name', async () => {
  const memory = { memoryRows: 0, chunkRows: 0, ledgerRows: 0, reviewPoints: 0 }
  core.answer({ nodes: { deletePermanent: () => ({ purgedNodes: 1, revived: 2, memory, nodeIds: ['d'], widgetIds: [] }) } })
  answer('Openin', '')
  expect(await deleteNodePermanently(node('d', { title: 'Opening' }))).toBe(false)
  expect(core.argsOf('nodes:deletePermanent')).toEqual([])
  const asked = answer(' opening', '')
  expect(await deleteNodePermanently(node('d', { title: 'Opening' }))).toBe(true)
  expect(asked[1]).toBe('“Opening” deleted permanently')
})

test.each([
  ['adds the person to a new group', [], true],
  ['leaves aside a group that others have joined', [{ id: 'crowd', name: privateGroupName('ada', 'bob'), memberCount: 3 }], true],
  ['moves nothing when the person cannot be added', [], false],
])('sharing with one person %s', async (_, groups, mayAdd) => {
  const move = vi.fn(async () => {})
  Object.assign(cloudEndpoints, { httpUrl: 'https://account.test' })
  useAccountStore.setState({ sessionToken: 'token', account: { id: 'me', email: 'ada@example.org' } })
  const members = [
    { accountId: 'me', handle: 'ada' },
    { accountId: 'you', handle: 'bob', name: 'Bob' },
  ]
  vi.stubGlobal('fetch', async (address: string, { method }: RequestInit) => {
    if (address.endsWith('/groups')) return Response.json(method === 'POST' ? { id: 'new' } : groups)
    if (address.includes('/groups/')) return Response.json({ ok: mayAdd })
    return Response.json({ members })
  })
  const asked = answer('__person__', 'bob', '')
  await shareNodeWithTeam({ name: 'Opening', kindLabel: 'desk', sharedOrgs: [{ id: 'org', name: 'Fern' }], move })
  expect(move.mock.calls).toEqual(mayAdd ? [['org', 'new']] : [])
  expect(asked.length).toBe(mayAdd ? 2 : 3)
})
