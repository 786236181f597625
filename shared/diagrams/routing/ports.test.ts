import { expect, test } from 'vitest'
import { findIdx, lowerIdx, uniqSorted, upperIdx } from './coordinates.ts'
import { candidates, facingBias } from './ports.ts'
import { cornerBetween, headingOf, lastHeading } from './routeEdge.ts'
import { insideRegion } from './search.ts'

test('a named port is the only candidate, else the shape offers its own', () => {
  expect(candidates('p:2:-1', [])).toEqual([{ fx: 1, fy: 0, id: 'p:1:0', side: 'top', explicit: true }])
  expect(candidates('nonsense', []).map((each) => each.id)).toEqual(['top', 'right', 'bottom', 'left'])
  expect(candidates(undefined, [[0.25, 0]])).toMatchObject([{ id: 'p:0.25:0', explicit: false }])
})

test('facing away costs most', () => {
  const [right, here] = [
    { x: 1, y: 0 },
    { x: 0, y: 0 },
  ]
  const costs = [here, { x: 9, y: 0 }, { x: 0, y: 9 }, { x: -9, y: 0 }].map((to) => facingBias(right, here, to, 40))
  expect(costs).toEqual([0, 0, 40, 80])
})

test('coordinates are found within a tolerance', () => {
  expect(uniqSorted([3, Number.NaN, 1, 1.0000005, Number.POSITIVE_INFINITY, 2])).toEqual([1, 2, 3])
  const list = [0, 10, 20]
  expect([findIdx(list, 10.0000009), findIdx(list, 10.000002)]).toEqual([1, -1])
  expect([lowerIdx(list, 9.9999995), lowerIdx(list, 25)]).toEqual([1, 3])
  expect([upperIdx(list, 10.0000005), upperIdx(list, -5)]).toEqual([1, -1])
})

test('headings and corners', () => {
  const o = { x: 0, y: 0 }
  expect([headingOf(o, { x: 5, y: 5 }), headingOf(o, { x: -5, y: 5 }), headingOf(o, o)]).toEqual([0, 2, 0])
  expect(lastHeading([o, { x: 0, y: 9 }, { x: 0, y: 9 }], 2)).toBe(1)
  expect(lastHeading([o], 2)).toBe(2)
  expect(cornerBetween(o, { x: 10, y: 10 }, 1)[1]).toEqual({ x: 0, y: 10 })
  expect(cornerBetween(o, { x: 10, y: 0.0000005 }, 1)).toHaveLength(2)
  const region = { x1: 0, y1: 0, x2: 10, y2: 10 }
  expect([insideRegion({ pts: [{ x: 10.5, y: 0 }] }, region), insideRegion({ pts: [{ x: 10.6, y: 0 }] }, region)]).toEqual([true, false])
})
