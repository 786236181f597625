import * as fc from 'fast-check'
import { expect, it } from 'vitest'
import { alignRects, distributeRects } from './alignRects.ts'
import { columnsFor, layoutTidy, squareColumns, TIDY_MODES } from './layouts.ts'

const items = (...sizes: [number, number][]) => sizes.map(([w, h], index) => ({ id: String(index), w, h }))

it('fills rows and shares what is left among them', () => {
  const row = layoutTidy(items([300, 100], [300, 80], [300, 200]), { mode: 'flow' }, 1000)
  expect(row.map(({ x, y, w, h }) => [x, y, w, h])).toEqual([
    [60, 60, 307, 125],
    [407, 60, 307, 100],
    [754, 60, 307, 200],
  ])
  expect(layoutTidy(items([1500, 100], [200, 50]), { mode: 'flow' }, 1000).map(({ x, y, w }) => [x, y, w])).toEqual([
    [60, 60, 1500],
    [60, 200, 250],
  ])
})

it('prefers even grids', () => {
  expect([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 16].map(squareColumns)).toEqual([1, 2, 3, 2, 3, 3, 4, 4, 3, 5, 4, 4])
  expect([columnsFor({ cols: 10 }, 4), columnsFor({ rows: 2 }, 5), columnsFor({}, 5)]).toEqual([4, 3, 3])
})

const size = fc.record({ w: fc.integer({ min: 40, max: 900 }), h: fc.integer({ min: 40, max: 900 }) })
it.each(TIDY_MODES)('"%s" keeps every widget and lets none cover another', (mode) => {
  fc.assert(
    fc.property(fc.array(size, { maxLength: 14 }), fc.integer({ min: 300, max: 3000 }), (sizes, width) => {
      const placed = layoutTidy(
        sizes.map((one, index) => ({ id: String(index), ...one })),
        { mode },
        width,
      )
      expect(new Set(placed.map(({ id }) => id)).size).toBe(sizes.length)
      for (const a of placed) {
        for (const b of placed) {
          if (a.id < b.id) expect(a.x + a.w <= b.x || b.x + b.w <= a.x || a.y + a.h <= b.y || b.y + b.h <= a.y).toBe(true)
        }
      }
    }),
  )
})

it('aligns to the outer edge and leaves equal gaps', () => {
  const rects = [
    { id: 'a', x: 0, y: 10, width: 100, height: 50 },
    { id: 'b', x: 300, y: 0, width: 50, height: 20 },
    { id: 'c', x: 120, y: 90, width: 50, height: 30 },
  ]
  expect(alignRects(rects, 'right').map(({ x }) => x)).toEqual([250, 300, 300])
  expect(alignRects(rects, 'middle').map(({ y }) => y)).toEqual([35, 50, 45])
  expect(distributeRects(rects, 'horizontal')).toEqual([
    { id: 'a', x: 0, y: 10 },
    { id: 'c', x: 175, y: 90 },
    { id: 'b', x: 300, y: 0 },
  ])
  const wide = [{ id: 'wide', x: 50, y: 0, width: 500, height: 50 }, ...rects]
  const placed = distributeRects(wide, 'horizontal')
  expect([placed[0], placed.at(-1)]).toEqual([
    { id: 'a', x: 0, y: 10 },
    { id: 'b', x: 300, y: 0 },
  ])
})
