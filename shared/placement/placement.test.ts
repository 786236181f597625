import fc from 'fast-check'
import { expect, test } from 'vitest'
import { WIDGET_KINDS } from '../widgetSizes.ts'
import { chooseSpotNearActive } from './newWidget.ts'
import { collides, findFreeSpot, LAYOUT_GAP, resolveOverlaps } from './overlaps.ts'
import { layoutWidgetsInMode } from './sections.ts'
import type { Rect } from './types.ts'
import { placeOnDesk, placeWidgetBatch, REFERENCE_VIEW, secondColumnStart, steps } from './zones.ts'

const length = (max: number) => fc.double({ min: 1, max, noNaN: true })
const place = fc.double({ min: -1500, max: 1500, noNaN: true })
const rect = fc.record({ x: place, y: place, width: length(900), height: length(700) })
const kind = fc.constantFrom(...WIDGET_KINDS)
const anyOverlap = (rects: readonly Rect[], gap: number) =>
  rects.some((rect, index) => rects.slice(index + 1).some((other) => collides(rect, other, gap)))

test('the tried positions end with the limit', () => {
  expect([steps(20, 20), steps(20, 100), steps(60, 20)]).toEqual([[20], [20, 40, 60, 80, 100], [20]])
  expect(steps(0, 4800).slice(-2)).toEqual([4760, 4800])
})

test('a placed widget keeps 20 from every other, whatever its size', () => {
  fc.assert(
    fc.property(kind, rect, fc.array(fc.record({ kind, rect }), { maxLength: 12 }), (kind, { width, height }, others) => {
      const obstacles = others.map((other) => ({ kind: other.kind, ...other.rect }))
      const { x, y } = placeOnDesk({ kind, width, height, view: REFERENCE_VIEW, obstacles })
      expect(obstacles.filter((other) => collides({ x, y, width, height }, other, 20))).toEqual([])
      expect([Math.abs(x % 20), Math.abs(y % 20)]).toEqual([0, 0])
    }),
  )
})

test('a batch comes back in its own order without overlaps', () => {
  fc.assert(
    fc.property(fc.array(fc.record({ kind, width: length(900), height: length(700) }), { maxLength: 10 }), (items) => {
      const spots = placeWidgetBatch(items, REFERENCE_VIEW)
      expect(spots).toHaveLength(items.length)
      const placed = items.map((item, index) => ({ ...item, x: Number.NaN, y: Number.NaN, ...spots[index] }))
      expect(anyOverlap(placed, 20)).toBe(false)
    }),
  )
})

test('the second column starts right of the main widgets in view, else in the middle', () => {
  const sheet = { kind: 'sheet', x: 20, y: 20, width: 611, height: 400 }
  expect(secondColumnStart(REFERENCE_VIEW, [sheet])).toBe(660)
  expect(secondColumnStart(REFERENCE_VIEW, [{ ...sheet, y: 900 }])).toBe(680)
})

test('a free spot is free, and stays where it is the next time', () => {
  fc.assert(
    fc.property(rect, fc.array(rect, { maxLength: 12 }), (wanted, obstacles) => {
      const found = { ...wanted, ...findFreeSpot(wanted, obstacles) }
      expect(obstacles.some((other) => collides(found, other, LAYOUT_GAP))).toBe(false)
      expect(findFreeSpot(found, obstacles)).toEqual({ x: found.x, y: found.y })
    }),
  )
})

test('pushed neighbours overlap nothing, and a second push moves none', () => {
  fc.assert(
    fc.property(rect, fc.array(rect, { maxLength: 10 }), fc.constantFrom('horizontal', 'any'), (moved, rects, direction) => {
      const neighbours = rects.map((rect, index) => ({ ...rect, id: String(index) }))
      const pushed = resolveOverlaps(moved, neighbours, [], LAYOUT_GAP, direction)
      const after = neighbours.map((neighbour) => ({ ...neighbour, ...pushed.get(neighbour.id) }))
      expect(anyOverlap([moved, ...after], LAYOUT_GAP)).toBe(false)
      expect(resolveOverlaps(moved, after, [], LAYOUT_GAP, direction).size).toBe(0)
    }),
  )
})

test('a grid of five takes three columns, of twenty four', () => {
  const columnsOf = (count: number) => {
    const items = Array.from({ length: count }, () => ({ x: 0, y: 0, width: 100, height: 50 }))
    return new Set(layoutWidgetsInMode('grid', items, 900).map((item) => item.x)).size
  }
  expect([columnsOf(5), columnsOf(20)]).toEqual([3, 4])
})

test('a widget without a zone opens beside the active one when that is in view', () => {
  const active = { id: 'a', kind: 'note', x: 100, y: 100, width: 200, height: 200, parentSectionId: 's' }
  const section = { id: 's', kind: 'section', x: 300, y: 0, width: 10, height: 10 }
  const common = { newWidth: 100, newHeight: 100, coveredLeft: 0, coveredRight: 0, widgets: [active, section], zoom: 1 }
  const view = { viewportWidth: 1000, viewportHeight: 800, panY: 0 }
  const spot = chooseSpotNearActive({ ...common, ...view, panX: 0, activeWidgetId: 'a' })
  expect(spot).toEqual({ x: 620, y: 100 })
  expect(chooseSpotNearActive({ ...common, ...view, panX: -5000, activeWidgetId: 'a' })).toEqual({ x: 5450, y: 350 })
})
