import { expect, test } from 'vitest'
import type { DrawPath, DrawPoint } from '../doc/types.ts'
import { flattened, pointInPolygons, rectanglePath } from '../geometry/path.ts'
import { ellipsePath } from '../geometry/shapes.ts'
import { seededRandom } from '../seededDrawing.ts'
import { type BooleanPathOp, combineAllPaths, combinePaths } from './combinePaths.ts'

const OPERATIONS: Readonly<Record<BooleanPathOp, (inA: boolean, inB: boolean) => boolean>> = {
  union: (a, b) => a || b,
  intersect: (a, b) => a && b,
  subtract: (a, b) => a && !b,
  exclude: (a, b) => a !== b,
}
const isInside = (path: DrawPath, point: DrawPoint) => pointInPolygons(flattened(path), point, path.fillRule)

test('a point lies in the combined shape exactly when it should', () => {
  const random = seededRandom(11)
  const whole = (most: number) => Math.floor(random() * most)
  // From a small grid, so that sides and corners are shared and outlines cross themselves.
  const polygon = (): DrawPath => {
    const nodes = Array.from({ length: 4 + whole(5) }, () => ({ x: 10 * whole(6), y: 10 * whole(6) }))
    return { subpaths: [{ closed: true, nodes }], ...(whole(2) && { fillRule: 'evenodd' as const }) }
  }
  const wrong: unknown[] = []
  for (let round = 0; round < 150; round++) {
    const [a, b] = [polygon(), polygon()]
    for (const [operation, holds] of Object.entries(OPERATIONS)) {
      const made = combinePaths(a, b, operation as BooleanPathOp)
      for (let at = 0; at < 20; at++) {
        // Never on a line between two points of the grid.
        const point = { x: 60 * random(), y: 60 * random() }
        if (isInside(made, point) !== holds(isInside(a, point), isInside(b, point))) wrong.push({ round, operation, point })
      }
    }
  }
  // Rounding to thousandths may move a side past a point.
  expect(wrong.length).toBeLessThan(3)
})

test('what is empty leaves the other one, or nothing', () => {
  const square = rectanglePath({ x: 0, y: 0, w: 10, h: 10 })
  const line: DrawPath = {
    subpaths: [
      {
        closed: false,
        nodes: [
          { x: 0, y: 0 },
          { x: 9, y: 9 },
        ],
      },
    ],
  }
  const counts = (['union', 'exclude', 'intersect', 'subtract'] as const).map((operation) => [
    combinePaths(line, square, operation).subpaths.length,
    combinePaths(square, line, operation).subpaths.length,
  ])
  expect(counts).toEqual([
    [1, 1],
    [1, 1],
    [0, 0],
    [0, 1],
  ])
})

test('many shapes are combined at once', () => {
  const circles = Array.from({ length: 400 }, (_, at) => ellipsePath({ x: 8 * (at % 20), y: 8 * Math.floor(at / 20), w: 10, h: 10 }))
  const ground = rectanglePath({ x: 0, y: 0, w: 200, h: 200 })
  expect(combineAllPaths(circles, 'union').subpaths.length).toBeGreaterThan(1)
  const cut = combineAllPaths([ground, ...circles], 'subtract')
  expect([isInside(cut, { x: 5, y: 5 }), isInside(cut, { x: 190, y: 190 })]).toEqual([false, true])
})
