import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import { editNode } from '../actions/shapes.ts'
import { buildDiagramCommands } from '../editor/commands.ts'
import type { DiagramContext } from '../editor/context.ts'
import { answerKey } from '../editor/keys.ts'
import { DiagramSession } from '../editor/session.ts'
import { selectionOf } from '../graph/graph.ts'
import { LabelField } from './LabelField.tsx'
import type { DiagramView } from './view.ts'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('Escape keeps what was typed, and one Undo takes all of it back', () => {
  vi.useFakeTimers()
  const node = { id: 'a', x: 0, y: 0, label: 'Tea', shape: 'process', color: '#2563eb' }
  const session = new DiagramSession(normalizeBody({ nodes: [node], edges: [] }), { readOnly: false, onChange: () => undefined })
  const view = { session, stage: { routes: new Map() } } as unknown as DiagramView
  render(<LabelField view={view} editing={{ node: 'a' }} />)
  const field = screen.getByRole('textbox')
  for (const value of ['Coffee', 'Coffee and', 'Coffee and cake']) {
    fireEvent.change(field, { target: { value } })
    // Long enough for it to be stored, and for another step to begin.
    act(() => void vi.advanceTimersByTime(5000))
  }
  fireEvent.change(field, { target: { value: 'Coffee, no cake' } })
  fireEvent.keyDown(field, { key: 'Escape' })
  const label = () => session.page.nodes[0]?.label
  expect(label()).toBe('Coffee, no cake')
  session.undo()
  expect([label(), session.state.canUndo]).toEqual(['Tea', false])
})

test('words that were taken back in the field come back with Redo, also after one Undo too many', () => {
  const node = { id: 'a', x: 0, y: 0, label: 'Tea', shape: 'process', color: '#2563eb' }
  const session = new DiagramSession(normalizeBody({ nodes: [node], edges: [] }), { readOnly: false, onChange: () => undefined })
  const label = () => session.page.nodes.map((one) => [one.x, one.label])
  session.update((graph) => ({ ...graph, nodes: graph.nodes.map((one) => ({ ...one, x: 50 })) }))
  session.edit({ node: 'a' })
  render(<LabelField view={{ session, stage: { routes: new Map() } } as unknown as DiagramView} editing={{ node: 'a' }} />)
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  const put = (text: string, inputType: string) => {
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set?.call(field, text)
    fireEvent(field, new InputEvent('input', { bubbles: true, inputType }))
  }
  put('Coffee', 'insertText')
  put('Tea', 'historyUndo')
  fireEvent.keyDown(field, { key: 'z', ctrlKey: true })
  expect(label()).toEqual([[0, 'Tea']])
  session.redo()
  session.redo()
  expect(label()).toEqual([[50, 'Coffee']])
})

test('Undo right after the letter that opened the field takes back this letter, and nothing typed elsewhere', () => {
  const node = { id: 'a', x: 0, y: 0, label: 'Tea', shape: 'process', color: '#2563eb' }
  const session = new DiagramSession(normalizeBody({ nodes: [node], edges: [] }), { readOnly: false, onChange: () => undefined })
  const view = { session, stage: { routes: new Map() } } as unknown as DiagramView
  session.edit({ node: 'a', typed: 's' })
  render(<LabelField view={view} editing={{ node: 'a', typed: 's' }} />)
  const isLeftToBrowser = fireEvent.keyDown(screen.getByRole('textbox'), { key: 'z', ctrlKey: true })
  expect([isLeftToBrowser, session.page.nodes[0]?.label, session.state.editing]).toEqual([false, 'Tea', null])
  session.redo()
  expect(session.page.nodes[0]?.label).toBe('Teas')
})

test.each([
  ['o1', 'I'],
  ['a', 'CEOI'],
])('what is typed takes the place of words that a template has brought, not of one’s own (%s)', (id, expected) => {
  const node = { id, x: 0, y: 0, label: 'CEO', shape: 'process', color: '#2563eb' }
  const session = new DiagramSession(normalizeBody({ nodes: [node], edges: [] }), { readOnly: false, onChange: () => undefined })
  const view = { session, stage: { routes: new Map() } } as unknown as DiagramView
  render(<LabelField view={view} editing={{ node: id, typed: 'I' }} />)
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe(expected)
})

test.each([
  ['Enter', { shape: 'process', label: 'Gas room' }, 'Gas room\nsi'],
  ['Tab', { shape: 'process', label: 'Gas room' }, 'Gas room\nsi'],
  ['a click', { shape: 'process', label: 'Gas room' }, 'Gas roomsi'],
  ['Enter', { shape: 'process', label: '' }, 'si'],
  [
    'Enter',
    {
      shape: 'table-2x2',
      cells: [
        ['a', 'b'],
        ['c', 'Gas'],
      ],
    },
    'Gas\nsi',
  ],
])('letters typed after %s in %o go on there: %j', (how, node, expected) => {
  const body = normalizeBody({ nodes: [{ id: 'a', x: 0, y: 0, ...node }] })
  const session = new DiagramSession(body, { readOnly: false, onChange: () => undefined })
  const view = { session, stage: { routes: new Map() } } as unknown as DiagramView
  const context = { session, readOnly: false, commands: buildDiagramCommands({ session, singlePage: false }) } as DiagramContext
  session.select(selectionOf(['a']))
  editNode(session, 'a', [1, 1])
  const open = () => session.state.editing && render(<LabelField key={how} view={view} editing={session.state.editing} />)
  const before = open()
  if (how === 'a click') fireEvent.blur(screen.getByRole('textbox'))
  else fireEvent.keyDown(screen.getByRole('textbox'), { key: how })
  before?.unmount()
  expect(session.state.editing).toBeNull()
  answerKey(context, new KeyboardEvent('keydown', { key: 's' }))
  open()
  fireEvent.change(screen.getByRole('textbox'), { target: { value: `${(screen.getByRole('textbox') as HTMLTextAreaElement).value}i` } })
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
  const [written] = session.page.nodes
  expect(written?.cells?.[1]?.[1] ?? written?.label).toBe(expected)
})

test('Tab leads from cell to cell and into new rows, never back over the first one; an empty row is none', () => {
  const node = { id: 'a', shape: 'table-2x2', cells: [['a', 'b']] }
  const session = new DiagramSession(normalizeBody({ nodes: [node] }), { readOnly: false, onChange: () => undefined })
  const view = { session, stage: { routes: new Map() } } as unknown as DiagramView
  const write = (value: string | null, shiftKey = false) => {
    const { editing } = session.state
    if (!editing) return
    const { unmount } = render(<LabelField view={view} editing={editing} />)
    if (value !== null) fireEvent.change(screen.getByRole('textbox'), { target: { value } })
    fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Tab', shiftKey })
    unmount()
  }
  session.edit({ node: 'a', cell: [0, 1] })
  write('B')
  write('c', true)
  write('b')
  for (const value of [null, 'd', null, null]) write(value)
  expect([session.page.nodes[0]?.cells, session.state.editing]).toEqual([
    [
      ['a', 'b'],
      ['c', 'd'],
    ],
    null,
  ])
})

test('what others write in the same label comes into the field, and a shape that they delete stays with the words', async () => {
  const node = { id: 'a', x: 0, y: 0, label: 'Tea', shape: 'process', color: '#2563eb' }
  const body = normalizeBody({ nodes: [node, { ...node, id: 'b' }], edges: [] })
  const session = new DiagramSession(body, { readOnly: false, onChange: () => undefined })
  const view = { session, stage: { routes: new Map() } } as unknown as DiagramView
  session.edit({ node: 'a' })
  render(<LabelField view={view} editing={session.state.editing ?? { node: 'a' }} />)
  const field = screen.getByRole('textbox') as HTMLTextAreaElement
  fireEvent.change(field, { target: { value: 'Tea and cake' } })
  field.setSelectionRange(12, 12)
  act(() => session.takeIn({ ...body, nodes: body.nodes.with(0, { ...node, label: 'Green Tea with milk' }) }))
  expect([field.value, field.selectionStart]).toEqual(['Green Tea with milk and cake', 28])
  act(() => session.commitTyping?.())
  await act(async () => session.takeIn({ ...body, nodes: body.nodes.slice(1) }))
  expect([session.page.nodes.find(({ id }) => id === 'a')?.label, session.state.editing]).toEqual([
    'Green Tea with milk and cake',
    { node: 'a' },
  ])
})
