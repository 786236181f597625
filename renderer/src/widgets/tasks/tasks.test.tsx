import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node, NodePatch } from '../../../../shared/records/node.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { dueOnDay, endOfDueDay } from '../../../../shared/workItems/due.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { formatDay } from '../../lib/dates.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidget, useWidgetStore } from '../../lib/stores/widgets.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { dueChipFor, timeOfDay } from './dates.ts'
import { groupTasks, readDeskList, selectCaptured, selectDeskTasks } from './deskTasks.ts'
import { duePill } from './duePill.ts'
import { durationOf, patchForDuration, startOf } from './planning.ts'
import { TaskDetailEditor } from './TaskDetailEditor.tsx'
import TaskLinkWidget from './TaskLinkWidget.tsx'
import TaskListWidget from './TaskListWidget.tsx'
import { parseTaskLines } from './taskLines.ts'

const NOW = new Date(2026, 2, 12, 10).getTime()
const day = (date: number, hour = 17) => new Date(2026, 2, date, hour).getTime()
const node = (id: string, fields: Partial<Node> = {}) =>
  ({
    id,
    kind: 'task',
    title: id,
    parentId: 'desk',
    archived: false,
    status: 'open',
    description: '',
    sortOrder: 0,
    updatedAt: NOW,
    dueDate: null,
    plannedStartAt: null,
    dependsOn: null,
    lagDays: null,
    assignee: null,
    attachmentsJson: null,
    intentClass: null,
    workItemState: null,
    dueAt: null,
    ...fields,
  }) as Node
const widget = (fields: Partial<Widget>) => ({ id: 'w', taskId: 'desk', kind: 'task-list', title: '', content: '', ...fields }) as Widget

let core: FakeCore
let nodes: Node[]
beforeEach(() => {
  nodes = []
  core = answerCalls({
    nodes: {
      list: () => [...nodes],
      create: (draft) => {
        if (draft.title === 'refused') throw new Error('The disk is full.')
        const made = node(`new-${nodes.length}`, draft as Partial<Node>)
        nodes.push(made)
        return made
      },
      update: (id, patch: NodePatch) => {
        nodes = nodes.map((one) => (one.id === id ? { ...one, ...patch } : one))
        return nodes.find((one) => one.id === id) ?? null
      },
      delete: (id) => {
        nodes = nodes.filter((one) => one.id !== id)
        return [id]
      },
    },
    workItems: { list: () => [] },
    widgets: {
      countsByTask: () => ({}),
      update: (id, patch) => ({ ...useWidgetStore.getState().widgets.find((one) => one.id === id), ...patch }) as Widget,
    },
    trail: { record: () => true },
    signals: { record: () => ({}) as never },
  })
})
afterEach(() => {
  cleanup()
  useUndoStore.getState().clear()
  useNodeStore.setState({ nodes: [], activeTaskId: null })
  useWidgetStore.setState({ widgets: [], deskId: null })
})

/** The widget as the desk draws it, from its own record. */
function Live({ of: Body }: { of: typeof TaskListWidget }) {
  const record = useWidget('w')
  return record && <Body widget={record} />
}
async function show(body: typeof TaskListWidget, record: Partial<Widget>, tree: Node[] = []) {
  nodes = tree
  useNodeStore.setState({ nodes: tree })
  useWidgetStore.setState({ widgets: [widget(record)], deskId: 'desk' })
  await act(async () => void render(<Live of={body} />))
}
const storedItems = () => JSON.parse(useWidgetStore.getState().widgets[0]?.content ?? '{}').items as { title: string }[]

test.each<[string, ReturnType<typeof parseTaskLines>]>([
  ['only one', null],
  ['one\n\n  \n', null],
  [
    '- [x] Tea\r\n* [ ] Bread\n3. \tCups\n☑ Kiln',
    [
      { title: 'Tea', done: true },
      { title: 'Bread', done: false },
      { title: 'Cups', done: false },
      { title: 'Kiln', done: true },
    ],
  ],
  [
    '5. Mai Steuer\n2. Tea',
    [
      { title: '5. Mai Steuer', done: false },
      { title: 'Tea', done: false },
    ],
  ],
  [
    '| Bed | Plant |\n| --- | --- |\n| Bed 1 | Carrots |',
    [
      { title: 'Bed Plant', done: false },
      { title: 'Bed 1 Carrots', done: false },
    ],
  ],
])('%j is read as %j', (text, tasks) => expect(parseTaskLines(text)).toEqual(tasks))

test('days are named as the user counts them', () => {
  const chips = [9, 11, 12, 13, 14, 18, 19].map((date) => dueChipFor(day(date, 0), NOW)?.text)
  expect(chips).toEqual(['3d overdue', 'Yesterday', 'Today', 'Tomorrow', 'Sat', 'Wed', formatDay(day(19, 0), NOW)])
  const pills = [38, 30, 7, -10, -17, -36].map((hours) => duePill(NOW + hours * 3_600_000, NOW)?.text)
  expect(pills).toEqual(['due in 2d', 'due tomorrow', 'due today', 'due today', '1d late', '2d late'])
  expect([timeOfDay('', 12), timeOfDay('0002-03-12', 12), timeOfDay('2026-03-12', 12)]).toEqual([null, undefined, day(12, 12)])
  expect(timeOfDay('2026-03-12', 'end')).toBe(day(13, 0) - 1000)
})

test('start and duration follow from the task waited for, in calendar days', () => {
  const before = node('a', { dueDate: new Date(2026, 9, 22, 17).getTime() })
  const task = node('b', { dependsOn: 'a', lagDays: 2 })
  const start = startOf(task, before)
  expect(start).toEqual({ at: new Date(2026, 9, 24, 17).getTime(), isDerived: true })
  const patch = patchForDuration('3', task, before, NOW)
  // The clocks change in between.
  expect(patch).toEqual({ dueDate: endOfDueDay(new Date(2026, 9, 27).getTime()) })
  expect(durationOf(start.at, patch?.dueDate ?? null)).toBe(3)
  expect(durationOf(day(20), day(12))).toBeNull()
  expect(patchForDuration('', node('c'), undefined, NOW)).toEqual({ plannedStartAt: NOW, dueDate: endOfDueDay(day(12)) })
  expect(patchForDuration('-1', task, before, NOW)).toBeNull()
})

test('a duration leaves the day alone that a task is due, whatever digits it is typed with', async () => {
  const due = endOfDueDay(new Date(2026, 9, 30).getTime())
  let task = node('tax', { dueDate: due })
  const editor = () => (
    <TaskDetailEditor
      task={task}
      siblings={[]}
      subtasks={[]}
      onAddSubtask={vi.fn()}
      onOpenTask={vi.fn()}
      onPatch={(_, patch) => {
        task = { ...task, ...patch }
        rerender(editor())
      }}
    />
  )
  const { rerender } = render(editor())
  await userEvent.type(screen.getByLabelText('Duration'), '12')
  expect([task.plannedStartAt, task.dueDate]).toEqual([new Date(2026, 9, 18).getTime(), due])
})

test('a desk lists its own tasks: done last, without subtasks, snoozed ones only among all', () => {
  const tree = [
    node('room', { kind: 'folder', parentId: null }),
    node('desk', { parentId: 'room' }),
    node('late', { dueDate: day(10), sortOrder: 3 }),
    node('sub', { parentId: 'late' }),
    node('done', { status: 'done', dueDate: day(1) }),
    node('letGo', { status: 'parked', workItemState: 'dismissed', intentClass: 'to_remember' }),
    node('plain', { sortOrder: 2 }),
    node('asleep', { sortOrder: 1 }),
    node('other', { parentId: 'room' }),
  ]
  const items = [{ id: 'asleep', snoozeUntil: NOW + 1 } as WorkItem]
  const list = (content: string) => selectDeskTasks({ nodes: tree, items, deskId: 'desk', settings: readDeskList(content), now: NOW })
  const ids = (content: string) => list(content).map(({ task }) => task.id)
  expect(ids('not json')).toEqual(['late', 'plain'])
  expect(ids('{"filter":"all"}')).toEqual(['late', 'asleep', 'plain', 'done', 'letGo'])
  expect(ids('{"filter":"done"}')).toEqual(['done', 'letGo'])
  expect(ids('{"scope":"all"}')).toEqual(['late', 'desk', 'other', 'plain'])
  expect(groupTasks(list('{}'), 'due', NOW).map(({ label }) => label)).toEqual(['Overdue', 'No date'])
})

test('what was captured for the desk stands in its list, the first due at the top', () => {
  const item = (id: string, more: Partial<WorkItem> = {}) => ({ id, kind: 'work_item', parentId: 'desk', dueAt: null, ...more }) as WorkItem
  const items = [
    item('seeds'),
    item('pots', { dueAt: new Date(day(12)).toISOString() }),
    item('asleep', { snoozeUntil: NOW + 1 }),
    item('bought', { workItemState: 'completed' }),
    item('elsewhere', { parentId: 'other' }),
    item('subtask', { kind: 'task' }),
  ]
  const ids = (content: string) => selectCaptured({ items, deskId: 'desk', settings: readDeskList(content), now: NOW }).map(({ id }) => id)
  expect([ids('{}'), ids('{"filter":"done"}'), ids('{"scope":"all"}')]).toEqual([
    ['pots', 'seeds'],
    ['bought'],
    ['pots', 'seeds', 'elsewhere'],
  ])
})

test('what was captured for an organisation’s desk and given to a colleague stays in its list', async () => {
  let given = { id: 'gloves', kind: 'work_item', title: 'Order gloves', parentId: 'desk', assigneeIds: '["ben"]', dueAt: null } as WorkItem
  core.answer({ workItems: { givenOnDesk: () => [given] } })
  await show(TaskListWidget, {}, [node('desk', { parentId: null, orgId: 'ward' })])
  expect(await screen.findByText('Order gloves')).toBeTruthy()
  given = { ...given, workItemState: 'completed' }
  act(() => void dispatchEvent(new CustomEvent('zv:workitems-changed')))
  await waitFor(() => expect(screen.queryByText('Order gloves')).toBeNull())
})

test('a pasted list becomes tasks in one step, also when it stops half-way', async () => {
  await show(TaskListWidget, {}, [node('desk', { parentId: null })])
  const field = screen.getByPlaceholderText('Add a task to this desk')
  const paste = (text: string) => {
    const getData = (type: string) => (type === 'text/plain' ? text : '')
    return act(async () => void fireEvent.paste(field, { clipboardData: { getData, types: [] } }))
  }
  const silent = vi.spyOn(console, 'error').mockImplementation(() => {})
  await paste('- Tea\n- [x] Bread\n- refused\n- Cups')
  await waitFor(() => expect(useUndoStore.getState().past.map(({ label }) => label)).toEqual(['Add 2 tasks']))
  expect(nodes.slice(1).map(({ title, status }) => [title, status])).toEqual([
    ['Tea', 'open'],
    ['Bread', 'done'],
  ])
  silent.mockRestore()
  // In the empty field the key means the tasks just added.
  fireEvent.keyDown(field, { key: 'z', ctrlKey: true })
  await waitFor(() => expect(nodes.map(({ id }) => id)).toEqual(['desk']))
  await userEvent.type(field, '  Cups {Enter}')
  expect(await screen.findByText('Cups')).toBeTruthy()
})

test('what was done on a copied checklist is done', async () => {
  await show(TaskListWidget, {}, [node('desk', { parentId: null })])
  const item = (words: string, done: boolean) => `<li data-type="taskItem" data-checked="${done}"><div><p>${words}</p></div></li>`
  const copied: Record<string, string> = {
    'text/plain': 'Tea\nBread',
    'text/html': `<ul data-type="taskList">${item('Tea', false)}${item('Bread', true)}</ul>`,
  }
  const clipboardData = { getData: (type: string) => copied[type] ?? '', types: Object.keys(copied) }
  fireEvent.paste(screen.getByPlaceholderText('Add a task to this desk'), { clipboardData })
  await waitFor(() => expect(nodes.slice(1).map(({ title, status }) => `${title} ${status}`)).toEqual(['Tea open', 'Bread done']))
})

test('an own list keeps what it does not know, and each change can be taken back', async () => {
  const content = JSON.stringify({ scope: 'own', items: [{ id: 'a', title: 'Tea', status: 'later' }, { title: 'Old', done: true }, 5] })
  const inFocus = new Map<string, string>()
  const item = (id: string) => ({ ...node(id), title: inFocus.get(id), kind: 'work-item', workItemState: 'open' }) as never
  core.answer({
    workItems: {
      create({ id = '', title }) {
        inFocus.set(id, title)
        return item(id)
      },
      updateFields(id, { title = '' }) {
        inFocus.set(id, title)
        return item(id)
      },
      setState: (id) => inFocus.delete(id),
      get: item,
    },
  })
  await show(TaskListWidget, { content })
  await userEvent.type(screen.getByPlaceholderText('Add a task…'), 'Bread{Enter}')
  await userEvent.click(screen.getByLabelText('Complete “Tea”'))
  await userEvent.dblClick(screen.getByText('Bread'))
  await userEvent.keyboard('White bread{Enter}')
  expect(storedItems()).toMatchObject([{ id: 'a', title: 'Tea', status: 'later', done: true }, { title: 'Old' }, { title: 'White bread' }])
  expect(useUndoStore.getState().past.map(({ label }) => label)).toEqual(['Add “Bread”', 'Complete “Tea”', 'Rename “Bread”'])
  await vi.waitFor(() => expect([...inFocus.values()]).toEqual(['White bread']))
  for (let k = 0; k < 3; k++) await act(() => useUndoStore.getState().undo())
  expect(storedItems().map(({ title }) => title)).toEqual(['Tea', 'Old'])
  expect(screen.getByText('Tea')).toBeTruthy()
})

test('Undo in an own list leaves what others have written in it since', async () => {
  const stored = (...items: object[]) => JSON.stringify({ scope: 'own', filter: 'all', items })
  await show(TaskListWidget, { content: stored({ id: 'a', title: 'Tea', done: false, dueAt: null }) })
  await userEvent.click(screen.getByRole('checkbox', { name: /Tea/ }))
  await vi.waitFor(() => expect(storedItems()).toMatchObject([{ done: true }]))
  const theirs = { id: 'b', title: 'Bread', done: false, dueAt: null }
  const content = stored({ id: 'a', title: 'Green tea', done: true, dueAt: null }, theirs)
  act(() => useWidgetStore.setState(({ widgets }) => ({ widgets: widgets.map((one) => ({ ...one, content })) })))
  await act(() => useUndoStore.getState().undo())
  expect(storedItems()).toEqual([{ id: 'a', title: 'Green tea', done: false, dueAt: null }, theirs])
  await act(() => useUndoStore.getState().redo())
  expect(storedItems()).toEqual([{ id: 'a', title: 'Green tea', done: true, dueAt: null }, theirs])
})

test('an own list is whole after Undo and Redo, also when its desk was left in between', async () => {
  await show(TaskListWidget, { content: JSON.stringify({ scope: 'own', filter: 'all', items: [] }) })
  const comeBack = async () => {
    cleanup()
    await act(async () => void render(<Live of={TaskListWidget} />))
  }
  const add = (title: string) => userEvent.type(screen.getByPlaceholderText('Add a task…'), `${title}{Enter}`)
  const turn = (way: 'undo' | 'redo') => act(() => useUndoStore.getState()[way]())
  await add('Tea')
  await comeBack()
  await add('Bread')
  await turn('undo')
  await turn('undo')
  expect(storedItems()).toEqual([])
  await comeBack()
  await turn('redo')
  await turn('redo')
  expect(storedItems().map(({ title }) => title)).toEqual(['Tea', 'Bread'])
})

test('a name that is stored several times while it is typed is one step of an own list', async () => {
  await show(TaskListWidget, { content: JSON.stringify({ scope: 'own', filter: 'all', items: [{ id: 'a', title: 'Tea' }] }) })
  await userEvent.dblClick(screen.getByText('Tea'))
  for (const word of ['Tea and', ' bread', ' and jam', ' and figs', ' and oil']) {
    await userEvent.type(
      screen.getByLabelText('Title'),
      word,
      word === 'Tea and' ? { initialSelectionStart: 0, initialSelectionEnd: 3 } : {},
    )
    await vi.waitFor(() => expect(storedItems()[0]?.title.endsWith(word.trim())).toBe(true), 3000)
  }
  await userEvent.keyboard('{Enter}')
  expect(storedItems()[0]?.title).toBe('Tea and bread and jam and figs and oil')
  await act(() => useUndoStore.getState().undo())
  expect(storedItems()[0]?.title).toBe('Tea')
  await act(() => useUndoStore.getState().redo())
  expect(storedItems()[0]?.title).toBe('Tea and bread and jam and figs and oil')
})

test('a day chosen in an own list names no hour in Focus, and a new name leaves the time alone that was set there', async () => {
  const patches: unknown[] = []
  const item = { ...node('a'), kind: 'work_item', title: 'Tea', workItemState: 'open' } as never
  useWorkItemStore.setState({ items: [item], loaded: true })
  core.answer({
    workItems: {
      updateFields(_, patch) {
        patches.push(patch)
        return item
      },
    },
  })
  await show(TaskListWidget, { content: JSON.stringify({ scope: 'own', items: [{ id: 'a', title: 'Tea' }] }) })
  fireEvent.change(screen.getByLabelText('Due date of “Tea”'), { target: { value: '2031-05-12' } })
  await vi.waitFor(() => expect(patches).toEqual([{ title: 'Tea', dueAt: dueOnDay(new Date(2031, 4, 12).getTime()) }]))
  expect(storedItems()).toMatchObject([{ dueAt: new Date(2031, 4, 12, 12).getTime() }])
  await userEvent.dblClick(screen.getByText('Tea'))
  await userEvent.keyboard('Green tea{Enter}')
  await vi.waitFor(() => expect(patches[1]).toEqual({ title: 'Green tea' }))
})

test('an own list shows the day that Focus gives its task, and keeps the one that is on its way there', async () => {
  const item = (title: string, dueAt: string | null) => ({ ...node('a'), kind: 'work_item', title, dueAt, workItemState: 'open' }) as never
  const noon = (date: number) => new Date(2031, 4, date, 12).getTime()
  useWorkItemStore.setState({ items: [item('Tea', dueOnDay(noon(12)))], loaded: true })
  core.answer({ workItems: { updateFields: () => new Promise<never>(() => {}) } })
  await show(TaskListWidget, { content: JSON.stringify({ scope: 'own', items: [{ id: 'a', title: 'Tea' }] }) })
  await vi.waitFor(() => expect(storedItems()).toMatchObject([{ dueAt: noon(12) }]))
  act(() => useWorkItemStore.setState({ items: [item('Tea', dueOnDay(noon(14)))] }))
  await vi.waitFor(() => expect(storedItems()).toMatchObject([{ dueAt: noon(14) }]))
  fireEvent.change(screen.getByLabelText('Due date of “Tea”'), { target: { value: '2031-05-20' } })
  act(() => useWorkItemStore.setState({ items: [item('Green tea', dueOnDay(noon(14)))] }))
  await vi.waitFor(() => expect(storedItems()).toMatchObject([{ title: 'Green tea', dueAt: noon(20) }]))
  act(() => useWorkItemStore.setState({ items: [item('Green tea', null)] }))
  await vi.waitFor(() => expect(storedItems()).toMatchObject([{ dueAt: null }]))
})

test('notes are saved when the details close, and newer typing is not replaced by an older answer', async () => {
  const patches: NodePatch[] = []
  const editor = (task: Node) => (
    <TaskDetailEditor
      task={task}
      siblings={[]}
      subtasks={[]}
      onPatch={(_, patch) => patches.push(patch)}
      onAddSubtask={() => true}
      onOpenTask={() => {}}
    />
  )
  const { rerender, unmount } = render(editor(node('a')))
  const notes = screen.getByLabelText('Notes') as HTMLTextAreaElement
  expect((screen.getByLabelText('Lag') as HTMLInputElement).disabled).toBe(true)
  fireEvent.change(notes, { target: { value: 'Ring first' } })
  fireEvent.blur(notes)
  fireEvent.change(notes, { target: { value: 'Ring first, then go' } })
  rerender(editor(node('a', { description: 'Ring first' })))
  expect(notes.value).toBe('Ring first, then go')
  unmount()
  await vi.waitFor(() => expect(patches).toEqual([{ description: 'Ring first' }, { description: 'Ring first, then go' }]))
})

test('the keyboard stays with a task that its new day takes to another group', async () => {
  const content = JSON.stringify({ filter: 'open', group: 'due', expanded: ['a'] })
  await show(TaskListWidget, { content }, [node('desk', { parentId: null }), node('a'), node('b')])
  const due = screen.getByLabelText('Due')
  due.focus()
  await act(async () => void fireEvent.change(due, { target: { value: '2099-03-12' } }))
  await act(() => new Promise((done) => setTimeout(done, 20)))
  expect(screen.getByLabelText('Due')).not.toBe(due)
  expect(document.activeElement).toBe(screen.getByLabelText('Due'))
})

test('a date is kept while its day is typed anew, and a task that is done can still be let go of', () => {
  const patches: NodePatch[] = []
  const task = node('a', { dueDate: day(12), dependsOn: 'b' })
  useNodeStore.setState({ nodes: [node('b', { title: 'Order clay', status: 'done' })] })
  const nothing = () => {}
  const patch = (_: string, part: NodePatch) => patches.push(part)
  render(<TaskDetailEditor task={task} siblings={[task]} subtasks={[]} onPatch={patch} onAddSubtask={nothing} onOpenTask={nothing} />)
  const due = screen.getByLabelText('Due')
  Object.defineProperty(due, 'validity', { value: { badInput: true } })
  fireEvent.change(due, { target: { value: '' } })
  fireEvent.blur(due)
  expect((due as HTMLInputElement).value).toBe('2026-03-12')
  const waits = screen.getByLabelText('The task that must finish first') as HTMLSelectElement
  expect(waits.selectedOptions[0]?.text).toBe('Order clay')
  fireEvent.change(waits, { target: { value: '' } })
  expect(patches).toEqual([{ dependsOn: null }])
})

test.each([
  [null, 'personal', 0],
  ['desk', 'personal', 1],
  ['desk', 'rowers', 0],
])('what was captured for a desk of %s in %s says whether others have it', async (sharedRootId, orgId, told) => {
  const item = {
    id: 'i',
    kind: 'work_item',
    title: 'Ring Sam',
    parentId: 'desk',
    dueAt: null,
    tags: [],
    mentions: [],
  } as unknown as WorkItem
  core.answer({ workItems: { list: () => [item] } })
  useWorkItemStore.setState({ items: [item], loaded: true })
  await show(TaskListWidget, {}, [node('desk', { parentId: null, sharedRootId, orgId })])
  await screen.findByText('Ring Sam')
  expect(screen.queryAllByText(/only you see this/)).toHaveLength(told)
  useWorkItemStore.setState({ items: [], loaded: false })
})

test('a task that was put off leaves the list, and comes back by undo', async () => {
  let until: number | null = null
  core.answer({
    workItems: {
      list: () => [{ id: 't', snoozeUntil: until } as WorkItem],
      snooze: (_, time) => {
        until = time
      },
    },
  })
  await show(TaskListWidget, { content: '{"expanded":["t"]}' }, [node('desk', { parentId: null }), node('t', { title: 'Ring Sam' })])
  await userEvent.click(screen.getByText('3d'))
  await waitFor(() => expect(screen.queryByText('Ring Sam')).toBeNull())
  await act(() => useUndoStore.getState().undo())
  expect(await screen.findByText('Ring Sam')).toBeTruthy()
})

test('details in which one writes stay open when somebody else closes theirs', async () => {
  await show(TaskListWidget, { content: '{"expanded":["t"]}' }, [node('desk', { parentId: null }), node('t', { title: 'Ring Sam' })])
  await act(async () => useWidgetStore.setState({ widgets: [widget({ content: '{"expanded":[]}' })] }))
  await userEvent.type(screen.getByLabelText('Notes'), 'At nine')
  await userEvent.click(screen.getByLabelText('Hide details'))
  expect(screen.queryByLabelText('Notes')).toBeNull()
})

test('notes that could not be stored are stored whole with the next words', async () => {
  const task = node('t', { title: 'Vans' })
  await show(TaskListWidget, { content: '{"expanded":["t"]}' }, [node('desk', { parentId: null }), task])
  const sent: unknown[] = []
  core.answer({
    nodes: {
      update(_, { description = '' }: NodePatch, _origin, began) {
        sent.push([began, description])
        if (sent.length === 1) throw new Error('The disk is full')
        return { ...task, description }
      },
    },
  })
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  const notes = screen.getByLabelText<HTMLTextAreaElement>('Notes')
  const lost = vi.fn()
  process.on('unhandledRejection', lost)
  fireEvent.change(notes, { target: { value: 'Two' } })
  fireEvent.blur(notes)
  await waitFor(() => expect(lost).toHaveBeenCalled())
  fireEvent.change(notes, { target: { value: 'Two or three' } })
  fireEvent.blur(notes)
  await waitFor(() => expect(sent.at(-1)).toEqual([task.description, 'Two or three']))
  process.off('unhandledRejection', lost)
  logged.mockRestore()
})

test('words of others come into the notes while one writes, and the caret stays among one’s own', async () => {
  const task = node('t', { title: 'Vans', description: 'Call first. Two vans.' })
  await show(TaskListWidget, { content: '{"expanded":["t"]}' }, [node('desk', { parentId: null }), task])
  const notes = screen.getByLabelText<HTMLTextAreaElement>('Notes')
  await userEvent.type(notes, ' or three', { initialSelectionStart: 15, initialSelectionEnd: 15 })
  const others = { ...task, description: 'Ask Ben. Call first. Two vans.' }
  act(() => useNodeStore.setState(({ nodes }) => ({ nodes: nodes.map((one) => (one.id === 't' ? others : one)) })))
  expect([notes.value, notes.value.slice(0, notes.selectionStart)]).toEqual([
    'Ask Ben. Call first. Two or three vans.',
    'Ask Ben. Call first. Two or three',
  ])
})

test('a link offers other desks, leads to the chosen one and says when that is gone', async () => {
  const tree = [
    node('desk', { parentId: null, title: 'Here' }),
    node('b', { parentId: null, title: 'There' }),
    node('t', { title: 'A task' }),
  ]
  await show(TaskLinkWidget, { kind: 'task-link', content: ' ' }, tree)
  expect(screen.getAllByRole('listitem').map((row) => row.textContent)).toEqual([expect.stringContaining('There')])
  await userEvent.click(screen.getByText('There'))
  await userEvent.click(await screen.findByText('Open'))
  expect(useViewStore.getState().view).toEqual({ kind: 'task', taskId: 'b' })
  await act(async () => useNodeStore.setState({ nodes: tree.slice(0, 1) }))
  await userEvent.click(screen.getByText('Point it somewhere else'))
  expect(await screen.findByText('No desks yet.')).toBeTruthy()
  expect(core.argsOf('widgets:update').at(-1)).toMatchObject(['w', { content: '' }, undefined, 'b'])
})

test('a double-click ticks one task, which stays in its place until the pointer has left', async () => {
  const items = ['Book the van', 'Buy clay'].map((title) => ({ id: title, title }))
  await show(TaskListWidget, { content: JSON.stringify({ scope: 'own', items }) })
  const boxes = () => screen.getAllByRole<HTMLInputElement>('checkbox')
  await userEvent.dblClick(boxes()[0] as Element)
  expect(boxes().map(({ checked }) => checked)).toEqual([true, false])
  fireEvent.pointerLeave(screen.getByRole('list'))
  expect(boxes().map((box) => box.getAttribute('aria-label'))).toEqual(['Complete “Buy clay”'])
})
