import { expect, test } from 'vitest'
import type { DrawBox, DrawDocV2, DrawMatrix, DrawPathObject } from '../doc/types.ts'
import { cubicLength } from '../geometry/cubic.ts'
import { factsOf } from '../geometry/facts.ts'
import { invertMatrix, multiplyMatrix, rotationAbout, scaleAbout } from '../geometry/matrix.ts'
import { pathBounds, rectanglePath, subpathSegments, transformPathNodes } from '../geometry/path.ts'
import { insertAnchorAt, splitSubpathAtParams } from '../geometry/subpaths.ts'
import { seededDrawing, seededRandom } from '../seededDrawing.ts'
import { arrangeDrawObjects, distributeDrawSpacing, type StackDirection } from './arrange.ts'
import { makeClippingMask, makeCompoundPath, releaseClippingMasks, releaseCompoundPath } from './clip.ts'
import { groupDrawObjects, ungroupDrawObjects } from './groups.ts'
import { transformObjectBy } from './transform.ts'
import { findDrawObjects, parentsMatrix, walkDrawObjects } from './tree.ts'

const rounded = ({ x, y, w, h }: DrawBox) => [x, y, w, h].map((value) => Math.round(value * 100) / 100 + 0)
/** Where every path lies on the page. */
const lying = (doc: DrawDocV2) =>
  Object.fromEntries(
    walkDrawObjects(doc).flatMap(({ node, parents }) => {
      const bounds = node.type === 'path' && pathBounds(transformPathNodes(node.path, parentsMatrix(parents)))
      return bounds ? [[node.id, rounded(bounds)]] : []
    }),
  )

test('what changes its place in the tree keeps its place on the page', () => {
  const random = seededRandom(5)
  const start = seededDrawing(60)
  const where = lying(start)
  for (let round = 0; round < 20; round++) {
    const ids = Array.from({ length: 5 }, () => `obj-${Math.floor(60 * random())}`)
    const { doc: grouped, groupId } = groupDrawObjects(start, findDrawObjects(start, ids))
    expect(groupId).not.toBeNull()
    expect(lying(grouped)).toEqual(where)
    expect(lying(ungroupDrawObjects(grouped, [groupId ?? '']).doc)).toEqual(where)
  }
})

const square = (id: string, x: number, size = 10): DrawPathObject => {
  return { id, type: 'path', path: rectanglePath({ x, y: 0, w: size, h: size }), fill: { type: 'solid', color: '#ff0000' } }
}
const row = (...objects: DrawPathObject[]): DrawDocV2 => ({
  ...seededDrawing(0),
  layers: [{ id: 'l', kind: 'vector', name: 'L', visible: true, locked: false, opacity: 1, blend: 'normal', objects }],
})
const order = (doc: DrawDocV2) =>
  walkDrawObjects(doc)
    .map(({ node }) => node.id)
    .join('')

test('the order of a stack, with what is chosen keeping its own', () => {
  const doc = row(...[...'abcde'].map((id) => square(id, 0)))
  const rows: [string, StackDirection, string][] = [
    ['bd', 'front', 'acebd'],
    ['bd', 'back', 'bdace'],
    ['bd', 'forward', 'acbed'],
    ['bd', 'backward', 'badce'],
    ['de', 'forward', 'abcde'],
  ]
  for (const [ids, direction, after] of rows) expect(order(arrangeDrawObjects(doc, ids, direction))).toBe(after)
})

test('gaps become equal between the two at the ends', () => {
  const spread = distributeDrawSpacing(row(square('a', 0), square('b', 12), square('c', 70, 30)), 'abc', 'h')
  expect(Object.values(lying(spread)).map(([x]) => x)).toEqual([0, 35, 70])
})

test('masks and compound paths come apart into what they were made of', () => {
  const doc = row(square('a', 0), square('b', 5), square('c', 8))
  const masked = makeClippingMask(doc, 'abc')
  expect(walkDrawObjects(masked.doc)[0]?.node).toMatchObject({ clip: true, children: [{ id: 'a' }, { id: 'b' }, { id: 'c' }] })
  const released = releaseClippingMasks(masked.doc, [masked.groupId ?? ''])
  expect(order(ungroupDrawObjects(released.doc, released.ids).doc)).toBe('abc')
  const { doc: made, newId } = makeCompoundPath(doc, 'abc')
  expect(walkDrawObjects(made)).toMatchObject([{ node: { path: { subpaths: [{}, {}, {}] } } }])
  expect(Object.values(lying(releaseCompoundPath(made, [newId ?? '']).doc))).toEqual(Object.values(lying(doc)))
})

test('a transform is taken back by its opposite', () => {
  const matrices: DrawMatrix[] = [
    rotationAbout(30, { x: 40, y: 9 }),
    scaleAbout(-2, 0.5, { x: 3, y: 3 }),
    multiplyMatrix([1, 0, 0.4, 1, 0, 0], rotationAbout(70, { x: 0, y: 0 })),
  ]
  for (const { node } of walkDrawObjects(seededDrawing(60)))
    for (const matrix of matrices) {
      const there = transformObjectBy(node, matrix)
      const { bounds } = factsOf(transformObjectBy(there, invertMatrix(matrix) ?? matrix))
      expect(bounds && rounded(bounds), node.id).toEqual(rounded(factsOf(node).bounds as DrawBox))
    }
})

test('a curve keeps its course when an anchor is added, and its length when it is cut', () => {
  const { node } = walkDrawObjects(seededDrawing(1)).find(({ node: { type } }) => type === 'path') ?? {}
  const [subpath] = node?.type === 'path' ? node.path.subpaths : []
  if (!subpath) throw new Error('no path')
  const length = (...parts: (typeof subpath)[]) => parts.flatMap(subpathSegments).reduce((sum, part) => sum + cubicLength(part), 0)
  const { sp } = insertAnchorAt(subpath, 3, 0.3)
  expect(sp.nodes.length).toBe(subpath.nodes.length + 1)
  expect(length(sp)).toBeCloseTo(length(subpath), 2)
  const parts = splitSubpathAtParams(subpath, [
    { seg: 1, t: 0.5 },
    { seg: 7, t: 0.2 },
  ])
  expect(parts.map(({ closed }) => closed)).toEqual([false, false])
  expect(length(...parts)).toBeCloseTo(length(subpath), 2)
})
