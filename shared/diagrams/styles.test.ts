/*
 * Checks how stored diagram data becomes something that can be drawn: colours and dashes, cleaned
 * text and numbers, ports and turned boxes, and the order of painting. Many tests are tables of
 * input and expected result run against one function, with `node` supplying the parts of a shape
 * that a case does not care about. The tests share no changing state, so they can run in any
 * order. The last two feed whole pages to `paintOrder` and check what it puts beneath the lines.
 */
import { describe, expect, test } from 'vitest'
import { nodeBox, parsePort, portId, rotatePt, sideOf, worldDir } from './boxes.ts'
import { isLocked, isShown, paintOrder } from './layers.ts'
import { fmt } from './numbers.ts'
import { dashArray, esc, isColor, isPicture, resolveEdgeStyle, resolveNodeStyle, routeFractionNearPoint, tableDims } from './styles.ts'
import { getTheme, THEMES } from './themes.ts'
import type { MapEdge, MapNode } from './types.ts'

/**
 * The id defaults to the shape name, so a test with several nodes of one shape has to give its own
 * ids. The red colour reappears in expected results where the node's own colour is used.
 */
const node = (shape: string, fields: Partial<MapNode> = {}): MapNode => ({
  id: shape,
  x: 0,
  y: 0,
  label: '',
  shape,
  color: '#dc2626',
  ...fields,
})

describe('the look of a shape', () => {
  // `toMatchObject` looks only at the properties listed, so a row can leave the rest open. In the
  // last two rows a stroke width of 0 has to survive as a value, and colours holding `url(` have
  // to give way to #2563eb.
  test.each<[string, string, Partial<MapNode>, object]>([
    ['process', 'ombrix', {}, { fill: '#ffffff', fillOpacity: 1, stroke: '#dc2626', strokeWidth: 2 }],
    ['process', 'pastel', {}, { fill: '#dc2626', fillOpacity: 0.28, stroke: '#dc2626', strokeWidth: 1.5 }],
    ['process', 'classic', {}, { fill: '#ffffff', fillOpacity: 1, stroke: '#1f2937' }],
    ['process', 'nothing', {}, { fillOpacity: 1, strokeWidth: 2 }],
    ['lane', 'vivid', {}, { fillOpacity: 0.05, textColor: '#334155' }],
    ['note', 'ombrix', {}, { fill: 'none', stroke: 'none', textColor: '#dc2626' }],
    ['note', 'dark', {}, { textColor: '#ecebf3' }],
    ['sticky-yellow', 'dark', {}, { fill: '#FEF08A', fillOpacity: 1, textColor: '#1c1917' }],
    ['decision', 'ombrix', { style: { stroke: 'none', strokeWidth: 0 } }, { stroke: 'none', strokeWidth: 0, fill: '#dc2626' }],
    ['decision', 'ombrix', { color: 'url(#x)', style: { fill: 'url(https://example.com)' } }, { fill: '#2563eb' }],
  ])('%s in %s with %j', (shape, theme, fields, expected) => expect(resolveNodeStyle(node(shape, fields), theme)).toMatchObject(expected))

  test('a matched rule wins', () => {
    const rule = { id: 'r', columnId: 'c', op: 'eq', fill: '#00ff00' } as const
    expect(resolveNodeStyle(node('decision', { style: { fill: '#000000' } }), undefined, rule)).toMatchObject({
      fill: '#00ff00',
      fillOpacity: 0.85,
    })
  })

  test('labels can be read where they stand, in every theme', () => {
    // Mean of the three channels, for example 67 for #334155. It needs the six-digit form: with
    // `none` or a three-digit colour the result is NaN, which fails the comparison below.
    const light = (color: string) => [1, 3, 5].reduce((sum, at) => sum + Number.parseInt(color.slice(at, at + 2), 16), 0) / 3
    for (const theme of THEMES) {
      for (const shape of ['cloud-cdn', 'note', 'lane', 'uml-actor', 'image', 'cont-group']) {
        const { textColor } = resolveNodeStyle(node(shape), theme.id)
        expect(Math.abs(light(textColor) - light(theme.background)), `${shape} in ${theme.id}`).toBeGreaterThan(80)
      }
    }
  })
})

test('the look of a line', () => {
  const edge = { id: 'e', source: 'a', target: 'b', style: 'dashed' } as const
  expect(resolveEdgeStyle(edge, 'dark')).toMatchObject({ stroke: '#a3a2b0', dash: 'dashed', endArrow: 'arrow', textColor: '#ecebf3' })
  expect(resolveEdgeStyle({ ...edge, dash: 'none', stroke: 'url(x)' }, undefined, 'open')).toMatchObject({
    stroke: getTheme().line,
    dash: 'none',
    endArrow: 'open',
    textColor: '#334155',
  })
})

test.each([
  ['dashed', 0.5, '6 4'],
  ['dotted', 1.25, '1.25 3.125'],
  ['dashdot', 1.5, '10.5 4.5 1.5 4.5'],
  ['solid', 2, undefined],
  ['none', 2, undefined],
] as const)('%s at %s', (dash, width, expected) => expect(dashArray(dash, width)).toBe(expected))

test('what comes from a file is checked', () => {
  for (const color of ['#fff', 'none', 'rebeccapurple', 'rgb(1, 2, 3 / 50%)', 'oklch(0.7 0.1 200)'])
    expect(isColor(color), color).toBe(true)
  for (const color of ['', 'url(#a)', 'red;x', 'rgb(url(a))', 'var(--a)']) expect(isColor(color), color).toBe(false)
  expect([isPicture('data:image/png;base64,AA'), isPicture('https://a.example/x.png'), isPicture('data:text/html,x')]).toEqual([
    true,
    false,
    false,
  ])
  // The bell character and the lone half of a surrogate pair are dropped, while the tab and the
  // complete pair of the emoji stay.
  expect(esc('a<b & "c"\u0007\ud83d \t😀')).toBe('a&lt;b &amp; &quot;c&quot; \t😀')
})

// A value that rounds to zero must lose its minus sign, and -0.125 becomes -0.12 because a half is
// rounded up, not away from zero.
test.each([
  [-0.004, '0'],
  [12.3456, '12.35'],
  [-0.125, '-0.12'],
  [40, '40'],
])('%s is written as %s', (value, text) => expect(fmt(value)).toBe(text))

// Cells win over the size in the name: two rows, the longer with two entries, give 2 by 2 even for
// `table-4x3`. An empty list counts as no cells.
test.each<[Partial<MapNode>, object]>([
  [{ shape: 'table-4x3' }, { cols: 4, rows: 3 }],
  [
    { shape: 'table-header', cells: [] },
    { cols: 3, rows: 3 },
  ],
  [
    { shape: 'table-4x3', cells: [['a'], ['a', 'b']] },
    { cols: 2, rows: 2 },
  ],
])('the size of %j', (table, expected) => expect(tableDims({ shape: '', ...table })).toEqual(expected))

test('the place on a line nearest to a point', () => {
  const route = [
    { x: 0, y: 0 },
    { x: 100, y: 0 },
    { x: 100, y: 100 },
  ]
  // The route is 200 long. The point (90, 50) is nearest to (100, 50), 150 along the way, hence
  // 0.75; points beyond the ends give 1 and 0, and a route of a single point gives 0.
  expect(
    [route.slice(1, 2), route, route, route].map((points, i) =>
      routeFractionNearPoint(points, { x: [0, 90, 500, -5][i] ?? 0, y: [0, 50, 500, 0][i] ?? 0 }),
    ),
  ).toEqual([0, 0.75, 1, 0])
})

test('ports and turned boxes', () => {
  expect([portId(0.5, 0), portId(1 / 3, 1), portId(0.5004, 0)]).toEqual(['top', 'p:0.333:1', 'p:0.5:0'])
  // A position past the side is brought back to 1, `p:1.2.3:0` is refused as it holds no valid
  // number, and `constructor` must not be found as a property that plain objects inherit.
  expect(['left', 'p:0.5:7', 'p:1.2.3:0', 'constructor', '', undefined].map(parsePort)).toEqual([
    [0, 0.5],
    [0.5, 1],
    undefined,
    undefined,
    undefined,
    undefined,
  ])
  expect([sideOf(0, 0), sideOf(1, 1), sideOf(0.1, 0.5), sideOf(0.5, 0.5)]).toEqual(['top', 'bottom', 'left', 'top'])
  const turned = nodeBox(node('process', { rotation: 90 }))
  expect([worldDir(turned, 'right'), worldDir({ ...turned, rotation: 180 }, 'right')]).toEqual([1, 2])
  expect(rotatePt({ x: 10, y: 0 }, { x: 0, y: 0 }, 90).y).toBeCloseTo(10)
})

test('containers lie under lines, inner ones over outer ones, upper layers on top', () => {
  const layers = ['top', 'gone'].map((id) => ({ id, name: id, visible: id !== 'gone', locked: id === 'gone' }))
  // `inner` comes before its parent, so the order has to follow `parentId`. The two `round` lanes
  // are each other's parent, which must neither loop forever nor lose them.
  const nodes = [
    node('process', { id: 'high', layerId: 'top' }),
    node('lane', { id: 'inner', parentId: 'outer' }),
    node('process', { id: 'low' }),
    node('lane', { id: 'outer' }),
    node('lane', { id: 'round', parentId: 'round2' }),
    node('lane', { id: 'round2', parentId: 'round' }),
  ]
  const { containers, shapes } = paintOrder({ nodes, edges: [] }, layers)
  expect([containers, shapes].map((list) => list.map((each) => each.id))).toEqual([
    ['outer', 'inner', 'round', 'round2'],
    ['low', 'high'],
  ])
  expect([isShown({ layerId: 'gone' }, layers), isLocked({ layerId: 'gone' }, layers), isShown({ layerId: 'x' }, layers)]).toEqual([
    false,
    true,
    true,
  ])
})

test('lines between shapes that stand on a larger one are not hidden by it, and what lies below that stays there', () => {
  const box = (id: string, x: number, y: number, width: number, height: number) => node('process', { id, x, y, width, height })
  // `table` and `door` lie wholly on `stage`. `carpet` overlaps the right edge of `stage` by 20
  // and comes earlier in the list, so it has to stay beneath when `stage` goes under the lines.
  const nodes = [
    box('carpet', 380, 180, 200, 60),
    box('stage', 0, 0, 400, 250),
    box('table', 40, 40, 60, 40),
    box('door', 300, 180, 60, 40),
    box('below', 0, 300, 120, 60),
    box('badge', 100, 290, 20, 20),
  ]
  const line = (source: string, target: string): MapEdge => ({ id: `${source} ${target}`, source, target, style: 'solid' })
  // The same page with x and y swapped, so that each expectation is checked in both directions.
  const turned = nodes.map(({ id, x, y, width = 0, height = 0 }) => box(id, y, x, height, width))
  for (const page of [nodes, turned]) {
    const groundsOf = (...edges: MapEdge[]) => paintOrder({ nodes: page, edges }).containers.map(({ id }) => id)
    expect(groundsOf(line('table', 'door'))).toEqual(['carpet', 'stage'])
    expect(groundsOf(line('table', 'stage'))).toEqual(['carpet', 'stage'])
    expect(groundsOf(line('stage', 'below'))).toEqual([])
    const whileHeld = (...ids: string[]) => paintOrder({ nodes: page, edges: [line('table', 'below')] }, [], new Set(ids)).containers.length
    expect([whileHeld(), whileHeld('table'), whileHeld('stage', 'table')]).toEqual([2, 0, 1])
  }
})
