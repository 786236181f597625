import { expect, test } from 'vitest'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import { nudge } from '../actions/arrange.ts'
import { DiagramSession } from '../editor/session.ts'
import { selectionOf } from '../graph/graph.ts'
import { moveShapes, runGesture } from './gestures.ts'
import type { DiagramView } from './view.ts'

const at = (clientX: number, clientY = 0) => ({ clientX, clientY }) as PointerEvent

test('a shaky click moves nothing, and leaves what can be redone', () => {
  const node = { id: 'a', x: 32, y: 32, label: 'a', shape: 'process', color: '#2563eb' }
  const session = new DiagramSession(normalizeBody({ nodes: [node], edges: [] }), { readOnly: false, onChange: () => undefined })
  session.select(selectionOf(['a']))
  nudge(session, 160, 0)
  session.undo()
  const view = { session, stage: { isUnfinished: false } } as unknown as DiagramView
  const drag = (to: number) => {
    const own = session.page.nodes[0]
    const gesture = own && moveShapes(view, at(0), own, () => undefined)
    gesture?.move(at(to))
    gesture?.end(at(to))
  }
  drag(5)
  expect([session.page.nodes[0]?.x, session.state.canRedo, session.state.canUndo]).toEqual([32, true, false])
  drag(40)
  expect([session.page.nodes[0]?.x, session.state.canRedo, session.state.canUndo]).toEqual([80, false, true])
})

test('Escape calls a drag off: the shape is where it was, and nothing is left to undo', () => {
  const node = { id: 'a', x: 32, y: 32, label: 'a', shape: 'process', color: '#2563eb' }
  const session = new DiagramSession(normalizeBody({ nodes: [node], edges: [] }), { readOnly: false, onChange: () => undefined })
  session.select(selectionOf(['a']))
  const nothing = () => undefined
  const parts = { stage: { isUnfinished: false }, request: nothing, coverPage: nothing, uncoverPage: nothing }
  const view = { session, ...parts } as unknown as DiagramView
  const [own] = session.page.nodes
  if (own)
    runGesture(
      view,
      at(0),
      moveShapes(view, at(0), own, () => undefined),
    )
  const drag = (clientX: number) => dispatchEvent(new PointerEvent('pointermove', { clientX }))
  drag(80)
  expect(session.page.nodes[0]?.x).toBe(112)
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  drag(160)
  expect([session.page.nodes[0]?.x, session.state.canUndo, session.state.live, [...session.state.selection.nodes]]).toEqual([
    32,
    false,
    false,
    ['a'],
  ])
})
