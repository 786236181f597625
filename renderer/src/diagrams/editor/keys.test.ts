import { expect, test } from 'vitest'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import { addShape } from '../actions/shapes.ts'
import { buildDiagramCommands } from './commands.ts'
import type { DiagramContext } from './context.ts'
import { answerKey, isOfWindow } from './keys.ts'
import { DiagramSession } from './session.ts'

test('the window hears the keys that mean nothing in a diagram, and no others', () => {
  const session = new DiagramSession(normalizeBody({}), { readOnly: false, onChange: () => undefined })
  const context = { commands: buildDiagramCommands({ session, singlePage: false }) } as DiagramContext
  const goesOn = (key: string, ctrlKey = true) => isOfWindow(context, new KeyboardEvent('keydown', { key, ctrlKey }))
  expect(['k', 'p', 'z', 'd', 'v'].map((key) => goesOn(key))).toEqual([true, true, false, false, false])
  expect(goesOn('n', false)).toBe(false)
})

test('with nothing to undo the keys are not left to the browser, which would take back the name of the diagram', () => {
  const session = new DiagramSession(normalizeBody({}), { readOnly: false, onChange: () => undefined })
  const context = { session, readOnly: false, commands: buildDiagramCommands({ session, singlePage: false }) } as DiagramContext
  for (const key of ['z', 'Z', 'y'])
    expect(answerKey(context, new KeyboardEvent('keydown', { key, ctrlKey: true, shiftKey: key === 'Z' }))).toBe(true)
})

test('by keys alone one goes from shape to shape, adds a joined one and places a new one', () => {
  const body = normalizeBody({
    nodes: [
      { id: 'low', x: 0, y: 300 },
      { id: 'high', x: 0, y: 0 },
    ],
  })
  const session = new DiagramSession(body, { readOnly: false, onChange: () => undefined })
  const context = { session, readOnly: false, commands: buildDiagramCommands({ session, singlePage: false }) } as DiagramContext
  const press = (key: string, held: KeyboardEventInit = {}) => answerKey(context, new KeyboardEvent('keydown', { key, ...held }))
  const chosen = () => [...session.state.selection.nodes]
  press('Tab')
  expect(chosen()).toEqual(['high'])
  press('Tab')
  expect(chosen()).toEqual(['low'])
  expect(press('Tab')).toBe(false)
  press('ArrowRight', { ctrlKey: true })
  expect(session.page.edges).toMatchObject([{ source: 'low', target: chosen()[0] }])
  session.edit(null)
  press('m')
  press('Enter')
  expect(session.page.nodes).toHaveLength(4)
})

test('Shift 2 zooms to the chosen shape, and a quotation mark on the same key is written in it', () => {
  const session = new DiagramSession(normalizeBody({ nodes: [{ id: 'a', x: 0, y: 0 }] }), { readOnly: false, onChange: () => undefined })
  const context = { session, readOnly: false, commands: buildDiagramCommands({ session, singlePage: false }) } as DiagramContext
  session.select({ nodes: new Set(['a']), edges: new Set() })
  const press = (key: string) => answerKey(context, new KeyboardEvent('keydown', { key, code: 'Digit2', shiftKey: true }))
  expect([press('@'), session.state.editing]).toEqual([true, null])
  expect([press('"'), session.state.editing]).toEqual([true, { node: 'a', typed: '"' }])
})

test('what is typed right after drawing a shape is its name, and a key of a tool alone is the tool', () => {
  const session = new DiagramSession(normalizeBody({}), { readOnly: false, onChange: () => undefined })
  const context = { session, readOnly: false, commands: buildDiagramCommands({ session, singlePage: false }) } as DiagramContext
  const press = (key: string) => answerKey(context, new KeyboardEvent('keydown', { key }))
  const draw = () => addShape(session, 'process', { box: { x: 0, y: 0, w: 90, h: 60 } })
  draw()
  press('m')
  expect([session.state.editing, session.state.tool]).toEqual([null, 'shape:process'])
  draw()
  const [node = ''] = session.state.selection.nodes
  for (const key of ['Shift', 'T', 'o']) press(key)
  expect([session.state.editing, session.state.tool]).toEqual([{ node, typed: 'To' }, 'select'])
  session.edit(null)
  press('S')
  expect(session.state.editing).toEqual({ node, typed: 'S' })
  session.edit(null)
  // The browser adds the letter with its accent, which no key tells.
  expect(['M', 'Dead', 'e'].map(press)).toEqual([true, false, false])
  expect([session.state.editing, session.state.tool]).toEqual([{ node, typed: 'M' }, 'select'])
  session.edit(null)
  press('F2')
  expect(session.state.editing).toEqual({ node })
})

test('letters go into the cell of a table that was pressed, as long as it is there', () => {
  const nodes = [{ id: 'a', shape: 'table-3x3', x: 0, y: 0 }]
  const session = new DiagramSession(normalizeBody({ nodes }), { readOnly: false, onChange: () => undefined })
  const context = { session, readOnly: false, commands: buildDiagramCommands({ session, singlePage: false }) } as DiagramContext
  session.select({ nodes: new Set(['a']), edges: new Set() })
  const cellFor = (cell: readonly [number, number] | null) => {
    session.pressed = cell && { node: 'a', cell }
    answerKey(context, new KeyboardEvent('keydown', { key: '6' }))
    const { editing } = session.state
    session.edit(null)
    return editing
  }
  expect([null, [1, 2], [7, 0]].map((cell) => cellFor(cell as [number, number] | null))).toMatchObject(
    [
      [0, 0],
      [1, 2],
      [0, 0],
    ].map((cell) => ({ node: 'a', cell, typed: '6' })),
  )
})
