import { expect, test } from 'vitest'
import { INK, solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawBox, DrawDocV2, DrawNode, DrawPathObject } from '../../../../shared/draw/doc/types.ts'
import { rectanglePath } from '../../../../shared/draw/geometry/path.ts'
import { seededDrawing } from '../../../../shared/draw/seededDrawing.ts'
import type { PlaceItem } from '../core/placeQueue.ts'
import { type Place, TestHand } from '../core/testStudio.ts'
import { endTyping, typeText } from '../type/typing.ts'
import { penIntentAt } from './penIntent.ts'
import { listDrawTools } from './registry.ts'

const box = (id: string, x: number, y: number, size = 100): DrawPathObject => ({
  id,
  type: 'path',
  path: rectanglePath({ x, y, w: size, h: size }),
  fill: solid('#ff0000'),
})
const line = (id: string, ...points: Place[]): DrawPathObject => ({
  id,
  type: 'path',
  path: { subpaths: [{ closed: false, nodes: points.map(([x, y]) => ({ x, y })) }] },
  fill: { type: 'none' },
  stroke: { paint: solid(INK), width: 2 },
})
function open(tool: string, ...objects: DrawNode[]): TestHand {
  const blank = seededDrawing(0, [800, 600])
  const layers = blank.layers.slice(0, 1).map((layer) => ({ ...layer, objects }))
  const hand = new TestHand({ ...blank, layers, activeLayerId: 'lyr-1' } as DrawDocV2)
  hand.studio.set({ snapOn: false, tool })
  return hand
}
const clicks = (hand: TestHand, ...places: Place[]) => {
  for (const place of places) hand.drag([place])
}
const path = (hand: TestHand, at = -1) => hand.objects.at(at) as DrawPathObject
const nodes = (hand: TestHand, at = -1) =>
  path(hand, at).path.subpaths.flatMap((subpath) => subpath.nodes.map(({ x, y }) => [Math.round(x), Math.round(y)]))

test('every tool is there, each with a place of its own', () => {
  const tools = listDrawTools()
  expect(tools).toHaveLength(35)
  const keys = tools.flatMap(({ key }) => (key ? [key.toLowerCase()] : []))
  expect(new Set(keys).size).toBe(keys.length)
})

test('the pen closes on its first anchor, goes on from an end, and joins another one', () => {
  const hand = open('pen')
  const { studio } = hand
  clicks(hand, [100, 100], [200, 100])
  hand.drag([
    [200, 200],
    [150, 250],
  ])
  expect([hand.objects.length, penIntentAt(studio.get(), { x: 102, y: 100 }).kind]).toEqual([0, 'close'])
  clicks(hand, [100, 100])
  expect([hand.labels, path(hand).path.subpaths[0]?.closed, path(hand).fill]).toEqual([['Pen'], true, studio.get().fill])
  expect(path(hand).path.subpaths[0]?.nodes[2]).toEqual({ x: 200, y: 200, outX: 150, outY: 250, inX: 250, inY: 150 })

  studio.select([])
  clicks(hand, [400, 100], [500, 100])
  hand.key('Enter')
  studio.select([])
  clicks(hand, [500, 100], [500, 200])
  // Another tool finishes what is half made.
  hand.key('v')
  expect([hand.labels, nodes(hand)]).toEqual([
    ['Pen', 'Pen', 'Pen'],
    [
      [400, 100],
      [500, 100],
      [500, 200],
    ],
  ])
  hand.key('p')
  studio.select([])
  clicks(hand, [600, 300], [600, 200], [500, 200])
  expect([hand.objects.length, nodes(hand).length]).toEqual([2, 5])
})

test('the keys for deleting and undoing take back the anchors of a path that is being drawn, and else what is chosen', () => {
  const hand = open('pen', box('a', 300, 300))
  clicks(hand, [100, 100], [200, 100], [200, 200], [100, 200])
  hand.key('Backspace')
  hand.studio.run('edit.undo')
  expect([hand.studio.get().pen?.length, hand.objects.length]).toEqual([2, 1])
  hand.key('Enter')
  hand.key('a')
  clicks(hand, [300, 300])
  hand.key('ArrowLeft', { shiftKey: true })
  expect(nodes(hand, 0)[0]).toEqual([290, 300])
  hand.key('Delete')
  expect([path(hand, 0).path.subpaths[0]?.closed, nodes(hand, 0).length, hand.objects.length]).toEqual([false, 3, 2])
})

test('the pen keeps its anchors when the path it goes on from is gone', () => {
  const hand = open('pen', line('a', [100, 100], [200, 100]))
  clicks(hand, [200, 100], [300, 100], [300, 200])
  hand.studio.history.commit({
    ...hand.studio.doc(),
    layers: hand.studio.doc().layers.map((layer) => ({ ...layer, objects: [] })),
  } as DrawDocV2)
  hand.studio.run('pen.finish')
  expect(nodes(hand)).toHaveLength(3)
})

test('over a selected path the pen adds and takes away anchors', () => {
  const hand = open('pen', box('a', 100, 100))
  hand.studio.select(['a'])
  clicks(hand, [150, 100])
  expect([hand.labels, nodes(hand).length]).toEqual([['Add anchor point'], 5])
  clicks(hand, [200, 200])
  expect([hand.labels.at(-1), nodes(hand).length]).toEqual(['Delete anchor point', 4])
})

test('direct selection moves an anchor, bends a line and rounds corners, each as one step', () => {
  const hand = open('direct', box('a', 100, 100))
  const { studio } = hand
  clicks(hand, [100, 100])
  hand.drag([
    [100, 100],
    [80, 90],
    [60, 80],
  ])
  expect([hand.labels, nodes(hand)[0]]).toEqual([['Move anchor point'], [60, 80]])
  studio.select([])
  clicks(hand, [200, 150])
  hand.drag([
    [200, 150],
    [260, 150],
  ])
  expect([hand.labels.at(-1), Math.round(hand.boxes[0]?.[2] ?? 0)]).toEqual(['Move segment', 200])
  studio.history.undo()
  studio.history.undo()
  // The grip inside the corner, then back beyond it: nothing is left of it.
  studio.select([])
  clicks(hand, [100, 100])
  const grip: Place = [100 + 16 / Math.SQRT2, 100 + 16 / Math.SQRT2]
  hand.drag([grip, [130, 130]])
  expect([hand.labels.at(-1), nodes(hand).length, studio.get().anchors.a?.length]).toEqual(['Round corners', 5, 2])
  studio.history.undo()
  const before = hand.labels
  studio.select([])
  clicks(hand, [100, 100])
  hand.drag([grip, [130, 130], [90, 90]])
  expect([hand.labels, studio.get().status]).toEqual([before, null])
  // A marquee takes the anchors in it, a click one of them.
  hand.drag([
    [180, 80],
    [220, 220],
  ])
  expect(studio.get().anchors.a).toHaveLength(2)
  clicks(hand, [200, 200])
  expect(studio.get().anchors.a).toEqual([[0, 2]])
})

test('the tools for paths: each does its work in one step', () => {
  const rows: [string, DrawNode[], Place[][], string[], number][] = [
    ['scissors', [line('a', [100, 100], [300, 100])], [[[200, 100]]], ['Scissors'], 2],
    [
      'knife',
      [box('a', 100, 100)],
      [
        [
          [150, 50],
          [150, 150],
          [150, 250],
        ],
      ],
      ['Knife'],
      2,
    ],
    [
      'join',
      [line('a', [100, 100], [200, 100]), line('b', [220, 100], [300, 100])],
      [
        [
          [200, 100],
          [220, 100],
        ],
      ],
      ['Join'],
      1,
    ],
    [
      'pencil',
      [],
      [
        [
          [100, 100],
          [150, 130],
          [200, 100],
          [260, 150],
        ],
      ],
      ['Pencil'],
      1,
    ],
    ['curvature', [], [[[100, 100]], [[200, 50]], [[300, 100]], [[100, 100]]], ['Curvature'], 1],
    ['addAnchor', [box('a', 100, 100)], [[[150, 100]]], ['Add anchor point'], 1],
    ['deleteAnchor', [box('a', 100, 100)], [[[100, 100]]], ['Delete anchor point'], 1],
    [
      'anchorConvert',
      [box('a', 100, 100)],
      [
        [
          [100, 100],
          [130, 70],
        ],
      ],
      ['Convert anchor point'],
      1,
    ],
    [
      'pathEraser',
      [line('a', [100, 100], [300, 100])],
      [
        [
          [200, 80],
          [200, 100],
          [200, 130],
        ],
      ],
      ['Path Eraser'],
      2,
    ],
    [
      'reshape',
      [line('a', [100, 100], [300, 100])],
      [
        [
          [200, 100],
          [200, 160],
        ],
      ],
      ['Reshape'],
      1,
    ],
  ]
  for (const [tool, objects, drags, labels, count] of rows) {
    const hand = open(tool, ...objects)
    if (tool === 'reshape' || tool === 'pathEraser') hand.studio.select(['a'])
    for (const way of drags) hand.drag(way)
    expect([hand.labels, hand.objects.length], tool).toEqual([labels, count])
    hand.studio.history.undo()
    expect(hand.objects, tool).toEqual(objects)
  }
})

test('two presses turn an anchor of the curvature tool into a corner, and two that close the path only close it', () => {
  const hand = open('curvature')
  const twice = (place: Place) => {
    for (const detail of [1, 2]) hand.drag([place], { detail })
  }
  clicks(hand, [100, 100], [200, 50])
  twice([300, 100])
  expect(hand.studio.get().curvature?.points.map(({ corner }) => !!corner)).toEqual([false, false, true])
  twice([100, 100])
  expect(hand.labels).toEqual(['Curvature'])
  twice([200, 50])
  expect(hand.labels).toEqual(['Curvature', 'Corner point'])
})

test('turning, scaling, shearing and mirroring about a point that was put somewhere', () => {
  const rows: [string, Place, Place, number[]][] = [
    ['rotate', [200, 100], [100, 200], [0, 100, 100, 100]],
    ['scale', [200, 200], [300, 300], [100, 100, 200, 200]],
    ['shear', [100, 200], [150, 200], [100, 100, 150, 100]],
    ['reflect', [200, 100], [100, 200], [0, 100, 100, 100]],
  ]
  for (const [tool, from, to, expected] of rows) {
    const hand = open(tool, box('a', 100, 100))
    hand.studio.select(['a'])
    clicks(hand, [100, 100])
    expect(hand.labels, tool).toEqual([])
    hand.drag([from, to])
    expect([hand.boxes[0], hand.labels.length], tool).toEqual([expected, 1])
  }
  const hand = open('rotate', box('a', 100, 100))
  hand.studio.select(['a'])
  hand.drag(
    [
      [250, 150],
      [150, 250],
    ],
    { altKey: true },
  )
  expect([hand.labels, hand.objects.length, hand.studio.get().selection]).toEqual([['Rotate copy'], 2, [hand.objects[1]?.id]])
})

test('the free transform tells by the place of the press what it does', () => {
  const rows: [Place, Place, string, number[]][] = [
    [[150, 150], [170, 160], 'Move', [120, 110, 100, 100]],
    [[200, 200], [250, 220], 'Scale', [100, 100, 150, 120]],
    [[215, 150], [150, 215], 'Rotate', [100, 100, 100, 100]],
  ]
  for (const [from, to, label, expected] of rows) {
    const hand = open('freeTransform', box('a', 100, 100))
    hand.studio.select(['a'])
    hand.drag([from, to])
    expect([hand.labels, hand.boxes[0]]).toEqual([[label], expected])
  }
})

test('a text is one step with what is typed into it, and one that stays empty leaves nothing', () => {
  const hand = open('text')
  const { studio } = hand
  const text = () => hand.objects.at(-1) as Extract<DrawNode, { type: 'text' }> | undefined
  clicks(hand, [770, 100])
  const id = studio.get().editingText as string
  expect(text()).toMatchObject({ w: 80, fontSize: 48 })
  endTyping(studio, id)
  expect([hand.objects, hand.labels, studio.get().editingText]).toEqual([[], [], null])

  studio.setTool('text')
  hand.drag([
    [100, 100],
    [300, 200],
  ])
  const own = studio.get().editingText as string
  for (const typed of ['L', 'Le', 'Leaf']) typeText(studio, own, typed)
  endTyping(studio, own)
  expect([hand.labels, text()?.text, text()?.fontSize]).toEqual([['Type'], 'Leaf', 50])
  studio.run('type.edit', own)
  for (const typed of ['Leaf', 'Leafs', 'Leaves']) typeText(studio, own, typed)
  endTyping(studio, own)
  studio.history.undo()
  expect([hand.labels, text()?.text]).toEqual([['Type'], 'Leaf'])
  studio.run('type.edit', own)
  typeText(studio, own, '  ')
  endTyping(studio, own)
  expect(hand.labels.at(-1)).toBe('Delete')
})

test('words begun on a shape of their own colour take one that is seen there', () => {
  const hand = open('text', box('a', 100, 100, 200))
  const { studio } = hand
  const colourAt = (fill: string, at: Place) => {
    studio.set({ fill: solid(fill), tool: 'text' })
    clicks(hand, at)
    const made = hand.objects.at(-1) as Extract<DrawNode, { type: 'text' }>
    endTyping(studio, made.id)
    return made.fill
  }
  expect(colourAt('#ff0000', [150, 150])).toEqual(solid(INK))
  expect(colourAt('#ff0000', [500, 150])).toEqual(solid('#ff0000'))
  expect(colourAt('#00ff00', [150, 150])).toEqual(solid('#00ff00'))
  const onViolet = open('text', { ...box('a', 100, 100, 200), fill: solid('#6c5cff') })
  onViolet.studio.set({ fill: solid('#6c5cff') })
  clicks(onViolet, [150, 150])
  // White words would vanish where they run on beside the shape.
  expect(onViolet.objects.at(-1)).toMatchObject({ fill: solid(INK) })
})

test('artboards are made, moved with what lies on them, copied and resized', () => {
  const hand = open('artboard', box('a', 100, 100))
  const { studio } = hand
  const boards = () => studio.doc().artboards.map(({ x, y, w, h }: DrawBox) => [x, y, w, h])
  hand.drag([
    [900, 0],
    [1200, 200],
  ])
  expect([boards().at(-1), studio.get().status]).toEqual([[900, 0, 300, 200], 'Artboard 2 of 2 — 300 × 200.'])
  hand.drag([
    [400, 300],
    [410, 320],
  ])
  expect([boards()[0], hand.boxes[0]]).toEqual([
    [10, 20, 800, 600],
    [110, 120, 100, 100],
  ])
  hand.drag([
    [810, 620],
    [710, 520],
  ])
  expect([boards()[0], hand.labels]).toEqual([
    [10, 20, 700, 500],
    ['New Artboard', 'Move Artboard', 'Resize Artboard'],
  ])
})

test('the files that wait are placed one after the other', () => {
  const hand = open('select')
  const { studio } = hand
  const item = (name: string): PlaceItem => ({
    name,
    label: 'SVG',
    size: { w: 40, h: 20 },
    make: ({ h, w, x, y }) => ({ nodes: [{ ...box(name, x, y), path: rectanglePath({ x, y, w, h }) }], assets: {} }),
  })
  studio.setTool('place')
  studio.set({ placing: { items: [item('one'), item('two')], template: false, reports: [] } })
  clicks(hand, [100, 100])
  expect(studio.get().placing?.items).toHaveLength(1)
  hand.drag([
    [200, 200],
    [280, 210],
  ])
  expect([hand.boxes, studio.get().tool, studio.get().placing, studio.get().status]).toEqual([
    [
      [100, 100, 40, 20],
      [200, 200, 80, 40],
    ],
    'select',
    null,
    'Placed two.',
  ])
})

test('the first stroke makes its layer and is painted; the eraser makes none, and a fill waits', () => {
  const press = (tool: string) => {
    const hand = open(tool, box('a', 100, 100))
    const { raster } = hand.studio
    const kept: string[] = []
    Object.assign(raster, {
      hasSurface: () => true,
      endStroke: (id: string) => kept.push(id) > 0,
      floodFill: (id: string) => kept.push(id) > 0,
    })
    hand.drag([
      [150, 150],
      [180, 150],
    ])
    const { activeLayerId } = hand.studio.doc()
    return [hand.labels, kept.map((id) => id === activeLayerId), hand.studio.get().status]
  }
  const made = 'Added a paint layer for you — draw away.'
  expect(press('brush')).toEqual([['New paint layer'], [true], made])
  expect(press('bucket')).toEqual([['New paint layer'], [], made])
  expect(press('eraser')).toEqual([[], [], expect.stringContaining('works on paint layers')])
})

test('the brush says why it cannot paint', () => {
  const hand = open('brush', box('a', 100, 100))
  const { studio } = hand
  const layer = () => studio.doc().layers.find(({ id }) => id === studio.doc().activeLayerId)
  clicks(hand, [150, 150])
  expect([layer()?.name, hand.labels]).toEqual(['Paint 1', ['New paint layer']])
  clicks(hand, [150, 150])
  expect(studio.get().status).toBe('That paint layer is not ready yet — try the stroke again.')
  for (const [patch, word] of [
    [{ locked: true }, 'locked'],
    [{ locked: false, visible: false }, 'hidden'],
  ] as const) {
    studio.run('layer.patch', { id: layer()?.id, patch })
    clicks(hand, [150, 150])
    expect(studio.get().status).toContain(word)
  }
  studio.setTool('eyedropper')
  clicks(hand, [150, 150])
  expect([studio.get().fill, studio.get().brush.color]).toEqual([solid('#ff0000'), '#ff0000'])
})
