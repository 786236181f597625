import { expect, test } from 'vitest'
import type { DrawNode } from '../doc/types.ts'
import { factsOf } from '../geometry/facts.ts'
import { rectanglePath } from '../geometry/path.ts'
import { seededDrawing } from '../seededDrawing.ts'
import { firstJsonObject, refusalReason, validateScene } from './readScene.ts'
import { fitSceneObjects, sceneToDrawObjects, selectionAsScene } from './sceneObjects.ts'
import type { DrawScene } from './types.ts'

const rect = (more: object = {}) => ({ shape: { kind: 'rect', x: 0, y: 0, w: 10, h: 10 }, fill: '#FFF', ...more })
const box = (node: DrawNode | undefined) => {
  const { h = 0, w = 0, x = 0, y = 0 } = (node && factsOf(node).bounds) ?? {}
  return [x, y, w, h].map(Math.round)
}

test('a reply is kept as far as it can be drawn, and the rest is told', () => {
  expect(firstJsonObject('```json\n{"items": [{"a": "}"}]}\n``` Here you are.')).toEqual({ items: [{ a: '}' }] })
  expect(firstJsonObject('{"a": } {"items": []}')).toBeNull()
  const items = [
    rect({ name: ' a  b ', stroke: { color: 'none', width: 2 } }),
    rect({ shape: { kind: 'rect', x: 0, y: 0, w: 10, h: 4, radius: 3 } }),
    rect({ fill: 'red' }),
    { name: 'g', children: [{ children: [] }] },
    { shape: { kind: 'polygon', cx: 0, cy: 0, r: 5, sides: 3.6 } },
    { shape: { kind: 'path', d: '10 10' } },
  ]
  const { problems, scene } = validateScene({ items })
  expect(scene).toEqual({
    name: 'Generated art',
    items: [
      { shape: { kind: 'rect', x: 0, y: 0, w: 10, h: 10 }, name: 'a b', fill: '#fff' },
      { shape: { kind: 'rect', x: 0, y: 0, w: 10, h: 4 }, fill: '#fff' },
      { shape: { kind: 'rect', x: 0, y: 0, w: 10, h: 10 } },
      { shape: { kind: 'polygon', cx: 0, cy: 0, r: 5, sides: 4 } },
    ],
  })
  expect(problems.map(({ at }) => at)).toEqual([
    ...['items[1].shape.radius', 'items[2].fill', 'items[3].children[0].shape', 'items[3]', 'items[5].shape.d'],
  ])
  expect(validateScene({ items: Array.from({ length: 250 }, () => rect()) }).scene?.items).toHaveLength(200)
  expect(refusalReason(validateScene({ items: [] }).problems)).toBe('items: nothing in the reply could be drawn')
})

test('a scene becomes objects on the artboard, and paths a scene again', () => {
  let count = 0
  const scene: DrawScene = {
    name: 'x',
    items: [
      { shape: { kind: 'rect', x: 100, y: 0, w: 300, h: 100, radius: 8 } },
      { shape: { kind: 'line', x1: 0, y1: 0, x2: 50, y2: 50 } },
      { shape: { kind: 'path', d: 'M0 0' }, fill: '#000000' },
      { name: 'g', children: [{ shape: { kind: 'ellipse', cx: 5, cy: 5, rx: 5, ry: 5 }, fill: 'none' }] },
    ],
  }
  const { nodes, problems } = sceneToDrawObjects(scene, { newId: () => `n${++count}` })
  expect(nodes).toMatchObject([
    { shapeKind: 'roundRect', cornerRadius: 8 },
    { fill: { type: 'none' }, stroke: { width: 1 } },
  ])
  expect(problems.map(({ why }) => why)).toEqual(['the path data drew nothing', 'a shape with no fill and no stroke would be invisible'])
  expect(fitSceneObjects(nodes, { x: 1000, y: 0, w: 800, h: 600 }).map(box)[0]).toEqual([1100, 0, 300, 100])
  expect(fitSceneObjects(nodes, { x: 0, y: 0, w: 200, h: 200 }).map(box)[0]).toEqual([50, 0, 150, 50])

  const path = (id: string): DrawNode => ({
    id,
    type: 'path',
    path: rectanglePath({ x: 0, y: 0, w: 9, h: 9 }),
    fill: { type: 'solid', color: '#123456' },
  })
  const text: DrawNode = { id: 't', type: 'text', x: 0, y: 0, w: 50, text: 'a', fontSize: 9, fill: { type: 'none' } }
  const whole: DrawNode = { id: 'whole', type: 'group', transform: [1, 0, 0, 1, 5, 0], children: [path('a'), path('b')] }
  const mixed: DrawNode = { id: 'mixed', type: 'group', children: [path('c'), text] }
  const blank = seededDrawing(0, [800, 600])
  const doc = { ...blank, layers: blank.layers.slice(0, 1).map((layer) => ({ ...layer, objects: [whole, mixed] })) } as typeof blank
  const found = selectionAsScene(doc, ['whole', 'mixed'], { x: 0, y: 0, w: 800, h: 600 })
  // The text was not described: an answer must not take its place.
  expect(found?.replaceIds).toEqual(['whole', 'c'])
  expect(found?.scene.items[0]).toEqual({ shape: { kind: 'path', d: 'M5 0 L14 0 L14 9 L5 9 Z' }, fill: '#123456' })
})
