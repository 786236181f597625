import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DocumentMeta } from '../../../shared/records/document.ts'
import type { FileEntry } from '../../../shared/records/file.ts'
import type { Node } from '../../../shared/records/node.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { dueOnDay, momentText } from '../../../shared/workItems/due.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { formatTime } from '../lib/dates.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { listDesks } from '../lib/services/deskNodes.ts'
import { provideSharing } from '../lib/services/shareDialog.ts'
import { tellWatchers } from '../lib/storeKit/changeNotice.ts'
import { tellNodeChange } from '../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { recordUndo, useUndoStore } from '../lib/undo/undo.ts'
import { useMessagingStore } from '../messages/index.ts'
import { flattenItemTree } from '../workItems/index.ts'
import { duePillOf, inDeskBucket, sortDesks } from './allDesks/deskBuckets.ts'
import { AttentionSection } from './attention/AttentionSection.tsx'
import AttentionView from './attention/AttentionView.tsx'
import { ItemContextChips } from './attention/ItemContextChips.tsx'
import { dropItems, planDrop } from './attention/itemMoves.ts'
import { collectDueNudges, isMuted, muteNudge, setMutes, useMuteStore } from './attention/nudges.ts'
import DeskGallery from './DeskGallery.tsx'
import { countOpenItems, roomScope } from './DesksIndexView.tsx'
import { useWidgetCounts } from './deskWidgets.ts'
import { groupByMonth, groupItems, reorder } from './list/arrange.ts'
import { placeDropped } from './nodeList.tsx'
import RoomsIndexView from './RoomsIndexView.tsx'
import SharedIndexView from './shared/SharedIndexView.tsx'
import TrashView from './trash/TrashView.tsx'
import { deleteSelectedPermanently, describePurge } from './trash/trash.ts'

const NOW = new Date(2026, 2, 12, 9).getTime()
const at = (month: number, day: number, hour = 12) => new Date(2026, month - 1, day, hour).getTime()
const node = (id: string, fields: Partial<Node> = {}) =>
  ({
    id,
    kind: 'task',
    title: id,
    description: '',
    parentId: null,
    archived: false,
    status: 'open',
    priority: 3,
    importance: 3,
    sharedRootId: null,
    ...fields,
  }) as Node
const room = (id: string, fields: Partial<Node> = {}) => node(id, { kind: 'folder', ...fields })

let core: FakeCore
beforeEach(() => {
  localStorage.clear()
  // Without a layout nothing has a height, and a long list draws only what fits.
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(100)
  core = answerCalls({
    shares: { listAll: () => [] },
    widgets: { listByTask: () => [], countsByTask: () => ({}) },
    nodes: { list: () => [], move: (id) => node(id), delete: (id) => [id] },
    workItems: { list: () => [] },
  })
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  useNodeStore.setState({ nodes: [] })
})

test('a drop puts a thing behind a later one and before an earlier one', () => {
  const ids = ['1', '2', '3', '4', '5']
  const cases: [moved: string, target: string, after: string | null][] = [
    ['3', '1', '31245'],
    ['1', '3', '23145'],
    ['5', '5', null],
    ['gone', '1', null],
  ]
  for (const [moved, target, after] of cases) expect(reorder(ids, moved, target)?.join('') ?? null).toBe(after)
})

test('months and groups stand in their order, things without a date last', () => {
  const dates: Record<string, number | null> = { a: at(3, 31, 23), b: null, c: at(4, 1, 0), d: at(3, 2) }
  const months = groupByMonth(Object.keys(dates), (id) => dates[id] ?? null)
  expect(months.map(({ items }) => items.join(''))).toEqual(['c', 'ad', 'b'])
  expect(months.at(-1)?.label).toBe('No date')
  const group = { key: 'k', label: '', groupOf: (word: string) => ({ id: word[0] ?? '', label: word[0] ?? '', order: word < 'm' ? 1 : 0 }) }
  expect(groupItems(['bee', 'ant', 'zebra', 'bat'], group).map(({ items }) => items.join())).toEqual(['zebra', 'ant', 'bee,bat'])
})

test.each(['Open', 'Due today'])('Focus shows the way to what is snoozed: %s', async (filter) => {
  const item = { id: 'w', kind: 'work_item', title: 'Call the electrician', workItemState: 'open', dueAt: new Date().toISOString() }
  useWorkItemStore.setState({ loaded: true, items: [{ ...item, snoozeUntil: Date.now() + 600_000 } as WorkItem] })
  render(<AttentionView />)
  await userEvent.click(screen.getByText(filter))
  expect(screen.queryByText('Call the electrician')).toBeNull()
  await userEvent.click(screen.getByText('1 snoozed'))
  screen.getByText('Call the electrician')
})

test('a desk that an item mentions has its name of now', () => {
  const mentions = JSON.stringify([{ kind: 'desk', id: 'd', title: 'Money' }])
  const nodes = new Map([['d', node('d', { title: 'Budget' })]])
  render(<ItemContextChips item={{ id: 'w', mentions } as WorkItem} now={NOW} nodes={nodes} inDesk={false} tag={null} onTag={() => {}} />)
  screen.getByText('Budget')
})

test('an hour that was named can be read, and none where only a day was', () => {
  const chips = (dueAt: string) => (
    <ItemContextChips item={{ id: 'w', dueAt } as WorkItem} now={NOW} nodes={new Map()} inDesk={false} tag={null} onTag={() => {}} />
  )
  const ten = at(3, 17, 10)
  const { container, rerender } = render(chips(momentText(ten)))
  expect(container.textContent).toContain(formatTime(ten))
  rerender(chips(dueOnDay(ten)))
  expect(container.querySelector('span span')).toBeNull()
})

test('only the dragged one moves, within its own room', async () => {
  useNodeStore.setState({ nodes: [node('a', { parentId: 'r' }), node('b', { parentId: 's' }), node('c', { parentId: 'r' })] })
  placeDropped(['a', 'b', 'c'], 'a')
  placeDropped(['a', 'c', 'b'], 'c')
  await waitFor(() =>
    expect(core.argsOf('nodes:move').map((args) => args.slice(0, 3))).toEqual([
      ['a', 'r', 'c'],
      ['c', 'r', null],
    ]),
  )
})

test('a room shows the desks of the rooms in it, and what is open on them', () => {
  const nodes = [
    room('r'),
    room('s', { parentId: 'r', archived: true }),
    room('t', { parentId: 's' }),
    room('other'),
    node('d', { parentId: 'r' }),
  ]
  expect([...roomScope(nodes, 'r')]).toEqual(['r', 's', 't'])
  const item = (workItemState: string, dueAt: number | null) => ({ parentId: 'd', workItemState, dueAt }) as unknown as WorkItem
  const counts = countOpenItems([item('open', at(3, 13)), item('waiting', at(3, 20)), item('open', null), item('archived', at(3, 12))], NOW)
  expect(counts.get('d')).toEqual({ open: 3, due: 1 })
})

test('what a search hides leaves the selection, and no action reaches it', async () => {
  useNodeStore.setState({ nodes: [room('Kiln'), room('Garden')], refresh: async () => {} })
  const user = userEvent.setup()
  render(<RoomsIndexView />)
  await user.click(screen.getByRole('button', { name: 'Select' }))
  await user.click(screen.getByRole('button', { name: 'Select all' }))
  await user.type(screen.getByRole('searchbox'), 'gard')
  expect(screen.getByText('1 selected')).toBeTruthy()
  await user.click(screen.getByRole('button', { name: 'Move to Trash' }))
  await waitFor(() => expect(usePromptStore.getState().req?.title).toBe('Move 1 item to Trash?'))
  usePromptStore.getState().settle('')
  await waitFor(() => expect(core.argsOf('nodes:delete').map(([id]) => id)).toEqual(['Garden']))
  await user.clear(screen.getByRole('searchbox'))
  expect(screen.queryByText(/selected/)).toBeNull()
  expect(screen.getByText('1 item')).toBeTruthy()
})

test('whoever comes back to a list of archived rooms that is empty sees the others', async () => {
  localStorage.setItem('rooms-index.archived', '1')
  useNodeStore.setState({ nodes: [room('Kiln', { archived: true })], loaded: true, refresh: async () => {} })
  const { unmount } = render(<RoomsIndexView />)
  expect(screen.getByText('Archived rooms')).toBeTruthy()
  act(() => useNodeStore.setState({ nodes: [room('Kiln')] }))
  expect(screen.getByText(/^No room is archived/)).toBeTruthy()
  unmount()
  render(<RoomsIndexView />)
  expect(screen.getByText('All rooms')).toBeTruthy()
})

test('a desk is in the lists its due day and status call for', () => {
  const cases: [Partial<Node>, buckets: string, pill: string | undefined][] = [
    [{ dueDate: at(3, 11) }, 'today overdue open', '1d late'],
    [{ dueDate: at(3, 12, 8) }, 'today overdue open', 'today'],
    [{ dueDate: at(3, 12, 23) }, 'today open', 'today'],
    [{ dueDate: at(3, 13, 1) }, 'upcoming open', 'tomorrow'],
    [{ dueDate: at(3, 20) }, 'open', new Date(at(3, 20)).toLocaleDateString(undefined, { month: 'short', day: 'numeric' })],
    [{ status: 'in_progress' }, 'today open', undefined],
    [{ status: 'parked', dueDate: at(3, 11) }, '', '1d late'],
    [{ status: 'done' }, 'done', undefined],
  ]
  for (const [fields, buckets, pill] of cases) {
    const desk = node('d', fields)
    const found = (['today', 'overdue', 'upcoming', 'open', 'done'] as const).filter((bucket) => inDeskBucket(desk, bucket, NOW))
    expect([found.join(' '), duePillOf(desk.dueDate, NOW)?.text]).toEqual([buckets, pill])
  }
  expect(listDesks([node('d'), node('focus task', { parentId: 'd' }), room('r')]).map(({ id }) => id)).toEqual(['d'])
})

test('desks are sorted by what is late, due and heavy, or by what the energy allows', () => {
  const desks = [
    node('light', { priority: 1, importance: 1 }),
    node('heavy', { priority: 5, importance: 5 }),
    node('soon', { dueDate: at(3, 14) }),
    node('late', { dueDate: at(3, 1) }),
  ]
  const order = (...args: [Parameters<typeof sortDesks>[1], Parameters<typeof sortDesks>[3]?]) =>
    sortDesks(desks, args[0], NOW, args[1])
      .map(({ id }) => id)
      .join()
  expect(order('smart')).toBe('late,soon,heavy,light')
  expect(order('energy')).toBe(order('smart'))
  expect(order('energy', 'low')).toBe('light,late,soon,heavy')
  expect(order('alpha')).toBe('heavy,late,light,soon')
})

test('deleting for good wants the word, goes on after a failure, and tells what became of it', async () => {
  core.answer({
    nodes: {
      deletePermanent: (id) => {
        if (id === 'b') throw new Error('locked')
        return { nodeIds: [id], widgetIds: [], purgedNodes: 1, revived: 1, memory: {} as never }
      },
    },
  })
  /** Answers the questions that come, and gives what they said. */
  const run = async (...answers: (string | null)[]) => {
    const asked: string[] = []
    const stop = usePromptStore.subscribe(({ req }, before) => {
      if (!req || req === before.req) return
      asked.push(`${req.title} ${req.alertOnly ? req.label : ''}`.trim())
      queueMicrotask(() => usePromptStore.getState().settle(answers.shift() ?? null))
    })
    const deleted = await deleteSelectedPermanently(['a', 'b', 'c'])
    stop()
    return [deleted, ...asked.slice(1)]
  }
  expect(await run(null)).toEqual([false])
  expect(await run('DELET')).toEqual([false, 'Nothing was deleted Type DELETE exactly to confirm a bulk permanent delete.'])
  expect(core.argsOf('nodes:delete-permanent')).toEqual([])
  const nothing = async () => {}
  recordUndo({ label: 'Delete 3 items', trashed: ['a', 'b', 'c'], undo: nothing, redo: nothing })
  expect(await run('delete ')).toEqual([
    true,
    'Permanent delete finished 2 tasks were preserved and moved to Focus. 1 item could not be deleted.',
  ])
  expect(useUndoStore.getState().past.at(-1)?.trashed).toEqual(['b'])
  expect([at(3, 12, 20), at(3, 13, 1), at(3, 19)].map((time) => describePurge(time, NOW))).toEqual([
    'Deleted for good today',
    'Deleted for good tomorrow',
    'Deleted for good in 7 days',
  ])
})

test('desks and plans that are due remind, until they are muted', async () => {
  const nodes = [
    room('fair', { isPlan: true, dueDate: at(3, 19) }),
    room('hall', { parentId: 'fair' }),
    node('stand', { parentId: 'hall', dueDate: at(3, 14) }),
    node('late', { dueDate: at(2, 1) }),
    node('task of late', { parentId: 'late', dueDate: at(3, 12) }),
    node('far', { dueDate: at(3, 20) }),
    node('parked', { status: 'parked', dueDate: at(3, 12) }),
    node('a', { dueDate: at(3, 15) }),
    node('b', { dueDate: at(3, 16) }),
  ]
  const nudges = collectDueNudges(nodes, NOW)
  expect(nudges.map(({ key }) => key)).toEqual(['desk-due:late', 'plan-due:stand', 'desk-due:a', 'desk-due:b', 'plan-due:fair'])
  expect(nudges[1]?.line).toBe('Due in 2 days · fair')
  const left = () => nudges.filter((nudge) => !isMuted(nudge, useMuteStore.getState().mutes)).map(({ id }) => id)
  setMutes([])
  const desks = nudges.filter(({ kind }) => kind === 'desk-due')
  for (const nudge of desks.slice(0, 2)) await muteNudge(nudge)
  expect(left()).toEqual(['stand', 'b', 'fair'])
  // The third one asks about all of them; giving no answer still mutes this one.
  const third = desks[2] && muteNudge(desks[2])
  expect(usePromptStore.getState().req?.title).toBe('Quiet this whole source?')
  usePromptStore.getState().settle(null)
  await third
  expect(left()).toEqual(['stand', 'fair'])
})

test('an item dropped on another one belongs below it, and Undo lets it go again', async () => {
  const item = (id: string) => ({ id, title: id, intentClass: 'to_do', groupId: null, sortOrder: 0, workItemState: 'open' }) as WorkItem
  const items = [item('pack'), item('boxes')]
  useWorkItemStore.setState({ items })
  core.answer({ workItems: { updateFields: (id, patch) => ({ ...item(id), ...patch }) as WorkItem, list: () => items } })
  const rows = flattenItemTree(items, () => 0)
  await dropItems({ ids: ['boxes'], queue: 'to_do', rows, onto: { id: 'pack', position: 'into' } })
  const written = () => core.argsOf('workItems:updateFields').filter(([id]) => id === 'boxes')
  expect(written().at(-1)?.[1]).toMatchObject({ groupId: 'pack' })
  await useUndoStore.getState().undo()
  expect(written().at(-1)?.[1]).toMatchObject({ groupId: null })
  // Nothing is written for a drop on itself.
  expect(planDrop({ ids: ['pack'], queue: 'to_do', rows, onto: { id: 'pack', position: 'into' } })).toEqual([])
})

test('an item that is given another place leaves the order under a desk as it was', () => {
  const item = (id: string, parentId: string | null) =>
    ({ id, title: id, intentClass: 'to_do', groupId: null, sortOrder: 0, parentId, kind: 'work_item' }) as WorkItem
  const items = [item('call', null), item('food', null), item('chapter', 'novel'), item('invoice', 'novel')]
  useWorkItemStore.setState({ items })
  const rows = flattenItemTree(items, () => 0)
  const move = planDrop({ ids: ['food'], queue: 'to_do', rows, onto: { id: 'call', position: 'before' } })
  expect(move.map(({ id, sortOrder }) => [id, sortOrder])).toEqual([
    ['food', 1],
    ['call', 2],
  ])
})

test('a task held over its own row is not taken to the end of the list, and one from another list is', () => {
  const item = (id: string, intentClass: string) => ({ id, title: id, intentClass, groupId: null, sortOrder: 0 }) as WorkItem
  const items = [item('pack', 'to_do'), item('boxes', 'to_do')]
  useWorkItemStore.setState({ items: [...items, item('read', 'to_know')] })
  const isTaken = (dragged: string, over: string) => {
    const view = {
      byQueue: true,
      now: NOW,
      nodes: new Map(),
      folded: new Set<string>(),
      onFold() {},
      drawItem: ({ title }: WorkItem) => title,
    }
    render(<AttentionSection section={{ queue: 'to_do', label: 'To Do', items }} dragged={[dragged]} {...view} />)
    const isLeft = fireEvent.dragOver(screen.getByText(over))
    cleanup()
    return !isLeft
  }
  expect([isTaken('pack', 'pack'), isTaken('pack', 'boxes'), isTaken('read', 'pack')]).toEqual([false, true, true])
})

test('a trash that could not be read is not called empty, and nothing in it is counted twice', async () => {
  const filed = { id: 'entry', kind: 'doc', docId: 'letter', name: 'Letter' } as FileEntry
  core.answer({
    nodes: { listTrash: () => [] },
    fileManager: { listTrashed: () => [filed] },
    documents: { listTrashed: () => [{ id: 'letter' }, { id: 'loose' }] as DocumentMeta[] },
  })
  const rows = async () => (await screen.findByRole('list', { name: 'Also in the Trash' })).textContent
  render(<TrashView />)
  expect(await rows()).toMatch(/Notes and files1.*Documents1/)
  cleanup()
  core.answer({
    fileManager: {
      listTrashed: () => {
        throw new Error('locked')
      },
    },
    documents: { listTrashed: () => [] },
  })
  render(<TrashView />)
  expect(await rows()).toContain('Could not be read')
  expect(screen.queryByText('Trash is empty')).toBeNull()
})

test('among the desks a room says how many desks are in it, not that nothing lies on it', async () => {
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(800)
  useNodeStore.setState({
    nodes: [room('Kiln'), node('a', { parentId: 'Kiln' }), node('b', { parentId: 'Kiln' }), room('Attic')],
    loaded: true,
  })
  render(<DeskGallery />)
  const cards = await screen.findAllByRole('article')
  expect(cards.map(({ textContent }) => textContent)).toEqual([expect.stringContaining('2 desks'), expect.stringContaining('empty')])
})

test('a desk that another computer has added to is counted anew', async () => {
  let things = 4
  core.answer({ widgets: { countsByTask: () => ({ flat: things }) } })
  const { result } = renderHook(() => useWidgetCounts(['flat']))
  await waitFor(() => expect(result.current).toEqual({ flat: 4 }))
  things = 9
  tellWatchers()
  await waitFor(() => expect(result.current).toEqual({ flat: 9 }))
})

test('what somebody shared by link is called by its name', async () => {
  const shared = (id: string, kind: string, snapshot: object) => ({ id, kind, snapshot, fromHandle: 'ada', scope: 'copy' })
  core.answer({
    shares: {
      inbox: () => [
        shared('a', 'task', { kind: 'task', task: { title: 'Spring market', widgets: [] } }),
        shared('b', 'folder', { kind: 'folder', folder: { title: 'Mill Lane' }, tasks: [] }),
        // As a meeting sends its desk along.
        shared('c', 'folder', { kind: 'task', task: { title: 'Winter parcels', widgets: [] } }),
      ],
    },
  } as never)
  render(<SharedIndexView />)
  expect(await screen.findByRole('heading', { name: 'Spring market' })).toBeTruthy()
  expect(screen.getByRole('heading', { name: 'Mill Lane' })).toBeTruthy()
  const desk = screen.getByRole('heading', { name: 'Winter parcels' })
  expect(desk.nextElementSibling?.textContent).toMatch(/^Desk · from ada/)
})

test('a link that was sent to somebody stands under "Shared with me" without a look into the inbox', async () => {
  core.answer({ shares: { inbox: () => [] } } as never)
  const accept = vi.fn(async () => ({}) as never)
  provideSharing({ openDialog: () => {}, accept })
  const item = { kind: 'share', id: 'token', title: 'Spring market', preview: '', ts: 1, unread: 0 } as const
  useMessagingStore.setState({ inboxItems: [], refreshInbox: async () => useMessagingStore.setState({ inboxItems: [item] }) })
  render(<SharedIndexView />)
  await waitFor(() => expect(accept).toHaveBeenCalledWith('token'))
})

test('no action in the Trash reaches what a search hides', async () => {
  const trashed = Array.from({ length: 25 }, (_, at) => ({
    id: `t${at}`,
    title: at === 3 ? 'Kiln plan' : `Desk ${at}`,
    kind: 'task' as const,
    trashedAt: NOW,
    purgeAt: NOW,
  }))
  core.answer({ nodes: { listTrash: () => trashed }, fileManager: { listTrashed: () => [] }, documents: { listTrashed: () => [] } })
  const user = userEvent.setup()
  render(<TrashView />)
  await user.click(await screen.findByRole('button', { name: 'Select' }))
  await user.click(screen.getByRole('button', { name: 'Select all' }))
  expect(screen.getByText('25 selected')).toBeTruthy()
  await user.type(screen.getByRole('searchbox'), 'kiln')
  expect(screen.getByText('0 selected')).toBeTruthy()
  await user.click(screen.getByRole('button', { name: 'Select all' }))
  expect(screen.getByText('1 selected')).toBeTruthy()

  // Undo brings back what it has thrown away, on this screen too.
  core.answer({ nodes: { listTrash: () => [] } })
  act(() => tellNodeChange({ type: 'restored', ids: trashed.map(({ id }) => id) }))
  await screen.findByText('Trash is empty')
})
