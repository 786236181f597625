import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import { fnv1aHash } from '../../textHash.ts'
import type { MapNode } from '../types.ts'
import { autoLayout } from './autoLayout.ts'
import { type Positions, type Sizes, sizeOf } from './blocks.ts'
import { gridLayout } from './grid.ts'
import type { Pair } from './links.ts'
import { mindMapLayout } from './mindMap.ts'
import { organicLayout } from './organic.ts'
import { radialLayout } from './radial.ts'
import { treeLayout } from './tree.ts'

const NODE_GAP = 40
const LAYER_GAP = 80
const pairsOf = (text: string) => text.split(' ').map((pair): Pair => [pair[0] ?? '', pair[1] ?? ''])
const even = (ids: string, w = 100, h = 40): Sizes => new Map([...ids].map((id) => [id, { w, h }]))

const graphs = fc.integer({ min: 1, max: 25 }).chain((count) =>
  fc.record({
    sizes: fc.array(fc.record({ w: fc.integer({ min: 10, max: 250 }), h: fc.integer({ min: 10, max: 150 }) }), {
      minLength: count,
      maxLength: count,
    }),
    lines: fc.array(fc.tuple(fc.nat(count - 1), fc.nat(count - 1)), { maxLength: 40 }),
  }),
)
const layouts: Record<string, (ids: string[], sizes: Sizes, pairs: Pair[]) => Positions> = {
  tree: (ids, sizes, pairs) => treeLayout(ids, sizes, pairs, NODE_GAP, LAYER_GAP),
  'mind map': (ids, sizes, pairs) => mindMapLayout(ids, sizes, pairs, NODE_GAP, LAYER_GAP),
  radial: (ids, sizes, pairs) => radialLayout(ids, sizes, pairs, NODE_GAP, LAYER_GAP),
  organic: (ids, sizes, pairs) => organicLayout(ids, sizes, pairs, NODE_GAP),
}

test.each(Object.keys(layouts))('%s: every shape has its own place, the same on every run', (name) => {
  const run = layouts[name] as (typeof layouts)[string]
  fc.assert(
    fc.property(graphs, ({ sizes: list, lines }) => {
      const ids = list.map((_, i) => `n${i}`)
      const sizes: Sizes = new Map(ids.map((id, i) => [id, list[i] ?? { w: 0, h: 0 }]))
      const pairs = [...new Set(lines.filter(([a, b]) => a !== b).map(([a, b]) => `n${a} n${b}`))].map(
        (text) => text.split(' ') as unknown as Pair,
      )
      const found = run(ids, sizes, pairs)
      expect([...found.keys()].sort()).toEqual([...ids].sort())
      expect(run(ids, sizes, pairs)).toEqual(found)
      const boxes = [...found].map(([id, place]) => ({ id, ...place, ...sizeOf(sizes, id) }))
      boxes.forEach((a, i) => {
        for (const b of boxes.slice(i + 1)) {
          const apart = Math.max(b.x - a.x - a.w, a.x - b.x - b.w, b.y - a.y - a.h, a.y - b.y - b.h)
          expect(apart, `${a.id} and ${b.id}`).toBeGreaterThanOrEqual(-1e-6)
        }
      })
    }),
    { numRuns: 40 },
  )
})

test('tree: parents stand over the middle of their children, a narrow branch under a wide one moves close', () => {
  const found = treeLayout([...'abcde'], even('abcde'), pairsOf('ab ac bd be'), NODE_GAP, LAYER_GAP)
  const x = (id: string) => found.get(id)?.x ?? 0
  expect(x('b')).toBe((x('d') + x('e')) / 2)
  expect(x('a')).toBe((x('b') + x('c')) / 2)
  expect(x('c') - x('b')).toBe(140)
  expect([...'abd'].map((id) => found.get(id)?.y)).toEqual([0, 120, 240])
})

test('mind map: branches alternate between the sides, 1.3 level gaps from the root', () => {
  const found = mindMapLayout([...'rabcd'], even('rabcd'), pairsOf('ra rb rc rd'), NODE_GAP, 20)
  expect([...'abcd'].map((id) => Math.round((found.get(id)?.x ?? 0) - (found.get('r')?.x ?? 0)))).toEqual([131, -131, 131, -131])
})

test('grid: reading order, centred in cells as large as their largest shape', () => {
  const nodes = [...'abcde'].map((id, i) => ({ id, x: 100 - i, y: 0 }))
  const found = gridLayout(nodes, new Map([...even('abcd'), ['e', { w: 200, h: 40 }]]), 10)
  expect([...found.keys()].join('')).toBe('edcba')
  expect(found.get('a')).toEqual({ x: 210, y: 50 })
  expect(found.get('b')).toEqual({ x: 50, y: 50 })
})

test('the hash of a text', () => {
  expect(fnv1aHash('abc')).toBe(440920331)
})

describe('places for generated diagrams', () => {
  const nodes = (ids: string) => [...ids].map((id): MapNode => ({ id, x: 0, y: 0, label: id, shape: 'process', color: '#000' }))
  const edges = (text: string) => pairsOf(text).map(([source, target]) => ({ source, target }))
  const places = (ids: string, pairs: string) => autoLayout(nodes(ids), edges(pairs)).map(({ x, y }) => [x, y])

  test.each([
    [
      'a chain',
      'abc',
      'ab bc',
      [
        [80, 60],
        [80, 190],
        [80, 320],
      ],
    ],
    [
      'a fork',
      'abc',
      'ab ac',
      [
        [190, 60],
        [80, 190],
        [300, 190],
      ],
    ],
    [
      'the longest way counts',
      'abc',
      'ab bc ac',
      [
        [80, 60],
        [80, 190],
        [80, 320],
      ],
    ],
    [
      'lines to nowhere and loops change nothing',
      'ab',
      'aa xb ay',
      [
        [80, 60],
        [300, 60],
      ],
    ],
    [
      'a line back does not push its steps down',
      'abc',
      'ab bc cb',
      [
        [80, 60],
        [80, 190],
        [80, 320],
      ],
    ],
    [
      'a circle alone begins at its first shape',
      'ab',
      'ab ba',
      [
        [80, 60],
        [80, 190],
      ],
    ],
  ])('%s', (_, ids, pairs, expected) => {
    expect(places(ids, pairs)).toEqual(expected)
  })
})
