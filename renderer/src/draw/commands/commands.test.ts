import { expect, test } from 'vitest'
import { solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawBox, DrawDocV2, DrawNode, DrawPathObject } from '../../../../shared/draw/doc/types.ts'
import { rectanglePath } from '../../../../shared/draw/geometry/path.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { seededDrawing } from '../../../../shared/draw/seededDrawing.ts'
import { currentFill, currentStroke } from '../controls/selectionReads.ts'
import { TestHand } from '../core/testStudio.ts'
import { moveTo, resizeTo, slantTo, turnTo } from '../transform/figures.ts'
import { patchTransformPrefs } from '../transform/prefs.ts'

const shape = (id: string, box: Partial<DrawBox> = {}, more: Partial<DrawPathObject> = {}): DrawPathObject => {
  return { id, type: 'path', path: rectanglePath({ x: 0, y: 0, w: 50, h: 50, ...box }), fill: solid('#000000'), ...more }
}
function open(...objects: DrawNode[]): TestHand {
  const blank = seededDrawing(0, [800, 600])
  const layers = blank.layers.slice(0, 1).map((layer) => ({ ...layer, objects }))
  const hand = new TestHand({ ...blank, layers, activeLayerId: layers[0]?.id } as DrawDocV2)
  hand.studio.select(objects.map(({ id }) => id))
  return hand
}
const layerNames = ({ studio }: TestHand) =>
  studio
    .doc()
    .layers.map(({ name }) => name)
    .join()

test('shapes are united, cut and masked, each a step that goes back', () => {
  const hand = open(shape('a'), shape('b', { x: 30 }), shape('c', { x: 30, y: 30 }))
  const { studio } = hand
  studio.select(['a', 'b'])
  studio.run('object.unite')
  expect(hand.boxes).toContainEqual([0, 0, 80, 50])
  studio.run('edit.selectAll')
  studio.run('object.clip.make')
  expect(hand.objects).toMatchObject([{ type: 'group', clip: true, children: [{}, {}] }])
  expect(hand.labels).toEqual(['Pathfinder', 'Make clipping mask'])
  studio.history.undo()
  studio.history.undo()
  expect(hand.boxes).toHaveLength(3)
  // Apart from each other they have no common part: nothing is deleted.
  studio.select(['a', 'c'])
  const away = open(shape('a'), shape('b', { x: 300 }))
  away.studio.run('object.intersect')
  expect([away.objects.length, away.labels, away.studio.get().status]).toEqual([2, [], expect.stringContaining('do not overlap')])
})

test('a line keeps its own width and colour when one field of many is changed', () => {
  const thin = { paint: solid('#ff0000'), width: 1 }
  const thick = { paint: solid('#00ff00'), width: 10 }
  const hand = open(shape('a', {}, { stroke: thin }), shape('b', {}, { stroke: thick }), shape('c'))
  const strokes = () => hand.objects.map((object) => (object as DrawPathObject).stroke)
  hand.studio.run('object.strokePatch', { dashed: true })
  expect(strokes()).toEqual([{ ...thin, dash: [3, 2] }, { ...thick, dash: [30, 20] }, undefined])
  hand.studio.run('object.strokePatch', { paint: solid('#0000ff') })
  expect(strokes()).toMatchObject([{ width: 1 }, { width: 10 }, { width: 2, paint: solid('#0000ff') }])
  // Dashes go by the width of their line.
  hand.studio.run('object.strokePatch', { width: 5 })
  expect(strokes()).toMatchObject([{ width: 5, dash: [15, 10] }, { width: 5, dash: [15, 10] }, { width: 5 }])
  // A key hands over its event.
  hand.studio.run('object.stroke', new KeyboardEvent('keydown'))
  expect(strokes()).toMatchObject([{ width: 5 }, { width: 5 }, { width: 5 }])
  expect([currentFill(hand.studio.get()), currentStroke(hand.studio.get())?.width]).toEqual([solid('#000000'), 5])
})

test('the colour of text reaches no shape that is selected with it', () => {
  const words = { id: 't', type: 'text', x: 0, y: 0, text: 'Tea', fontSize: 20, fill: solid('#000000') }
  const hand = open(shape('a'), words as DrawNode)
  hand.studio.run('object.textFill', solid('#ff0000'))
  expect(hand.objects).toMatchObject([{ fill: solid('#000000') }, { fill: solid('#ff0000') }])
})

test('what comes while one press lasts is one step', () => {
  const hand = open(shape('a'))
  const { history } = hand.studio
  const press = {}
  for (const color of ['#111111', '#222222', '#333333']) history.together(press, () => hand.studio.run('object.fill', solid(color)))
  history.together({}, () => hand.studio.run('object.fill', solid('#444444')))
  expect(hand.labels).toEqual(['Fill', 'Fill'])
  history.undo()
  expect(hand.objects).toMatchObject([{ fill: solid('#333333') }])
  history.undo()
  expect(hand.objects).toMatchObject([{ fill: solid('#000000') }])
})

test('figures move, scale, turn and slant about the reference point, and the last one can be repeated', () => {
  patchTransformPrefs({ refPoint: 'tl', constrain: true })
  const hand = open(shape('a', { x: 100, y: 100, w: 100 }))
  const { studio } = hand
  moveTo(studio, 'x', 20)
  resizeTo(studio, 'w', 200)
  expect(hand.boxes).toEqual([[20, 100, 200, 100]])
  studio.run('object.transformAgain')
  expect(hand.boxes).toEqual([[20, 100, 400, 200]])
  turnTo(studio, 90)
  expect(hand.boxes).toEqual([[20, -300, 200, 400]])
  slantTo(studio, 90)
  resizeTo(studio, 'w', 0)
  moveTo(studio, 'x', 20)
  expect(hand.labels).toEqual(['Move', 'Scale', 'Transform Again', 'Rotate'])
  studio.run('object.flipHorizontal')
  expect(hand.boxes).toEqual([[-180, -300, 200, 400]])
  patchTransformPrefs({ refPoint: 'c', constrain: false })
})

test('artboards are made, named, ordered and made of rectangles', async () => {
  const hand = open(shape('a'), shape('b', { x: 100, w: 200 }))
  const { studio } = hand
  const names = () => studio.doc().artboards.map(({ name }) => name)
  studio.run('artboard.new')
  studio.run('artboard.rename', { name: 'Card' })
  studio.run('artboard.reorder', { id: activeArtboard(studio.doc()).id, index: 0 })
  studio.run('artboard.convert')
  expect([names(), hand.objects]).toEqual([['Card', 'Artboard 1', 'Artboard 3', 'Artboard 4'], []])
  expect(studio.get().status).toBe('Made 2 artboards: Artboard 3, Artboard 4.')
  studio.run('artboard.delete')
  studio.run('view.nextArtboard')
  expect(studio.get().status).toBe('Artboard 1 of 3: Card')
  studio.run('artboard.patch', { id: activeArtboard(studio.doc()).id, patch: { w: 5 }, label: 'Artboard size' })
  await studio.settle()
  expect(activeArtboard(studio.doc()).w).toBe(16)
  studio.run('artboard.rename', { name: '  ' })
  expect([names()[0], studio.get().status]).toEqual(['Card', 'An artboard needs a name.'])
})

test('layers change their order, copy and merge, and keep how they looked', () => {
  const hand = open(shape('a'))
  const { studio } = hand
  const top = () => studio.doc().layers.at(-1)?.id
  studio.run('layer.newVector')
  studio.run('layer.patch', { id: top(), patch: { name: 'Top', opacity: 0.5 } })
  studio.history.commit({
    ...studio.doc(),
    layers: studio.doc().layers.map((layer) => (layer.id === top() ? { ...layer, objects: [shape('b')] } : layer)) as DrawDocV2['layers'],
  })
  studio.run('layer.move', { id: top(), delta: -1 })
  expect(layerNames(hand)).toMatch(/^Top,/)
  studio.run('layer.move', { id: studio.doc().layers[0]?.id, delta: 1 })
  studio.run('layer.mergeDown', top())
  expect(hand.objects).toMatchObject([{ id: 'a' }, { type: 'group', opacity: 0.5, children: [{ id: 'b' }] }])
  studio.run('layer.delete')
  expect([studio.doc().layers.length, studio.get().status]).toEqual([1, 'A document needs at least one layer.'])
})
