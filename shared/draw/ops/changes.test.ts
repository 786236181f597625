import { expect, test } from 'vitest'
import { INK, solid } from '../doc/paints.ts'
import type { DrawBox, DrawDocV2, DrawMatrix, DrawNode, DrawPathObject } from '../doc/types.ts'
import { factsOf } from '../geometry/facts.ts'
import { rectanglePath } from '../geometry/path.ts'
import { shapeKindPath } from '../geometry/shapes.ts'
import { seededDrawing } from '../seededDrawing.ts'
import { rasterReframesFor } from './artboards.ts'
import { combineDrawShapes } from './combine.ts'
import { groupDrawObjects } from './groups.ts'
import { reshapeObject } from './reshape.ts'
import { transformObjectBy } from './transform.ts'
import { findDrawObjects, walkDrawObjects } from './tree.ts'
import { mirrorMatrix, resetTurnedFrames, slantMatrix, stanceOf, toRotation, toShear } from './turns.ts'

const shape = (id: string, box: DrawBox, more: Partial<DrawPathObject> = {}): DrawPathObject => {
  return { id, type: 'path', path: rectanglePath(box), fill: solid(INK), ...more }
}
const drawing = (...objects: DrawNode[]): DrawDocV2 => ({
  ...seededDrawing(0),
  layers: [{ id: 'l', kind: 'vector', name: 'L', visible: true, locked: false, opacity: 1, blend: 'normal', objects }],
})
const boxes = (doc: DrawDocV2) => walkDrawObjects(doc).map(({ node }) => factsOf(node).bounds)

test('combined shapes take the look of the lowest one, wherever they stood', () => {
  const a = shape('a', { x: 0, y: 0, w: 20, h: 20 }, { shapeKind: 'roundRect', cornerRadius: 3, name: 'Mark' })
  const b = shape('b', { x: 5, y: 0, w: 20, h: 20 }, { fill: solid('#ff0000') })
  const doc = drawing(a, b)
  const united = combineDrawShapes(doc, ['b', 'a'], 'union')
  expect(walkDrawObjects(united.doc)).toMatchObject([{ node: { id: united.newId, name: 'Mark', shapeKind: 'path', fill: solid(INK) } }])
  expect(boxes(united.doc)).toEqual([{ x: 0, y: 0, w: 25, h: 20 }])
  // Inside a group that lies elsewhere its place on the page counts.
  const { doc: grouped, groupId } = groupDrawObjects(doc, findDrawObjects(doc, ['b']), { transform: [1, 0, 0, 1, 10, 0] })
  expect(groupId).not.toBeNull()
  expect(boxes(combineDrawShapes(grouped, ['a', 'b'], 'union').doc)).toContainEqual({ x: 0, y: 0, w: 35, h: 20 })
  const apart = drawing(a, shape('b', { x: 50, y: 0, w: 20, h: 20 }))
  expect(combineDrawShapes(apart, 'ab', 'intersect')).toEqual({ doc: apart, newId: null })
  const covered = combineDrawShapes(drawing(a, shape('c', { x: -5, y: -5, w: 90, h: 90 })), 'ac', 'subtract')
  expect([covered.newId, walkDrawObjects(covered.doc)]).toEqual([null, []])
})

test('an object stands as it was told to, by any way there', () => {
  const image: DrawNode = { id: 'i', type: 'image', x: 10, y: 10, w: 40, h: 20, assetId: 'none' }
  const put = (object: DrawNode, matrix: DrawMatrix) => transformObjectBy(object, matrix, { frameMatrix: true })
  let object: DrawNode = image
  for (const [rotate, shear] of [
    [30, 0],
    [30, 20],
    [-45, 20],
    [-45, -10],
  ] as const) {
    object = put(object, toRotation(stanceOf(object), rotate))
    object = put(object, toShear(stanceOf(object), shear))
    const stance = stanceOf(object)
    expect([Math.round(stance.rotate), Math.round(stance.shear)]).toEqual([rotate, shear])
  }
  // To the right at the top.
  expect(slantMatrix(45)[2]).toBeCloseTo(-1)
  expect([mirrorMatrix(90), mirrorMatrix(0)]).toEqual([
    [-1, 0, 0, 1, 0, 0],
    [1, 0, 0, -1, 0, 0],
  ])
  const turned = drawing({ ...image, rotation: 30 })
  const reset = resetTurnedFrames(turned, 'i')
  expect(boxes(reset)).toEqual(boxes(turned))
  expect(walkDrawObjects(reset)[0]?.node).not.toHaveProperty('rotation')
  expect(resetTurnedFrames(reset, 'i')).toBe(reset)
})

test('a live shape keeps its size and place when its figures change', () => {
  const box = { x: 10, y: 20, w: 100, h: 100 }
  for (const shapeKind of ['star', 'polygon'] as const) {
    const start: DrawNode = { ...shape('s', box, { shapeKind }), path: shapeKindPath(shapeKind, box) }
    // Drawn out in breadth it stays so.
    const wide = transformObjectBy(start, [2, 0, 0, 1, 0, 0])
    const there = reshapeObject(wide, { sides: 9, innerRatio: 0.3 })
    expect(there).toMatchObject({ sides: 9, innerRatio: 0.3 })
    const back = reshapeObject(there, { sides: shapeKind === 'star' ? 5 : 6, innerRatio: 0.5 })
    const rounded = (node: DrawNode) => Object.values(factsOf(node).bounds ?? {}).map((value) => Math.round(value * 1000) / 1000)
    expect(rounded(back)).toEqual(rounded(wide))
  }
})

test('paint covers a larger artboard again, and loses nothing to a smaller or a moved one', () => {
  const before = { x: 0, y: 0, w: 100, h: 100 }
  const blank = drawing()
  const doc: DrawDocV2 = {
    ...blank,
    artboards: [{ id: 'artboard-1', name: 'A', ...before, background: solid(INK) }],
    layers: [{ id: 'p', kind: 'raster', name: 'P', visible: true, locked: false, opacity: 1, blend: 'normal' }],
  }
  const rows: [DrawBox, { dx: number; dy: number } | undefined, unknown][] = [
    [{ ...before, w: 150 }, undefined, [{ to: { ...before, w: 150 }, dx: 0, dy: 0 }]],
    [{ ...before, w: 50 }, undefined, []],
    [{ ...before, x: 900 }, undefined, []],
    [{ ...before, x: -20 }, undefined, [{ to: { x: -20, y: 0, w: 120, h: 100 }, dx: 20, dy: 0 }]],
    [{ ...before, w: 150 }, { dx: 50, dy: 0 }, [{ to: { ...before, w: 150 }, dx: 50, dy: 0 }]],
  ]
  for (const [after, way, expected] of rows) expect(rasterReframesFor(doc, before, after, way)).toMatchObject(expected as object[])
})
