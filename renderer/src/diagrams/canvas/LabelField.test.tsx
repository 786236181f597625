import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import { DiagramSession } from '../editor/session.ts'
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

test('what others write in the same label comes into the field, and a shape that they delete stays with the words', async () => {
  const node = { id: 'a', x: 0, y: 0, label: 'Tea', shape: 'process', color: '#2563eb' }
  const body = normalizeBody({ nodes: [node, { ...node, id: 'b' }], edges: [] })
  const session = new DiagramSession(body, { readOnly: false, onChange: () => undefined })
  const view = { session, stage: { routes: new Map() } } as unknown as DiagramView
  session.edit({ node: 'a' })
  render(<LabelField view={view} editing={session.state.editing ?? { node: 'a' }} />)
  const field = screen.getByRole('textbox') as HTMLTextAreaElement
  fireEvent.change(field, { target: { value: 'Tea, cake' } })
  field.setSelectionRange(9, 9)
  act(() => session.takeIn({ ...body, nodes: body.nodes.with(0, { ...node, label: 'Green Tea' }) }))
  expect([field.value, field.selectionStart]).toEqual(['Green Tea, cake', 15])
  act(() => session.commitTyping?.())
  await act(async () => session.takeIn({ ...body, nodes: body.nodes.slice(1) }))
  expect([session.page.nodes.find(({ id }) => id === 'a')?.label, session.state.editing]).toEqual(['Green Tea, cake', { node: 'a' }])
})
