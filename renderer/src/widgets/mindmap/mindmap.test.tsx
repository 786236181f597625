import { act, cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { IdeaExpansionAnswer } from '../../../../bridge/families/mindmap.ts'
import { type MindMapNode, readMindMapContent } from '../../../../shared/mindmap/content.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useChoices } from './edits.ts'
import MindMapWidget from './MindMapWidget.tsx'

const Shown = () => {
  const widget = useWidgetStore(({ widgets }) => widgets[0])
  return widget ? <MindMapWidget widget={widget} /> : null
}

let core: FakeCore
beforeEach(() => {
  core = answerCalls({
    snapshots: { create: () => null as never },
    widgets: { get: (id) => widgetById(id) ?? null, update: (id, patch) => ({ ...(widgetById(id) as Widget), ...patch }) },
  })
  useChoices.setState({}, true)
  const map = { id: 'm', taskId: 'desk', kind: 'mindmap', title: '', content: '', x: 0, y: 0, width: 600, height: 400, archived: false }
  useWidgetStore.setState({ deskId: 'desk', widgets: [map as Widget] })
  render(<Shown />)
})
afterEach(cleanup)

const shape = ({ label, children }: MindMapNode): unknown => (children.length ? [label, ...children.map(shape)] : label)
const stored = () => shape(readMindMapContent(widgetById('m')?.content ?? '').root)
const surface = () => screen.getByTestId('mindmap-surface')
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))
const choose = (name: string) => act(async () => void fireEvent.click(screen.getByRole('treeitem', { name })))
const label = (text: string) => act(async () => void fireEvent.change(screen.getByLabelText('Label'), { target: { value: text } }))
/** On another computer. */
const elsewhere = (from: string, to: string) =>
  act(
    async () =>
      void (await useWidgetStore
        .getState()
        .update('m', { content: (widgetById('m')?.content ?? '').replace(from, to) }, { record: false })),
  )
async function clip(kind: 'paste' | 'cut', text = '') {
  const held = new Map([['text/plain', text]])
  const clipboardData = { getData: (type: string) => held.get(type), setData: (type: string, value: string) => held.set(type, value) }
  await act(async () => void fireEvent(surface(), createEvent[kind](surface(), { clipboardData })))
  return held.get('text/plain')
}
const undo = () => act(async () => void (await useUndoStore.getState().undo()))
const redo = () => act(async () => void (await useUndoStore.getState().redo()))

test('branches are pasted, cut and typed, and undoing one edit leaves later ones alone', async () => {
  await label('Trip')
  await clip('paste', 'Pack\n  Tent\nRoute\nFood')
  expect(stored()).toEqual(['Trip', ['Pack', 'Tent'], 'Route', 'Food'])
  await elsewhere('Route', 'By train')
  await undo()
  expect(stored()).toBe('Trip')
  await redo()
  expect(stored()).toEqual(['Trip', ['Pack', 'Tent'], 'By train', 'Food'])
  await choose('Pack')
  expect(await clip('cut')).toBe('Pack\n\tTent')
  await elsewhere('Food', 'Feast')
  await undo()
  expect(stored()).toEqual(['Trip', ['Pack', 'Tent'], 'By train', 'Feast'])
  await choose('Trip')
  await clip('cut')
  expect(stored()).toHaveLength(4)
})

test('keys move through the tree and remove ideas without reaching the desk', async () => {
  await clip('paste', 'A\nB')
  const seen: string[] = []
  const listen = (event: KeyboardEvent) => void seen.push(event.key)
  addEventListener('keydown', listen)
  const key = (name: string) => act(async () => void fireEvent.keyDown(surface(), { key: name }))
  await key('ArrowDown')
  expect(screen.getByRole('treeitem', { selected: true }).textContent).toBe('B')
  await key('Delete')
  await key('ArrowRight')
  await key('Escape')
  removeEventListener('keydown', listen)
  expect([stored(), seen]).toEqual([['Central idea', 'A'], ['Escape']])
})

test('proposed branches wait for a yes or no, and come too late for an idea that is gone', async () => {
  let answer = (_: IdeaExpansionAnswer) => {}
  core.answer({ mindmap: { expand: () => new Promise((done) => (answer = done)) } })
  const children = ['Van', 'Bus'].map((one) => ({ id: one, label: one, kind: 'task' as const, rationale: 'Heavy' }))
  await press('Expand with AI')
  await act(async () => answer({ ok: true, children }))
  expect(stored()).toBe('Central idea')
  await act(async () => void fireEvent.click(screen.getAllByRole('button', { name: 'Accept' })[0] as HTMLElement))
  await press('Reject')
  await undo()
  expect(screen.getAllByRole('button', { name: 'Accept' })).toHaveLength(1)
  await redo()
  expect(stored()).toEqual(['Central idea', 'Van'])
  await choose('Van')
  expect(screen.getByText('Heavy')).toBeTruthy()
  await press('Expand with AI')
  await act(async () => void fireEvent.keyDown(surface(), { key: 'Delete' }))
  await act(async () => answer({ ok: true, children }))
  expect(stored()).toBe('Central idea')
  await press('Expand with AI')
  await act(async () => answer({ ok: false, error: 'No key is there.', reason: 'no_key' }))
  expect(screen.getByRole('alert').textContent).toBe('No key is there.')
})

test('an agent is found, asked and answered, and what it proposes is applied and taken back', async () => {
  const agent = { slug: 'clerk', name: 'Clerk', path: 'clerk.md', description: '' }
  const proposal = { id: 'p', kind: 'create-widget' as const, widgetKind: 'note', title: 'List', content: 'Tent' }
  const said = { ok: true as const, agentName: 'Clerk', reply: 'Here.', invocationId: 'i', conversationTurn: 1, conversationCapped: false }
  const replies = [
    { ...said, proposals: [proposal] },
    { ok: false as const, error: 'The model is away.', reason: 'api' as const },
    { ...said, reply: 'Done.', proposals: [], conversationCapped: true },
  ]
  const stats = { slug: 'clerk', invocations: 2, totalProposals: 1, applied: 1, dismissed: 0, undone: 0, applyRate: 1 }
  useNodeStore.setState({ activeTaskId: 'desk' })
  core.answer({
    mindmap: {
      listAgents: () => ({ source: 'workspace', agentsDir: '/agents', workspaceRoot: '/', agents: [agent] }),
      suggestAgents: () => ({ ok: true, suggestions: [{ slug: 'clerk', name: 'Clerk', rationale: 'Files' }] }),
    },
    agents: {
      invoke: () => replies.shift() as (typeof replies)[0],
      statsForSlug: () => stats,
      recordOutcome: () => ({ ok: true }),
      undoLast: () => ({ ok: true, message: '', entityRef: 'widget:made' }),
    },
    nodes: { list: () => [] },
    widgets: {
      create: (draft) => ({ ...(widgetById('m') as Widget), ...draft, id: 'made' }) as Widget,
      listByTask: () => useWidgetStore.getState().widgets.filter(({ id }) => id === 'm'),
    },
  })
  await press('Find agents')
  await press('Run')
  await press('Apply')
  expect(widgetById('made')).toMatchObject({ kind: 'note', title: 'List', content: 'Tent' })
  expect(core.argsOf('agents:recordOutcome')).toMatchObject([[{ proposalId: 'p', action: 'applied', createdEntityRef: 'widget:made' }]])
  await press('Undo')
  expect(core.argsOf('agents:undoLast')).toEqual([['p']])
  expect(screen.getByTestId('agent-proposal').textContent).toContain('↶ undone')
  await act(async () => void fireEvent.change(screen.getByLabelText('Reply to Clerk'), { target: { value: 'More' } }))
  await press('Send')
  expect(screen.getByRole('alert').textContent).toBe('The model is away.')
  await press('Send')
  expect(core.argsOf('agents:invoke')[2]).toMatchObject([
    { userMessage: 'More', conversationHistory: [{ role: 'agent', content: 'Here.' }] },
  ])
  expect(screen.getByText('You: More')).toBeTruthy()
  expect(screen.getByText(/^Conversation full/)).toBeTruthy()
})

test('a label that was typed over comes back', async () => {
  await label('Trip')
  await clip('paste', 'Kings')
  await choose('Kings')
  fireEvent.keyDown(surface(), { key: 'R' })
  await label('Republic')
  await undo()
  expect(stored()).toEqual(['Trip', 'Kings'])
  await redo()
  expect(stored()).toEqual(['Trip', 'Republic'])
  const enter = () => act(async () => screen.getByLabelText('Label').focus())
  await enter()
  for (const text of ['Republic of', 'Republic of 1792']) await label(text)
  surface().focus()
  await enter()
  await label('Empire')
  await undo()
  expect(stored()).toEqual(['Trip', 'Republic of 1792'])
  await undo()
  expect(stored()).toEqual(['Trip', 'Republic'])
})

test('an idea comes and goes with its first name, but not with what was done between', async () => {
  await label('Trip')
  await press('Add child')
  await label('Pack')
  await press('Add child')
  await choose('Trip')
  await label('Journey')
  await choose('New idea')
  await label('Tent')
  await undo()
  expect(stored()).toEqual(['Journey', ['Pack', 'New idea']])
  await undo()
  expect(stored()).toEqual(['Trip', ['Pack', 'New idea']])
  await undo()
  await undo()
  expect(stored()).toBe('Trip')
  await redo()
  expect(stored()).toEqual(['Trip', 'Pack'])
})

test('what is typed right after an idea was ended is the next one, and a chosen idea is typed over', async () => {
  await label('Trip')
  const write = async (text: string, end = 'Enter') => {
    fireEvent.keyDown(surface(), { key: text.charAt(0) })
    const field = screen.getByLabelText<HTMLTextAreaElement>('Label')
    // The letter itself takes the place of what is marked by now.
    expect([field.selectionStart, field.selectionEnd]).toEqual([0, field.value.length])
    await label(text)
    await act(() => flushDrafts('m'))
    fireEvent.keyDown(field, { key: end })
  }
  fireEvent.keyDown(screen.getByLabelText('Label'), { key: 'Enter' })
  await write('Pack')
  // One that has no name yet gets it.
  fireEvent.keyDown(surface(), { key: 'R' })
  fireEvent.keyDown(screen.getByLabelText('Label'), { key: 'Enter' })
  await write('Route', 'Escape')
  await write('Food')
  expect(stored()).toEqual(['Trip', 'Pack', 'Route', 'Food'])
  await undo()
  expect(stored()).toEqual(['Trip', 'Pack', 'Route'])
  await write('Feast')
  expect(stored()).toEqual(['Trip', 'Pack', 'Route', 'Feast'])
  await choose('Pack')
  await write('Tent')
  expect(stored()).toEqual(['Trip', 'Tent', 'Route', 'Feast'])
  // Nor does a letter right after the button get lost.
  fireEvent.click(screen.getByRole('button', { name: 'Add child' }))
  const { value, selectionStart, selectionEnd } = screen.getByLabelText<HTMLTextAreaElement>('Label')
  expect([value, selectionStart, selectionEnd]).toEqual(['New idea', 0, 'New idea'.length])
})

test('what somebody else chooses in a shared map leaves the idea that is written in here', async () => {
  await clip('paste', 'Bonfire\nKeys')
  const field = screen.getByLabelText('Label')
  field.focus()
  const map = readMindMapContent(widgetById('m')?.content ?? '')
  const keys = map.root.children[1] as MindMapNode
  const content = JSON.stringify({ ...map, selectedId: keys.id, viewRootId: keys.id })
  await act(async () => useWidgetStore.setState(({ widgets }) => ({ widgets: widgets.map((each) => ({ ...each, content })) })))
  expect(document.activeElement).toBe(field)
  await label('Bonfire, 19:00')
  await act(() => flushDrafts('m'))
  expect(stored()).toEqual(['Central idea', 'Bonfire, 19:00', 'Keys'])
})

test('an idea that became a task is an idea again with the same undo that takes the task away', async () => {
  const deleted: string[] = []
  core.answer({
    nodes: {
      create: (draft) => ({ ...draft, id: 'task' }) as never,
      delete: (id) => {
        deleted.push(id)
        return [id]
      },
      list: () => [],
    },
  })
  useNodeStore.setState({ activeTaskId: 'desk' })
  await clip('paste', 'Order the hob')
  await choose('Order the hob')
  await press('Convert to a task')
  const kind = () => readMindMapContent(widgetById('m')?.content ?? '').root.children[0]?.kind
  expect(kind()).toBe('task')
  await undo()
  expect([kind(), deleted]).toEqual(['idea', ['task']])
})
