import fc from 'fast-check'
import { expect, test } from 'vitest'
import { tilesOverlap, type WorkcentreTile } from './grid.ts'
import {
  growTilesToFill,
  layoutWithCornerKeepOut,
  moveTile,
  packWorkcentreTiles,
  reconcileWorkcentre,
  rescaleTiles,
  resizeTileFromEdge,
  type WorkcentreLayout,
} from './layout.ts'

const tile = (id: string, x: number, y: number, w: number, h: number, more = {}): WorkcentreTile => ({ id, x, y, w, h, ...more })
const noOverlap = (tiles: readonly WorkcentreTile[]) => tiles.every((a) => tiles.every((b) => a === b || !tilesOverlap(a, b)))
const part = fc.record({ x: fc.nat(11), y: fc.nat(20), w: fc.integer({ min: 1, max: 12 }), h: fc.integer({ min: 1, max: 9 }) })
const tilesFor = (parts: { x: number; y: number; w: number; h: number }[]) =>
  packWorkcentreTiles(parts.map(({ x, y, w, h }, index) => tile(`t${index}`, Math.min(x, 12 - w), y, w, h)))

test('tiles never overlap, never leave the grid, and a layout that is worked out again stays as it is', () => {
  fc.assert(
    fc.property(fc.array(part, { minLength: 1, maxLength: 14 }), part, fc.constantFrom(4, 7, 12, 24), (parts, to, cols) => {
      const tiles = tilesFor(parts)
      const moved = moveTile(tiles, 't0', to, 12, {})
      const grown = growTilesToFill(moved, 12, 30)
      const scaled = rescaleTiles(moved, 12, cols, {})
      for (const [list, width] of [
        [tiles, 12],
        [moved, 12],
        [grown, 12],
        [scaled, cols],
      ] as const) {
        expect(noOverlap(list)).toBe(true)
        expect(list.every(({ x, w }) => x >= 0 && x + w <= width)).toBe(true)
      }
      const widgets = moved.map(({ id, w, h }) => ({ id, span: { w, h } }))
      const once = reconcileWorkcentre(
        { cols: 12, items: Object.fromEntries(moved.map(({ id, ...rest }) => [id, rest])) },
        widgets,
        cols,
        {},
      )
      expect(reconcileWorkcentre(once, widgets, cols, {})).toEqual(once)
    }),
    { numRuns: 300 },
  )
})

test('a moved tile pushes what it covers below it, and everything rises', () => {
  const tiles = [tile('a', 0, 0, 4, 4), tile('b', 4, 0, 4, 4), tile('c', 4, 4, 4, 2)]
  expect(moveTile(tiles, 'a', { x: 4, y: 0 }, 12, {})).toEqual([tile('a', 4, 0, 4, 4), tile('b', 4, 4, 4, 4), tile('c', 4, 8, 4, 2)])
})

test('new widgets take the first free place; of two dropped on one cell the first gets it', () => {
  const saved: WorkcentreLayout = { cols: 12, items: { a: { x: 0, y: 0, w: 4, h: 4 }, gone: { x: 4, y: 0, w: 8, h: 4 } }, hidden: ['x'] }
  const widgets = ['a', 'b', 'c'].map((id) => ({ id, span: { w: 4, h: 4 } }))
  const at = ({ items, hidden }: WorkcentreLayout) => [hidden, ...Object.entries(items).map(([id, { x, y }]) => [id, x, y])]
  expect(at(reconcileWorkcentre(saved, widgets, 12, {}))).toEqual([['x'], ['a', 0, 0], ['b', 4, 0], ['c', 8, 0]])
  const cell = { x: 0, y: 0 }
  expect(at(reconcileWorkcentre(saved, widgets, 12, {}, { b: cell, c: cell }))).toEqual([['x'], ['b', 0, 0], ['c', 0, 4], ['a', 0, 8]])
})

test('a size set by hand starts from what the user saw and does not grow any more', () => {
  const base = [tile('a', 0, 0, 2, 2)]
  const shown = growTilesToFill(base, 12, 10)
  expect(shown).toEqual([tile('a', 0, 0, 12, 10)])
  const sized = resizeTileFromEdge(base, shown, 'a', { w: 9, h: 10 }, 'r', 12, {})
  expect(sized).toEqual([tile('a', 0, 0, 9, 2, { fixW: true })])
  expect(growTilesToFill(sized, 12, 10)).toEqual([tile('a', 0, 0, 9, 10, { fixW: true })])
})

test('the corner with the floating controls stays free, inside the grid or below it', () => {
  const { shown, keep } = layoutWithCornerKeepOut([tile('a', 0, 0, 4, 2)], 4, 10, 3)
  expect([shown[0]?.h, keep]).toMatchObject([7, { x: 0, y: 7, w: 4, h: 3 }])
  expect(layoutWithCornerKeepOut([tile('a', 0, 0, 4, 10)], 4, 10, 3).keep).toMatchObject({ y: 10, h: 3 })
})
