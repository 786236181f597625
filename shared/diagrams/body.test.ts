import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import { normalizeBody, normCells, normViewport, starterMapBody } from './body.ts'
import { ARROWS } from './types.ts'

const edges = (...list: object[]) =>
  normalizeBody({ nodes: [{ id: 'a' }, { id: 'b' }], edges: list.map((edge) => ({ source: 'a', target: 'b', ...edge })) }).edges

describe('a diagram body', () => {
  test.each([null, [], 'x', 5, {}])('read from %j is empty', (raw) =>
    expect(normalizeBody(raw)).toEqual({ version: 1, nodes: [], edges: [], viewport: { x: 0, y: 0, zoom: 1 } }),
  )

  test('read twice is the same as read once', () => {
    // Known keys with unfit values find more than random objects do.
    const value = fc.oneof(
      fc.constantFrom(null, true, 1, 0.1, -0.25, -1e-17, 400, 'a', 'b', 'process', 'dashed', 'table', 'arrow', 'eq', '__proto__'),
      fc.string({ unit: 'binary', maxLength: 4 }),
      fc.double(),
    )
    const keys =
      'id x y label shape color width rotation parentId style data binding cells layerId source target arrow endArrow waypoints dash kind tableId rules columnId op fields name visible fill __proto__'
    const key = fc.constantFrom(...keys.split(' '))
    const recordOf = (values: fc.Arbitrary<unknown>) =>
      fc.array(fc.tuple(key, values), { maxLength: 9 }).map((entries) => Object.fromEntries(entries))
    const inner = recordOf(fc.oneof(value, fc.array(value, { maxLength: 3 })))
    const record = recordOf(fc.oneof(value, inner, fc.array(inner, { maxLength: 3 })))
    const some = fc.array(record, { maxLength: 4 })
    const body = fc.record({ nodes: some, edges: some, layers: some, pages: some, settings: inner })
    fc.assert(
      fc.property(body, (raw) => {
        const once = normalizeBody(raw)
        const stored = JSON.parse(JSON.stringify(once))
        expect(stored).toEqual(once)
        expect(normalizeBody(stored)).toEqual(once)
      }),
      { numRuns: 300 },
    )
    expect(({} as Record<string, unknown>).fill).toBeUndefined()
  })

  test('starts anew each time', () => {
    expect(normalizeBody(starterMapBody())).toEqual(starterMapBody())
    expect(starterMapBody().nodes[0]).not.toBe(starterMapBody().nodes[0])
  })
})

test.each<[object, object]>([
  [
    { x: 20_000_000, y: '5' },
    { x: 0, y: 0 },
  ],
  [{ shape: 'constructor' }, { shape: 'process' }],
  [{ width: 0, height: 100_001 }, { width: undefined }],
  [
    { description: 'x'.repeat(20_001), link: 'x'.repeat(4_000) },
    { description: undefined, link: 'x'.repeat(4_000) },
  ],
  [{ rotation: -90 }, { rotation: 270 }],
  [{ rotation: 720 }, { rotation: undefined }],
  [{ rotation: 0.1 }, { rotation: 0.1 }],
  [{ rotation: 36_001 }, { rotation: undefined }],
  [{ parentId: 'a' }, { parentId: undefined }],
  [
    { locked: false, hidden: true },
    { locked: undefined, hidden: true },
  ],
  [{ embedDisplay: 'object' }, { embedDisplay: undefined }],
  [{ style: { fill: 5, opacity: 2 } }, { style: undefined }],
  [{ data: { a: 1, b: true, c: {}, ['k'.repeat(121)]: 'x', d: 'kept' } }, { data: { a: '1', b: 'true', d: 'kept' } }],
  [{ binding: { source: { kind: 'sheet', tableId: 't' } } }, { binding: undefined }],
  [
    {
      binding: {
        source: { kind: 'table', tableId: 't' },
        rules: [
          { columnId: 'c', op: 'is' },
          { columnId: '', op: 'eq', value: 5 },
        ],
      },
    },
    { binding: { source: { kind: 'table', tableId: 't' }, rules: [{ id: 'r1', columnId: '', op: 'eq' }] } },
  ],
])('a shape with %#', (fields, expected) => {
  const plain = { id: 'a', x: 0, y: 0, label: '', shape: 'process', color: '#2563eb' }
  expect(normalizeBody({ nodes: [{ id: 'a', ...fields }] }).nodes[0]).toEqual({ ...plain, ...expected })
})

test.each<[object, object]>([
  [{ arrow: 'both' }, { startArrow: 'arrow' }],
  [{ arrow: 'none' }, { endArrow: 'none' }],
  [{ arrow: 'none', endArrow: 'diamond' }, { endArrow: 'diamond' }],
  [{ style: 'dotted' }, { style: 'solid', id: 'e-a-b' }],
  [{ waypoints: [{ x: 1, y: 2, z: 3 }, { x: 1 }] }, { waypoints: [{ x: 1, y: 2 }] }],
])('a line with %j', (fields, expected) =>
  expect(edges(fields)[0]).toEqual({ id: 'e-a-b', source: 'a', target: 'b', style: 'solid', ...expected }),
)

test('of two with one id the first stays; parents may follow their children', () => {
  const body = normalizeBody({ nodes: [{ id: 'a', parentId: 'b' }, { id: 'b', parentId: 'x' }, { id: 'a', label: 'late' }, { id: '' }] })
  expect(body.nodes.map(({ id, parentId, label }) => [id, parentId, label])).toEqual([
    ['a', 'b', ''],
    ['b', undefined, ''],
  ])
  expect(edges({}, {}, { id: 'e1' }, { target: 'c' }).map((edge) => edge.id)).toEqual(['e-a-b', 'e1'])
})

test('pages and layers', () => {
  const many = Array.from({ length: 101 }, (_, i) => ({ id: `p${i}`, viewport: i ? {} : undefined }))
  const { pages = [], layers = [] } = normalizeBody({ pages: [{ id: 5 }, ...many], layers: [...many, ...many] })
  expect([pages.length, pages[0]?.name, pages[0]?.viewport, pages[1]?.viewport]).toEqual([99, 'Page 2', undefined, { x: 0, y: 0, zoom: 1 }])
  expect([layers.length, layers[0]]).toEqual([50, { id: 'p0', name: 'Layer', visible: true, locked: false }])
})

test('cells are texts, and no character is cut in half', () => {
  expect(normCells([['x', null, 3, true], 'junk'])).toEqual([['x', '', '3', 'true']])
  expect(normCells([[`${'x'.repeat(1_999)}😀`]])).toEqual([['x'.repeat(1_999)]])
  expect(normCells([])).toBeUndefined()
})

test.each([
  [0, 1],
  [65, 1],
  [0.01, 0.01],
  [64, 64],
])('zoom %s reads as %s', (zoom, expected) => expect(normViewport({ zoom }).zoom).toBe(expected))

test('every arrow head is read', () => {
  const list = edges(...ARROWS.map((endArrow) => ({ id: endArrow, endArrow })))
  expect(list.map((edge) => edge.endArrow)).toEqual(ARROWS)
})
