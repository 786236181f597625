import { expect, test } from 'vitest'
import { solid } from '../doc/paints.ts'
import type { DrawDocV2, DrawNode, DrawPath, DrawPathObject, DrawPoint, DrawSubpath } from '../doc/types.ts'
import { cubicPoint } from '../geometry/cubic.ts'
import { knifeDividePath } from '../geometry/knife.ts'
import { flattened, rectanglePath, subpathSegments } from '../geometry/path.ts'
import { ellipsePath } from '../geometry/shapes.ts'
import { distanceToPolyline } from '../geometry/trail.ts'
import { seededDrawing } from '../seededDrawing.ts'
import {
  cutPathsAtPoints,
  deleteDrawAnchors,
  extendOpenPath,
  findPathObject,
  insertDrawAnchor,
  joinPathEnds,
  joinSelectedPathEnds,
  moveAnchorsBy,
  roundDrawCorners,
  smoothBrushPaths,
  splitPathAtPoints,
} from './anchors.ts'
import { autoSimplifyPrecision, countPathPoints, simplifyPaths } from './simplify.ts'

const pathOf = (id: string, path: DrawPath, extra: Partial<DrawPathObject> = {}): DrawPathObject => ({
  id,
  type: 'path',
  path,
  fill: solid('#000000'),
  ...extra,
})
const open = (...points: [number, number][]): DrawPath => ({ subpaths: [{ closed: false, nodes: points.map(([x, y]) => ({ x, y })) }] })
function drawing(...objects: DrawNode[]): DrawDocV2 {
  const blank = seededDrawing(0, [800, 600])
  return { ...blank, layers: blank.layers.slice(0, 1).map((layer) => ({ ...layer, objects })), activeLayerId: 'lyr-1' } as DrawDocV2
}
const subpathOf = (doc: DrawDocV2, id: string, si = 0) => findPathObject(doc, id)?.path.subpaths[si] as DrawSubpath
const places = (doc: DrawDocV2, id: string) => subpathOf(doc, id).nodes.map(({ x, y }) => [Math.round(x), Math.round(y)])

function area({ fillRule: _, ...path }: DrawPath): number {
  const rings = flattened(path)
  const signed = rings.map((ring) =>
    ring.reduce(
      (sum, { x, y }, at) => sum + (x * (ring[(at + 1) % ring.length]?.y ?? 0) - (ring[(at + 1) % ring.length]?.x ?? 0) * y) / 2,
      0,
    ),
  )
  const outer = Math.max(...signed.map(Math.abs))
  return 2 * outer - signed.reduce((sum, one) => sum + Math.abs(one), 0)
}

test('a cut shape falls into pieces that together are the shape', () => {
  const square = rectanglePath({ x: 0, y: 0, w: 100, h: 100 })
  const ring: DrawPath = { subpaths: [...square.subpaths, ...ellipsePath({ x: 30, y: 30, w: 40, h: 40 }).subpaths], fillRule: 'evenodd' }
  const rows: [string, DrawPath, [number, number][], number | undefined, number?][] = [
    [
      'straight across',
      square,
      [
        [-10, 50],
        [110, 50],
      ],
      2,
    ],
    [
      'along a bent line',
      square,
      [
        [-10, 20],
        [50, 80],
        [110, 20],
      ],
      2,
    ],
    [
      'through a hole',
      ring,
      [
        [-10, 50],
        [110, 50],
      ],
      2,
    ],
    [
      'into a hole only',
      ring,
      [
        [-10, 50],
        [50, 50],
      ],
      1,
    ],
    [
      'beside it',
      square,
      [
        [-10, -10],
        [110, -10],
      ],
      undefined,
    ],
    [
      'not all through',
      square,
      [
        [-10, 50],
        [50, 50],
      ],
      undefined,
    ],
    [
      'one of two',
      { subpaths: [...square.subpaths, ...rectanglePath({ x: 200, y: 0, w: 10, h: 10 }).subpaths] },
      [
        [50, -10],
        [50, 110],
      ],
      3,
    ],
  ]
  for (const [name, path, cut, count] of rows) {
    const pieces = knifeDividePath(
      path,
      cut.map(([x, y]) => ({ x, y })),
    )
    expect(pieces?.length, name).toBe(count)
    if (pieces && name !== 'one of two')
      expect(
        pieces.reduce((sum, piece) => sum + area(piece), 0),
        name,
      ).toBeCloseTo(area(path), -1)
  }
})

test('open ends join where they lie, also across groups of another scale, and a single path closes', () => {
  const group: DrawNode = { id: 'g', type: 'group', children: [pathOf('b', open([10, 0], [15, 0]))], transform: [2, 0, 0, 2, 0, 0] }
  const doc = drawing(pathOf('a', open([0, 0], [10, 0])), group)
  const joined = joinPathEnds(doc, { id: 'a', si: 0, end: 'end' }, { id: 'b', si: 0, end: 'start' })
  expect(joined && [places(joined.doc, 'a'), findPathObject(joined.doc, 'b')]).toEqual([
    [
      [0, 0],
      [10, 0],
      [20, 0],
      [30, 0],
    ],
    undefined,
  ])
  const closed = joined && joinSelectedPathEnds(joined.doc, ['a'])
  expect(closed && subpathOf(closed.doc, 'a').closed).toBe(true)
  expect(joinPathEnds(doc, { id: 'a', si: 0, end: 'end' }, { id: 'a', si: 0, end: 'end' })).toBeUndefined()
  // The joined subpath stands after the one that goes.
  const two = drawing(pathOf('a', { subpaths: [...open([0, 0], [1, 0]).subpaths, ...open([5, 0], [9, 0]).subpaths] }))
  const one = joinPathEnds(two, { id: 'a', si: 1, end: 'start' }, { id: 'a', si: 0, end: 'end' })
  expect(one && [one.si, subpathOf(one.doc, 'a').nodes.length]).toEqual([0, 4])
})

test('scissors open a closed path and part an open one; at its own end there is nothing to cut', () => {
  const doc = drawing(
    pathOf('box', rectanglePath({ x: 0, y: 0, w: 10, h: 10 }), { shapeKind: 'rect' }),
    pathOf('line', open([0, 0], [10, 0])),
  )
  const opened = splitPathAtPoints(doc, 'box', [{ si: 0, seg: 1, t: 0 }])
  expect([opened.ids, subpathOf(opened.doc, 'box').closed, findPathObject(opened.doc, 'box')?.shapeKind]).toEqual([['box'], false, 'path'])
  expect(splitPathAtPoints(doc, 'line', [{ si: 0, seg: 0, t: 0.5 }]).ids).toHaveLength(2)
  for (const t of [0, 1]) expect(splitPathAtPoints(doc, 'line', [{ si: 0, seg: 0, t }]).doc).toBe(doc)
})

test('anchors are put in without a change of the line, and taken out again', () => {
  const circle = ellipsePath({ x: 0, y: 0, w: 100, h: 100 })
  const doc = drawing(pathOf('o', circle, { shapeKind: 'ellipse' }))
  const { doc: more, ref } = insertDrawAnchor(doc, { id: 'o', si: 0, seg: 3, t: 0.3 })
  expect(ref).toEqual({ id: 'o', si: 0, ni: 4 })
  const outline = flattened(circle)[0] as DrawPoint[]
  for (const segment of subpathSegments(subpathOf(more, 'o')))
    expect(distanceToPolyline(cubicPoint(segment, 0.4), [...outline, outline[0] as DrawPoint])).toBeLessThan(0.3)
  expect(ref && countPathPoints(deleteDrawAnchors(more, [ref]), ['o'])).toBe(4)
  const gone = deleteDrawAnchors(drawing(pathOf('l', open([0, 0], [1, 1]))), [{ id: 'l', si: 0, ni: 0 }])
  expect(findPathObject(gone, 'l')).toBeUndefined()
})

test('moving anchors in a turned group goes the way of the hand, and nothing else changes', () => {
  const group: DrawNode = { id: 'g', type: 'group', children: [pathOf('a', open([0, 0], [10, 0]))], transform: [0, 1, -1, 0, 0, 0] }
  const doc = drawing(group)
  expect(places(moveAnchorsBy(doc, [{ id: 'a', si: 0, ni: 1 }], 5, 0), 'a')).toEqual([
    [0, 0],
    [10, -5],
  ])
  expect(moveAnchorsBy(doc, [{ id: 'a', si: 0, ni: 7 }], 5, 0)).toBe(doc)
})

test('rounding tells which anchors the corners have become', () => {
  const doc = drawing(pathOf('box', rectanglePath({ x: 0, y: 0, w: 100, h: 100 })))
  const { doc: next, refs } = roundDrawCorners(
    doc,
    [0, 2].map((ni) => ({ id: 'box', si: 0, ni })),
    10,
  )
  expect([refs.map(({ ni }) => ni), countPathPoints(next, ['box'])]).toEqual([[0, 1, 3, 4], 6])
  const circle = drawing(pathOf('o', ellipsePath({ x: 0, y: 0, w: 10, h: 10 })))
  expect(roundDrawCorners(circle, [{ id: 'o', si: 0, ni: 0 }], 3).doc).toBe(circle)
})

test('an open path goes on from either end', () => {
  const doc = drawing(pathOf('a', open([0, 0], [10, 0])))
  expect(
    places(
      extendOpenPath(
        doc,
        { id: 'a', si: 0, end: 'start' },
        [
          { x: 0, y: 0 },
          { x: -5, y: 0 },
        ],
        false,
      ),
      'a',
    ),
  ).toEqual([
    [10, 0],
    [0, 0],
    [-5, 0],
  ])
  expect(
    subpathOf(
      extendOpenPath(
        doc,
        { id: 'a', si: 0, end: 'end' },
        [
          { x: 10, y: 0 },
          { x: 5, y: 9 },
        ],
        true,
      ),
      'a',
    ).closed,
  ).toBe(true)
})

test('the eraser takes away what lies under it, and leaves the start of a closed line whole', () => {
  const doc = drawing(pathOf('box', rectanglePath({ x: 0, y: 0, w: 100, h: 100 })), pathOf('line', open([100, 200], [100, 300])))
  const trail = [130, 100].map((x) => ({ x, y: 50 }))
  const cut = cutPathsAtPoints(doc, ['box', 'line'], trail, 10)
  expect([cut.ids, places(cut.doc, 'box')]).toEqual([
    ['box', 'line'],
    [
      [100, 60],
      [100, 100],
      [0, 100],
      [0, 0],
      [100, 0],
      [100, 40],
    ],
  ])
  expect(cutPathsAtPoints(doc, ['line'], [{ x: 100, y: 250 }], 10).ids).toHaveLength(2)
  expect(cutPathsAtPoints(doc, ['box'], [{ x: 50, y: 50 }], 10).doc).toBe(doc)
})

test('smoothing calms what the brush touched, and simplifying leaves a line that is nearly the same', () => {
  const wave = open(...Array.from({ length: 41 }, (_, at): [number, number] => [at * 10, (at % 2) * 4]))
  const doc = drawing(pathOf('w', wave))
  const trail = Array.from({ length: 20 }, (_, at) => ({ x: at * 10, y: 2 }))
  const calm = smoothBrushPaths(doc, ['w'], trail, { radius: 8, fidelity: 100 })
  const [before, after] = [subpathOf(doc, 'w').nodes, subpathOf(calm, 'w').nodes]
  expect(after.length).toBeLessThan(before.length)
  expect(after.at(-1)).toEqual(before.at(-1))
  expect(smoothBrushPaths(doc, ['w'], [{ x: 0, y: 100 }], { radius: 8, fidelity: 100 })).toBe(doc)

  const round = Array.from({ length: 60 }, (_, at): [number, number] => [200 + 100 * Math.cos(at / 9.55), 200 + 100 * Math.sin(at / 9.55)])
  const many = drawing(pathOf('o', { subpaths: [{ closed: true, nodes: round.map(([x, y]) => ({ x, y })) }] }))
  const options = { precision: 50, angleThreshold: 90, straightLines: false }
  const precision = autoSimplifyPrecision(many, ['o'], options)
  const simple = simplifyPaths(many, ['o'], { ...options, precision })
  expect(countPathPoints(simple, ['o'])).toBeLessThan(20)
  const outline = flattened(findPathObject(simple, 'o')?.path as DrawPath)[0] as DrawPoint[]
  for (const [x, y] of round) expect(distanceToPolyline({ x, y }, outline)).toBeLessThan(0.6)
  const box = drawing(pathOf('b', rectanglePath({ x: 0, y: 0, w: 100, h: 100 })))
  expect(simplifyPaths(box, ['b'], { ...options, precision: 0 })).toBe(box)
})
