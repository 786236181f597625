import { expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { edgePanArming } from './edgeZone.ts'
import { spotOfGrown } from './newWidget.ts'
import { findWidgetInDirection, sortWidgetsInReadingOrder } from './readingOrder.ts'
import { describeWidgetRemoval } from './removalWording.ts'
import { looseWidgets, sectionCells, sectionSizeFor } from './sections.ts'
import { fitBoundsToView, zoomToRect } from './view.ts'

const file = { id: 'f', kind: 'note', title: '', titleSource: 'user', content: '', color: null, orgId: null, trashed: false } as const
let made = 0
const widget = (id: string, x: number, y: number, more: Partial<Widget> = {}): Widget => ({
  ...widgetFromWidgetFile({ ...file, createdAt: ++made, updatedAt: 0 }, { width: 100, height: 100 }),
  id,
  x,
  y,
  ...more,
})
const order = (...widgets: Widget[]) => sortWidgetsInReadingOrder(widgets).map(({ id }) => id)

test('widgets are one row when they overlap by 35 % of the lower one', () => {
  expect(order(widget('right', 200, 0), widget('left', 0, 65))).toEqual(['left', 'right'])
  expect(order(widget('right', 200, 0), widget('left', 0, 66))).toEqual(['right', 'left'])
})

test('a widget in a section is read where it is drawn; pinned ones and sections are left out', () => {
  const section = widget('section', 500, 0, { kind: 'section' })
  const inside = widget('inside', 0, 0, { parentSectionId: 'section' })
  expect(order(section, inside, widget('far', 600, 48), widget('near', 0, 48), widget('pin', 0, 0, { pinned: true }))).toEqual([
    'near',
    'inside',
    'far',
  ])
})

test('the keyboard goes to the nearest widget in a direction, the older one of two', () => {
  const all = [widget('a', 0, 0), widget('younger', 200, 100), widget('older', 200, -100, { createdAt: 0 })]
  expect(findWidgetInDirection(all, 'a', 'right')?.id).toBe('older')
  expect(findWidgetInDirection(all, 'older', 'right')).toBeNull()
})

test('what grows steps aside from what it would cover, and stays on what it was put', () => {
  const [photo, note] = [widget('photo', 0, 0), widget('note', 120, 0)]
  useWidgetStore.setState({ widgets: [photo, note] })
  expect(spotOfGrown(photo, { width: 110, height: 150 })).toEqual({ x: 0, y: 0 })
  expect(spotOfGrown(photo, { width: 130, height: 150 })).toEqual({ x: -30, y: 0 })
  expect(spotOfGrown({ ...photo, x: 100 }, { width: 300, height: 300 })).toEqual({ x: 100, y: 0 })
})

test('fitting shows everything: centred, never enlarged, and from the top when it is too tall', () => {
  const viewport = { width: 1200, height: 800, inset: 200 }
  expect(fitBoundsToView({ x: 0, y: 0, width: 100, height: 100 }, viewport)).toEqual({ zoom: 1, panX: 650, panY: 350 })
  expect(fitBoundsToView({ x: 0, y: 40, width: 100, height: 9000 }, viewport)).toMatchObject({ zoom: 0.25, panY: 86 })
  expect(zoomToRect({ x: 0, y: 0, width: 100, height: 100 }, viewport).zoom).toBe(1.25)
})

test('a section is as large as what it holds, in every layout', () => {
  const children = [widget('a', 0, 0), widget('b', 900, 500), widget('c', 0, 0)]
  for (const layout of ['free', 'stacks', 'grid', 'icons', 'list'] as const) {
    const size = sectionSizeFor(children, layout)
    for (const cell of sectionCells(children, layout)) {
      expect(cell.x + cell.width).toBeLessThanOrEqual(size.width - 96)
      expect(cell.y + cell.height).toBeLessThanOrEqual(size.height - 96)
    }
  }
})

test('a child whose section is gone stands on the desk', () => {
  const lost = widget('lost', 0, 0, { parentSectionId: 'gone' })
  expect(looseWidgets([lost, widget('parked', 0, 0, { archived: true })])).toEqual([lost])
})

test('a drag from outside arms the edge only after it has crossed the middle', () => {
  const arming = edgePanArming()
  const at = (clientX: number) => ({ clientX, clientY: 0 })
  arming.dragBegan(false)
  expect(arming.observe(at(5), 'zone')).toBe(false)
  arming.observe(at(500), 'interior')
  expect(arming.observe(at(900), 'zone')).toBe(true)
  expect(arming.observe(at(900), 'zone', true)).toBe(true)
  expect(arming.observe(at(901), 'zone', true)).toBe(false)
})

test.each([
  [{ title: ' Tea ' }, 'desk', 'Note', 'Remove “Tea” from this desk'],
  [{ title: 'Note · Mar 5, 3:07 PM' }, 'desk', 'Note', 'Remove Note work widget from this desk'],
  [{ title: '' }, 'delete', 'Note', 'Delete Note work widget'],
  [{ title: '' }, 'delete', null, 'Delete a work widget'],
] as const)('removing %j is called by its name', (named, scope, kind, label) => {
  expect(describeWidgetRemoval(named, scope, kind).label).toBe(label)
})
