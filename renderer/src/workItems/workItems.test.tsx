/*
 * Tests the work items from the stores down to the small parsers, against a fake core that keeps
 * its items in a plain array. A test usually puts items in with show, acts through the real
 * stores, and then reads the result from the array or from the calls that the core recorded. The
 * questions that the code asks on the way are answered by a helper that listens to the prompt
 * store. Since the stores are shared by all tests, they are emptied after each one.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../shared/records/node.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { conversationLink, parseConversationLink } from '../../../shared/workItems/conversationLink.ts'
import { wasClosed } from '../../../shared/workItems/lists.ts'
import { parseMentions } from '../../../shared/workItems/mentions.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { tellNodeChange } from '../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { taskPatchFromItemFields, useWorkItemStore } from '../lib/stores/workItems.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import CompletionToast from './CompletionToast.tsx'
import { closeTask } from './closeTask.ts'
import { buildWeeklyCompletionLines, COMPLETION_OFFER_WINDOW_MS, useCompletionOfferStore } from './completionOffers.ts'
import { parseFocusCapture } from './focusCapture.ts'
import { type DropPosition, flattenItemTree, planItemMove, planItemsMove, planItemsToQueue } from './itemTree.ts'
import { formatDayTimeRange, getMeetingProviderLabel } from './meeting.ts'
import { recordMade } from './stateUndo.ts'

/**
 * An open item at the top level that was never dragged, titled by its id. The cast allows leaving
 * out fields that a test does not need.
 */
const item = (id: string, fields: Partial<WorkItem> = {}): WorkItem =>
  ({
    id,
    kind: 'work_item',
    title: id,
    parentId: null,
    groupId: null,
    sortOrder: 0,
    intentClass: 'to_do',
    workItemState: 'open',
    createdAt: 0,
    updatedAt: 0,
    ...fields,
  }) as WorkItem

/**
 * What the core holds. Changes replace the array and the item instead of writing into them, so a
 * list kept from before still shows the old states.
 */
let stored: WorkItem[]
let core: FakeCore
beforeEach(() => {
  stored = []
  const change = (id: string, fields: Partial<WorkItem>) => {
    stored = stored.map((one) => (one.id === id ? { ...one, ...fields } : one))
    return stored.find((one) => one.id === id) ?? null
  }
  // The least that the stores need to run. Single tests replace answers by core.answer.
  core = answerCalls({
    workItems: {
      list: () => stored,
      get: (id) => stored.find((one) => one.id === id) ?? null,
      setState: (id, workItemState) => change(id, { workItemState }) !== null,
      updateFields: (id, patch) => change(id, patch as Partial<WorkItem>),
    },
    signals: {
      record: (signal) => ({ id: 'signal', targetKind: null, targetRef: null, payload: null, occurredAt: 1, ...signal }),
      // No signal has led to an offer yet, so a test gets one unless it answers differently.
      matchState: () => null,
      markPrompted: () => undefined,
      outcome: () => undefined,
    },
    nodes: { list: () => [], update: () => null },
  })
})
// The stores live as long as the module, so what is left here would leak into the next test. Real
// timers come back for the same reason.
afterEach(() => {
  cleanup()
  useCompletionOfferStore.setState({ offer: null })
  useWorkItemStore.setState({ items: [], loaded: false })
  useNodeStore.setState({ nodes: [] })
  vi.useRealTimers()
})
/**
 * Fills the core and lets the store read it, as at a start. Await it, or the store still has the
 * old items.
 */
const show = (...items: WorkItem[]) => {
  stored = items
  return useWorkItemStore.getState().refresh()
}
/**
 * Read from the core, not from the store, so it shows what was really written.
 */
const states = () => Object.fromEntries(stored.map(({ id, workItemState }) => [id, workItemState]))
/** Answers the coming questions in order, and gives their titles. */
function answer(...values: (string | null)[]): string[] {
  // Filled as the questions come, so it is still empty when answer returns. Read it after the
  // action.
  const asked: string[] = []
  const end = usePromptStore.subscribe(({ req, settle }) => {
    if (!req) return
    asked.push(`${req.title} ${req.label}`)
    // Stops listening after the last answer, so that a later call of answer does not reply twice.
    if (asked.length >= values.length) end()
    // Answers after the store has finished telling its listeners about the question, not in the
    // middle of it.
    queueMicrotask(() => settle(values[asked.length - 1] ?? null))
  })
  return asked
}

test('a list that was asked for before a change never takes the change back', async () => {
  await show(item('a'))
  // Holds the resolver of the slow read, so the test decides when the old list arrives.
  let sendOld = (_: WorkItem[]) => {}
  const old = stored
  core.answer({ workItems: { list: () => new Promise<WorkItem[]>((done) => (sendOld = done)) as never } })
  const reading = useWorkItemStore.getState().refresh()
  await useWorkItemStore.getState().setState('a', 'completed')
  core.answer({ workItems: { list: () => stored } })
  // The old list, with the item still open, arrives after the change was written. It must not win
  // over it.
  sendOld(old)
  await reading
  expect(useWorkItemStore.getState().items).toMatchObject([{ id: 'a', workItemState: 'completed' }])
  // A read that fails keeps the items that are there.
  core.answer({ workItems: { list: () => Promise.reject(new Error('gone')) as never } })
  await useWorkItemStore.getState().refresh()
  expect(useWorkItemStore.getState()).toMatchObject({ loaded: true, items: [{ id: 'a' }] })
})

test('a task of a desk that is closed in Focus is closed in the tree too, where the lists of its desk read it', async () => {
  await show(item('a', { kind: 'task' }))
  useNodeStore.setState({ nodes: [{ id: 'a', kind: 'task', status: 'open' } as Node] })
  // Only the core knows that the node is done. The node store can show it only by getting the news
  // after the state was set, hence the wait.
  core.answer({ nodes: { list: () => [{ id: 'a', kind: 'task', status: 'done' } as Node] } })
  await useWorkItemStore.getState().setState('a', 'completed')
  await waitFor(() => expect(useNodeStore.getState().nodes).toMatchObject([{ status: 'done' }]))
})

test('a focus task takes only what a task has', () => {
  // The title is trimmed, cleared notes become an empty description, and the assignees are sorted
  // into a JSON text.
  expect(taskPatchFromItemFields({ title: ' Walk ', notes: null, assigneeIds: ['b', 'a'] })).toEqual({
    title: 'Walk',
    description: '',
    assigneeIds: '["a","b"]',
  })
  // One field that a task does not have refuses the whole patch, the title included.
  expect(taskPatchFromItemFields({ title: 'Walk', tags: 'x' })).toBeNull()
})

// a ─ b ─ c, d ─ e, f
const family = [item('a', { sortOrder: 1 }), item('b', { groupId: 'a' }), item('c', { groupId: 'b' }), item('d', { sortOrder: 2 })]
family.push(item('e', { groupId: 'd' }), item('f'))

test('groups are laid out below their leaders, circles too', () => {
  // Draws a row as one dash per level, the id, and the number of descendants unless it is 0.
  const drawn = (items: WorkItem[]) =>
    flattenItemTree(items, () => 0).map((row) => `${'-'.repeat(row.depth)}${row.item.id}${row.descendants || ''}`)
  expect(drawn(family)).toEqual(['a2', '-b1', '--c', 'd1', '-e', 'f'])
  // z comes first because nobody leads it. x and y lead each other, so neither is at the top; they
  // are added afterwards, starting with x.
  expect(drawn([item('x', { groupId: 'y' }), item('y', { groupId: 'x' }), item('z')])).toEqual(['z', 'x1', '-y'])
})

// The limit is three levels. d brings e along and so is two high: into b it would need four,
// beside b exactly three. c is on the third level, so nothing goes into it. a cannot go below
// itself, nor beside itself.
test.each<[moved: string, position: DropPosition, target: string, leader: string | null | 'refused']>([
  ['f', 'into', 'b', 'b'],
  ['f', 'into', 'c', 'refused'],
  ['d', 'into', 'b', 'refused'],
  ['d', 'after', 'b', 'a'],
  ['d', 'after', 'c', 'refused'],
  ['a', 'into', 'b', 'refused'],
  ['a', 'before', 'a', 'refused'],
  ['e', 'before', 'a', null],
])('%s dropped %s %s', (moved, position, target, leader) => {
  const rows = flattenItemTree(family, () => 0)
  const one = family.find(({ id }) => id === moved) as WorkItem
  const patches = planItemMove(one, target, position, rows)
  const patch = patches.find(({ id }) => id === moved)
  // An empty plan means refused. A patch without groupId leaves the leader as it was, so the old
  // one is compared.
  expect(patches.length ? (patch?.groupId === undefined ? one.groupId : patch.groupId) : 'refused').toBe(leader)
})

test('a selection moves as one block, and its members change the queue with it', () => {
  const rows = flattenItemTree(family, () => 0)
  // e is under d, so only d moves, to the front. e keeps its leader and gets its number from its
  // place in the list, but the queue comes along from d. The others are just renumbered.
  expect(planItemsMove(['e', 'd'], 'a', 'before', rows, 'to_know')).toEqual([
    { id: 'd', sortOrder: 1, groupId: null, intentClass: 'to_know' },
    { id: 'a', sortOrder: 2 },
    { id: 'b', sortOrder: 3 },
    { id: 'c', sortOrder: 4 },
    { id: 'e', sortOrder: 5, intentClass: 'to_know' },
    { id: 'f', sortOrder: 6 },
  ])
  // Two rows stand in the queue already, so d gets 3 and f gets 4. e follows its leader without a
  // number of its own.
  expect(planItemsToQueue(['d', 'e', 'f'], 'to_know', rows.slice(0, 2), family)).toEqual([
    { id: 'd', groupId: null, sortOrder: 3, intentClass: 'to_know' },
    { id: 'e', intentClass: 'to_know' },
    { id: 'f', groupId: null, sortOrder: 4, intentClass: 'to_know' },
  ])
})

test('closing asks about subtasks and about the desk on which nothing is left', async () => {
  const desk = { id: 'desk', kind: 'task', title: 'Opening', status: 'open', parentId: null } as Node
  useNodeStore.setState({ nodes: [desk] })
  core.answer({ nodes: { update: () => desk } })
  // know is in another queue, so it closes with another state than its leader. lost is in the
  // group too but detached, and must be neither counted nor closed.
  const all = [
    item('lead', { parentId: 'desk' }),
    item('know', { groupId: 'lead', intentClass: 'to_know', parentId: 'desk' }),
    item('lost', { groupId: 'lead', detachedFromId: 'x' }),
  ]
  const close = () => closeTask(all[0] as WorkItem, 'completed')
  await show(...all)
  // Nothing has been asked at this point; the call only prepares the answer to the next question.
  expect(answer('cancel')).toEqual([])
  await close()
  // Cancelling leaves the leader open too.
  expect(states()).toEqual({ lead: 'open', know: 'open', lost: 'open' })
  // One answer is enough: know stays open on the desk, so the desk is not asked about.
  answer('one')
  await close()
  expect(states()).toEqual({ lead: 'completed', know: 'open', lost: 'open' })
  await show(...all)
  // With everything closed the second question follows, about the desk.
  const asked = answer('all', 'done')
  await close()
  expect(states()).toEqual({ lead: 'completed', know: 'acknowledged', lost: 'open' })
  expect(asked).toEqual(['Close its subtasks too? “lead” still has 1 open subtask.', 'Desk complete? Everything on “Opening” is closed.'])
  expect(core.argsOf('nodes:update')).toEqual([['desk', { status: 'done' }]])
  // From wherever it was closed.
  await useUndoStore.getState().undo()
  expect(states()).toEqual({ lead: 'open', know: 'open', lost: 'open' })
  // Undoing opens the desk again together with the items. Only the first two arguments matter
  // here.
  expect(core.argsOf('nodes:update').at(-1)?.slice(0, 2)).toEqual(['desk', { status: 'open' }])
})

test('the steps of a task are asked about, and what stands below them', async () => {
  const step = { kind: 'task', parentId: 'trip' } as const
  // socks is below pack and not directly below trip, yet it counts. other has no connection and
  // must stay open.
  await show(item('trip', { kind: 'task', parentId: 'desk' }), item('pack', step), item('socks', { parentId: 'pack' }), item('other'))
  const asked = answer('all')
  await closeTask(stored[0] as WorkItem, 'completed')
  expect(asked[0]).toBe('Close its subtasks too? “trip” still has 2 open subtasks.')
  expect(states()).toEqual({ trip: 'completed', pack: 'completed', socks: 'completed', other: 'open' })
})

test('a capture that was taken back is none of what was closed, a thought neither', async () => {
  // idea belongs to the queue whose items are closed by dismissing, so taking it back needs a
  // different state from call. Neither may count as closed.
  await show(item('idea', { intentClass: 'to_remember' }), item('call'))
  recordMade(['idea', 'call'], { label: 'Add both' })
  await useUndoStore.getState().undo()
  expect(useWorkItemStore.getState().items.filter(wasClosed)).toEqual([])
  await useUndoStore.getState().redo()
  expect(states()).toEqual({ idea: 'open', call: 'open' })
})

test('notes taken back where the task stands on a desk are taken back in Focus too', async () => {
  await show(item('a', { kind: 'task', description: 'Pencil only' }))
  // The core changes behind the back of the item store, which learns of it only through the node
  // change told next.
  stored = [item('a', { kind: 'task', description: '' })]
  tellNodeChange({ type: 'updated', id: 'a', patch: { description: '' } })
  await waitFor(() => expect(useWorkItemStore.getState().items[0]?.description).toBe(''))
})

test('a finished session offers once to close its item', async () => {
  const { observe } = useCompletionOfferStore.getState()
  const session = { kind: 'focus_finished', targetRef: 'a' }
  await show(item('a', { title: 'Write', intentClass: 'to_respond' }))
  render(
    <>
      <input aria-label="elsewhere" />
      <CompletionToast />
    </>,
  )
  await observe(session)
  await screen.findByText('Responded: “Write”?')
  // Enter and Escape typed into a field belong to that field and must not answer the toast.
  await userEvent.type(screen.getByLabelText('elsewhere'), 'x{Enter}{Escape}')
  expect(screen.queryByTestId('completion-toast')).not.toBeNull()
  // With no field in focus, Enter accepts the offer.
  screen.getByLabelText('elsewhere').blur()
  await userEvent.keyboard('{Enter}')
  // An item of this queue closes as answered, not as completed, and the toast above names it to
  // match.
  await waitFor(() => expect(states()).toEqual({ a: 'answered' }))
  expect(core.argsOf('signals:outcome')).toEqual([['signal', 'a', 'completed']])

  await show(item('a'))
  // The same signal has already led to an offer for this item, so there is no second one.
  core.answer({ signals: { matchState: () => ({ promptedAt: 1, outcome: null }) } })
  await observe(session)
  expect(useCompletionOfferStore.getState().offer).toBeNull()
})

test('an offer left alone goes by itself', async () => {
  // Set before the offer is made, so that its timer is a fake one and can be moved forward.
  vi.useFakeTimers()
  // Both items come from the same chat. The one made later is offered.
  await show(item('old', { sourceType: 'chat', sourceRef: 'talk' }), item('new', { sourceType: 'chat', sourceRef: 'talk', createdAt: 5 }))
  await useCompletionOfferStore.getState().observe({ kind: 'chat_message_sent', targetRef: 'talk' })
  expect(useCompletionOfferStore.getState().offer?.itemId).toBe('new')
  // When the time is up the outcome is recorded as ignored, without any click.
  vi.advanceTimersByTime(COMPLETION_OFFER_WINDOW_MS)
  expect(core.argsOf('signals:outcome')).toEqual([['signal', 'new', 'ignored']])
  // Whoever writes on in that chat is not asked again after each message.
  const first = { id: 'first', kind: 'chat_message_sent', targetRef: 'talk' }
  // The new message is another signal, but an earlier one from the same chat was already offered
  // and ignored.
  core.answer({
    signals: { list: () => [first] as never, matchState: (id) => (id === 'first' ? { promptedAt: 1, outcome: 'ignored' } : null) },
  })
  await useCompletionOfferStore.getState().observe({ kind: 'chat_message_sent', targetRef: 'talk' })
  expect(useCompletionOfferStore.getState().offer).toBeNull()
  // Finished focus sessions and completed blocks are counted together as sittings: one of each
  // gives 2.
  const signals = ['desk_closed', 'focus_finished', 'block_completed'].map((kind) => ({ kind, occurredAt: 5 }))
  expect(buildWeeklyCompletionLines(signals, 6)).toEqual([
    '1 desk closed this week — counted from the work, not the checkboxes.',
    '2 focused sittings finished this week.',
  ])
})

test('small readings', () => {
  // The ids contain characters with a meaning in addresses, so the way there and back proves that
  // they are escaped.
  const place = { conversationId: 'a/b?c', messageId: 'm&1', parentId: 'p' }
  expect(parseConversationLink(conversationLink(place))).toEqual(place)
  const prefix = conversationLink({ conversationId: '', messageId: null, parentId: null })
  // A link without a message is still valid. Broken percent encoding and a foreign address give
  // null instead of throwing.
  expect([`${prefix}x?p=1`, `${prefix}%E0%A4%A`, 'https://example.org'].map(parseConversationLink)).toEqual([
    { conversationId: 'x', messageId: null, parentId: null },
    null,
    null,
  ])
  const ada = { kind: 'person', id: '1', title: 'Ada' }
  // Of the five entries one is left: the duplicate, the unknown kind, the bare number and the
  // blank id are dropped.
  expect(parseMentions(JSON.stringify([ada, ada, { kind: 'planet', id: '2' }, 5, { kind: 'desk', id: ' ' }]))).toEqual([ada])
  expect(['https://teams.live.com/x', 'no address', null].map(getMeetingProviderLabel)).toEqual(['Teams', 'Join', 'Join'])
  // Only 15 and a half hours lie between the two times, but midnight does too. The day is named by
  // the calendar, not by hours passed.
  const morning = new Date(2026, 2, 29, 9).getTime()
  expect(formatDayTimeRange(morning, 30, new Date(2026, 2, 30, 0, 30).getTime())).toMatch(/^Yesterday .*9.* – .*9.*30/)
  // What stands before the mark stays the message, what follows it becomes the capture.
  expect(parseFocusCapture('stuck here @focus: call Sam')).toEqual({ mode: 'inline', captureText: 'call Sam', messageText: 'stuck here' })
  // Inside a mail address the same letters are no mark.
  expect(parseFocusCapture('me@focus.org').mode).toBe('none')
})
