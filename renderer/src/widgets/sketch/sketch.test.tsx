import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { readDiagram, structureOf, writeDiagram } from './boxes.ts'
import CustomBlockWidget from './CustomBlockWidget.tsx'
import DiagramWidget from './DiagramWidget.tsx'
import { fromTemplate, newField, readCustomBlock, readOptions } from './formBlock.ts'
import ScratchpadWidget from './ScratchpadWidget.tsx'
import { inkOn, readShape } from './shapes.ts'
import { eraseAt, outlineOf, readScratchpad, type Stroke } from './strokes.ts'

const widget = (kind: string, content = ''): Widget =>
  ({ id: 'w', taskId: 't', kind, content, title: '', x: 0, y: 0, width: 300, height: 300 }) as Widget
const saved: string[] = []
beforeEach(() => {
  saved.length = 0
  useUndoStore.getState().clear()
  answerCalls({
    widgets: {
      update: async (id, { content = '' }) => {
        saved.push(content)
        return { ...widget('x', content), id }
      },
    },
  })
})

afterEach(cleanup)

test('the eraser takes whole strokes within its reach, and leaves the list alone elsewhere', () => {
  const strokes: Stroke[] = [
    {
      points: [
        [0, 0, 0.5],
        [100, 0, 0.5],
      ],
      color: '#000000',
      size: 4,
    },
    { points: [[0, 60, 0.5]], color: '#000000', size: 4 },
  ]
  expect(eraseAt(strokes, 100, 17.9)).toEqual([strokes[1]])
  expect(eraseAt(strokes, 100, 18)).toBe(strokes)
})

test('a quick line reaches the place where the pen was lifted', () => {
  const points = [0, 40, 80, 120].map((x): Stroke['points'][number] => [x, 0, 0.5])
  const across = (outlineOf({ points, size: 4 }).match(/-?[\d.]+/g) ?? []).filter((_, at) => at % 2 === 0).map(Number)
  expect(Math.max(...across)).toBeGreaterThanOrEqual(120)
})

test.each([
  [{ fill: '#1e1b4b' }, { '--ink': '#ffffff' }],
  [{ fill: '#fde047' }, { '--ink': '#1c1917' }],
  // It has no ground of its own.
  [{ shape: 'line', fill: '#1e1b4b' }, undefined],
])('the words on a shape %o can be read', (shape, ink) => expect(inkOn(readShape(JSON.stringify(shape)))).toEqual(ink))

test('a stroke is kept once, although the press ends twice, and one undo takes it back', async () => {
  const pad = widget('scratchpad')
  useWidgetStore.setState({ widgets: [pad], activeWidgetId: 'w' })
  render(<ScratchpadWidget widget={pad} />)
  const paper = screen.getByRole('img')
  paper.setPointerCapture = () => {}
  const at = (clientX: number) => ({ clientX, clientY: 5, button: 0, buttons: 1, pointerId: 1 })
  fireEvent.pointerDown(paper, at(5))
  fireEvent.pointerMove(paper, at(50))
  // With words chosen on the desk, the browser would drag those away, and the stroke would end here.
  expect(fireEvent.dragStart(paper)).toBe(false)
  fireEvent.pointerUp(paper, at(50))
  fireEvent.pointerLeave(paper, at(50))
  await expect.poll(() => saved.map((text) => readScratchpad(text).strokes.length)).toEqual([1])
  expect(useUndoStore.getState().past).toHaveLength(1)
  await useUndoStore.getState().undo()
  expect(readScratchpad(saved.at(-1) ?? '').strokes).toEqual([])
})

test('a stored diagram comes back without what it must not hold, and a move is no change of its structure', () => {
  const diagram = readDiagram(
    JSON.stringify({
      nodes: [
        { id: 'a', position: { x: 1, y: 2 }, data: { label: 'A', shape: 'rounded', color: 'red', img: 'https://example.org/x.png' } },
        { id: 'b' },
      ],
      edges: [
        { id: 'e', source: 'a', target: 'b' },
        { id: 'lost', source: 'a', target: 'gone' },
      ],
    }),
  )
  expect(diagram.nodes[0]?.data).toEqual({ label: 'A', shape: 'box', color: '#6366f1' })
  expect(diagram.edges.map(({ id }) => id)).toEqual(['e'])
  const [first, ...others] = diagram.nodes as [(typeof diagram.nodes)[0]]
  const moved = { ...diagram, nodes: [{ ...first, position: { x: 9, y: 9 }, selected: true }, ...others] }
  expect(structureOf(moved)).toBe(structureOf(diagram))
  expect(writeDiagram(moved)).not.toBe(writeDiagram(diagram))
  expect(readDiagram(writeDiagram(moved))).toEqual(readDiagram(writeDiagram(readDiagram(writeDiagram(moved)))))
})

test('fields of a form have their places, and a template brings none of its values', () => {
  expect(newField('text', 3)).toMatchObject({ x: 16, y: 58, label: 'Text' })
  expect(readOptions('Blue, , Grey,')).toEqual(['Blue', 'Grey'])
  const block = readCustomBlock(
    '{"title":"Order","fields":[{"id":"1","type":"text","label":"Name","w":10,"h":3,"value":"Mira"},{"type":"x"}]}',
  )
  expect(block.fields).toEqual([{ id: '1', type: 'text', label: 'Name', x: 0, y: 0, w: 60, h: 24, value: 'Mira' }])
  const [field] = fromTemplate(block).fields
  expect(field?.id).not.toBe('1')
  expect(field).not.toHaveProperty('value')
})

test('a new form begins in its design, and what is filled in is saved, and a step of Undo', async () => {
  const block = widget('custom-block')
  useWidgetStore.setState({ widgets: [block] })
  render(<CustomBlockWidget widget={block} />)
  fireEvent.click(screen.getByRole('button', { name: 'Add Text' }))
  expect(screen.getByRole('textbox', { name: 'Text' })).toHaveProperty('disabled', true)
  fireEvent.click(screen.getByRole('button', { name: 'use' }))
  fireEvent.change(screen.getByRole('textbox', { name: 'Text' }), { target: { value: 'Mira' } })
  const values = () => readCustomBlock(saved.at(-1) ?? '').fields.map(({ value }) => value)
  await expect.poll(values).toEqual(['Mira'])
  const { undo, redo } = useUndoStore.getState()
  await undo()
  expect(values()).toEqual([undefined])
  await undo()
  expect(values()).toEqual([])
  await redo()
  await redo()
  expect(values()).toEqual(['Mira'])
})

test('what others fill in while one types in the same form stays', async () => {
  const fields = ['Name', 'Town'].map((label, at) => ({ ...newField('text', at), id: label, label }))
  const filled = (...values: (string | undefined)[]) =>
    JSON.stringify({ title: '', fields: fields.map((field, at) => ({ ...field, value: values[at] })) })
  const block = widget('custom-block', filled())
  const { rerender } = render(<CustomBlockWidget widget={block} />)
  fireEvent.change(screen.getByRole('textbox', { name: 'Name' }), { target: { value: 'Mira' } })
  rerender(<CustomBlockWidget widget={{ ...block, content: filled(undefined, 'Graz') }} />)
  await expect.poll(() => readCustomBlock(saved.at(-1) ?? '').fields.map(({ value }) => value)).toEqual(['Mira', 'Graz'])
})

test('a deleted field of a form comes back with its words, beside what was written since', async () => {
  const form = {
    title: '',
    fields: [
      { ...newField('text', 0), id: 'a', label: 'Fee', value: '40' },
      { ...newField('text', 1), id: 'b', label: 'Name', value: '' },
    ],
  }
  const block = widget('custom-block', JSON.stringify(form))
  useWidgetStore.setState({ deskId: 't', widgets: [block] })
  render(<CustomBlockWidget widget={block} />)
  fireEvent.click(screen.getByRole('button', { name: 'design' }))
  fireEvent.pointerDown(screen.getByText('Fee'))
  fireEvent.click(screen.getByRole('button', { name: 'Delete field' }))
  await expect.poll(() => saved.length).toBe(1)
  const left = readCustomBlock(saved[0] ?? '')
  expect(left.fields.map(({ id }) => id)).toEqual(['b'])
  const since = JSON.stringify({ ...left, fields: left.fields.map((field) => ({ ...field, value: 'Maya' })) })
  await useWidgetStore.getState().update('w', { content: since }, { record: false })
  await useUndoStore.getState().undo()
  const { fields } = readCustomBlock(saved.at(-1) ?? '')
  expect(fields.map(({ id, value }) => [id, value])).toEqual([
    ['a', '40'],
    ['b', 'Maya'],
  ])
})

test('a field of a form that was moved goes back with Undo, and what was written before stays', async () => {
  const form = { title: '', fields: [{ ...newField('text', 0), id: 'a', label: 'Fee', value: '40' }] }
  const block = widget('custom-block', JSON.stringify(form))
  useWidgetStore.setState({ deskId: 't', widgets: [block] })
  const { container } = render(<CustomBlockWidget widget={block} />)
  fireEvent.click(screen.getByRole('button', { name: 'design' }))
  const grip = container.querySelector('[data-tip="Drag to move"]') as Element
  const drag = () => {
    fireEvent.pointerDown(grip, { clientX: 20, clientY: 20 })
    fireEvent.pointerMove(window, { clientX: 60, clientY: 90 })
  }
  drag()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  fireEvent.pointerUp(window)
  expect(useUndoStore.getState().past).toEqual([])
  drag()
  fireEvent.pointerUp(window)
  const field = () => readCustomBlock(saved.at(-1) ?? '').fields[0]
  await expect.poll(field).toMatchObject({ x: 56, y: 86 })
  await useUndoStore.getState().undo()
  expect(field()).toMatchObject({ x: 16, y: 16, value: '40' })
})

test('a new field of a form block takes the name that is typed next', () => {
  const block = widget('custom-block')
  useWidgetStore.setState({ widgets: [block] })
  render(<CustomBlockWidget widget={block} />)
  for (const [button, label] of [
    ['Add Text', 'Text'],
    ['Add Number', 'Number'],
  ] as const) {
    fireEvent.click(screen.getByRole('button', { name: button }))
    const name = document.activeElement as HTMLInputElement
    expect([name.getAttribute('aria-label'), name.value, name.selectionStart, name.selectionEnd]).toEqual(['Label', label, 0, label.length])
  }
})

test('taking back a box leaves what others have drawn since, and all that has moved in its place', async () => {
  const sketch = widget('diagram', '{"nodes":[{"id":"old","data":{"label":"Old"}}]}')
  useWidgetStore.setState({ widgets: [sketch], activeWidgetId: 'w' })
  render(<DiagramWidget widget={sketch} />)
  fireEvent.click(screen.getByRole('button', { name: 'Add Box' }))
  await expect.poll(() => readDiagram(saved.at(-1) ?? '').nodes.length).toBe(2)
  const { nodes, edges } = readDiagram(saved.at(-1) ?? '')
  const moved = nodes.map((node) => ({ ...node, position: { x: 200, y: 90 } }))
  const theirs = { ...moved[0], id: 'theirs' } as (typeof nodes)[0]
  await useWidgetStore.getState().update('w', { content: writeDiagram({ nodes: [...moved, theirs], edges }) }, { record: false })
  const shown = () => readDiagram(saved.at(-1) ?? '').nodes.map(({ data, position }) => `${data.label} ${position.x}`)
  await useUndoStore.getState().undo()
  expect(shown()).toEqual(['Old 200', 'Old 200'])
  await useUndoStore.getState().redo()
  expect(shown()).toEqual(['Old 200', 'Node 200', 'Old 200'])
})

test('the name of a new box is kept when another widget is pressed, or the desk is left, in mid-word', async () => {
  const labels = () => readDiagram(saved.at(-1) ?? '').nodes.map(({ data }) => data.label)
  const sketch = widget('diagram')
  useWidgetStore.setState({ widgets: [sketch], activeWidgetId: 'w' })
  const { unmount } = render(<DiagramWidget widget={sketch} />)
  const name = async (text: string) => {
    fireEvent.click(screen.getByRole('button', { name: 'Add Box' }))
    fireEvent.change(await screen.findByLabelText('Label'), { target: { value: text } })
  }
  await name('Kitchen')
  act(() => useWidgetStore.setState({ activeWidgetId: 'other' }))
  fireEvent.blur(screen.getByLabelText('Label'))
  await expect.poll(labels).toEqual(['Kitchen'])
  await name('Gard')
  unmount()
  await expect.poll(labels).toEqual(['Kitchen', 'Gard'])
})

test('what is typed after the name of a box and Enter goes on in it, and does nothing on the desk', async () => {
  const user = userEvent.setup()
  const sketch = widget('diagram')
  useWidgetStore.setState({ widgets: [sketch], activeWidgetId: 'w' })
  const heard: string[] = []
  const hear = ({ key, target }: KeyboardEvent) => void ((target as Element).matches('input') || heard.push(key))
  addEventListener('keydown', hear)
  render(<DiagramWidget widget={sketch} />)
  fireEvent.click(screen.getByRole('button', { name: 'Add Box' }))
  await user.type(await screen.findByLabelText('Label'), 'Process{Enter}', { initialSelectionStart: 0, initialSelectionEnd: 4 })
  await user.keyboard('check{Enter}')
  removeEventListener('keydown', hear)
  await expect.poll(() => readDiagram(saved.at(-1) ?? '').nodes.map(({ data }) => data.label)).toEqual(['Process check'])
  expect(heard).toEqual([])
})
