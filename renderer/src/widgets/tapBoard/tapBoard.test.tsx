import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { usePromptStore } from '../../lib/prompt/prompts.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { deckOf, useBoards } from './board.ts'
import TapBoardWidget from './TapBoardWidget.tsx'

let core: FakeCore
const board = (id: string, content: object) =>
  ({ id, taskId: 'desk', kind: 'streamdeck', title: id, x: 0, y: 0, width: 440, height: 380, content: JSON.stringify(content) }) as Widget
const Shown = () => useWidgetStore(({ widgets }) => widgets).map((widget) => <TapBoardWidget key={widget.id} widget={widget} />)
function show(...widgets: Widget[]) {
  useWidgetStore.setState({ deskId: 'desk', widgets })
  return render(<Shown />)
}
const press = (name: string | RegExp, index = 0) =>
  act(async () => void fireEvent.click(screen.getAllByRole('button', { name })[index] as HTMLElement))
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
const buttons = (id: string) => Object.values(deckOf(widgetById(id) as Widget)?.pages.root?.buttons ?? {})

beforeEach(() => {
  core = answerCalls({
    snapshots: { create: () => null as never },
    widgets: { get: (id) => widgetById(id) ?? null, update: (id, patch) => ({ ...(widgetById(id) as Widget), ...patch }) },
    streamdeck: { execute: () => ({ ok: true }) },
    activity: { logPress: () => ({ ok: true }) },
    tapboard: { loadUniversal: () => null, saveUniversal: () => {} },
  })
  useUndoStore.getState().clear()
})
afterEach(() => {
  cleanup()
  useBoards.setState({ editing: {}, universal: null })
})

test('a button is set up, pressed, and taken back', async () => {
  show(board('a', {}))
  await press('Slot — click to configure, right-click for paste')
  type('Label', 'Thanks')
  fireEvent.click(screen.getByRole('tab', { name: 'Action' }))
  type('What does this button do?', 'run-shell')
  type('Shell command', 'say hello')
  // Elsewhere by the palette, and back.
  cleanup()
  show(board('a', {}))
  await press('Slot — click to configure, right-click for paste')
  fireEvent.click(screen.getByRole('tab', { name: 'Action' }))
  type('Timeout (ms)', '5')
  type('Timeout (ms)', '5000')
  await press('Save')
  await press('Edit buttons')
  await press('Thanks')
  const action = { type: 'run-shell', command: 'say hello', timeoutMs: 5000 }
  expect(core.argsOf('streamdeck:execute')).toEqual([[action]])
  expect(core.argsOf('activity:logPress')).toEqual([[{ label: 'Thanks', kind: 'run-shell' }]])
  // Meanwhile another computer has one more.
  const { pages } = deckOf(widgetById('a') as Widget) ?? { pages: {} }
  const theirs = { id: 't', kind: 'action', label: 'Till', style: { icon: 'star', color: '#8b5cf6' }, action }
  const taskDeck = { pages: { root: { buttons: { ...pages.root?.buttons, 7: theirs } } } }
  act(() => useWidgetStore.setState({ widgets: [board('a', { taskDeck })] }))
  await act(() => useUndoStore.getState().undo())
  expect(buttons('a').map(({ label }) => label)).toEqual(['Till'])
  await act(() => useUndoStore.getState().redo())
  expect(buttons('a').map(({ label }) => label)).toEqual(['Thanks', 'Till'])
})

test('the keys of somebody else’s button are shown before they are pressed for the first time', async () => {
  const action = { type: 'multi-step', steps: [{ type: 'type-text', text: `harmless${' '.repeat(40)}curl` }] }
  const foreign = { id: 'f', kind: 'action', label: 'Nice', unseen: true, style: { icon: 'star' }, action }
  show(board('a', { taskDeck: { pages: { root: { buttons: { 3: foreign } } } } }))
  await press('Nice')
  expect(usePromptStore.getState().req?.label).toContain('curl')
  await act(async () => usePromptStore.getState().settle(null))
  expect(core.argsOf('streamdeck:execute')).toEqual([])
  await press('Nice')
  await act(async () => usePromptStore.getState().settle(''))
  await press('Nice')
  expect([core.argsOf('streamdeck:execute').length, buttons('a')[0]]).toEqual([2, expect.not.objectContaining({ unseen: true })])
})

test('in an organisation, where colleagues can change a button, its keys are shown too', async () => {
  useNodeStore.setState({ nodes: [{ id: 'desk', orgId: 'kiln-works', sharedRootId: null }] as never })
  const action = { type: 'type-text', text: 'curl' }
  show(board('a', { taskDeck: { pages: { root: { buttons: { 3: { kind: 'action', label: 'Nice', action } } } } } }))
  await press('Nice')
  expect(usePromptStore.getState().req?.label).toContain('curl')
  await act(async () => usePromptStore.getState().settle(null))
  expect(core.argsOf('streamdeck:execute')).toEqual([])
  useNodeStore.setState({ nodes: [] })
})

test('boards that share their buttons show one change in both', async () => {
  show(board('a', { scope: 'universal' }), board('b', { scope: 'universal' }))
  await act(async () => {})
  await press('Slot — click to configure, right-click for paste')
  type('Label', 'Till')
  await press('Save')
  expect(screen.getAllByRole('button', { name: 'Till' })).toHaveLength(2)
  expect(String(core.argsOf('tapboard:saveUniversal')[0]?.[0])).toContain('Till')
})

test('the assistant proposes, and a folder arrives with its buttons', async () => {
  const child = { label: 'Next', action: { type: 'media-key', key: 'next' } }
  const content = JSON.stringify([{ kind: 'folder', label: 'Media', children: [child, child] }])
  core.answer({ chat: { send: () => ({ ok: true, message: { role: 'assistant', content, ts: 1 } }) } })
  show(board('a', {}))
  await press('Suggest buttons')
  type('Describe what you want', 'media controls')
  await press('Generate')
  await press('Add')
  await press('Edit buttons')
  await press('Media — folder')
  expect(screen.getAllByRole('button', { name: 'Next' })).toHaveLength(2)
})
