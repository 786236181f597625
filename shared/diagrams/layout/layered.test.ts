import fc from 'fast-check'
import { expect, test } from 'vitest'
import { layeredLayout } from './layered.ts'
import type { Pair } from './links.ts'
import { placeWithMinGaps } from './places.ts'

const NODE_GAP = 40
const LAYER_GAP = 80

function layout(ids: string[], pairs: Pair[], w = 100, h = 50) {
  return layeredLayout(ids, new Map(ids.map((id) => [id, { w, h }])), pairs, NODE_GAP, LAYER_GAP)
}
const layersOf = (ids: string, pairs: string) => {
  const found = layout(
    [...ids],
    pairs.split(' ').map((pair): Pair => [pair[0] ?? '', pair[1] ?? '']),
  )
  return [...ids].map((id) => (found.get(id)?.y ?? 0) / (50 + LAYER_GAP))
}

test.each([
  ['a circle of two', 'ab', 'ab ba', [0, 1]],
  ['a circle of three', 'abc', 'ab bc ca', [0, 1, 2]],
  ['a loop', 'ab', 'aa ab', [0, 1]],
  ['a source whose only successor lies far down', 'abcds', 'ab bc cd sd', [0, 1, 2, 3, 2]],
])('layers of %s', (_, ids, pairs, layers) => {
  expect(layersOf(ids, pairs)).toEqual(layers)
})

test('shapes without lines stand in one row, centred on 0', () => {
  expect([...layout(['a', 'b', 'c'], []).values()].map(({ x }) => x)).toEqual([-190, -50, 90])
})

const graphs = fc.integer({ min: 1, max: 30 }).chain((count) =>
  fc.record({
    sizes: fc.array(fc.record({ w: fc.integer({ min: 10, max: 300 }), h: fc.integer({ min: 10, max: 200 }) }), {
      minLength: count,
      maxLength: count,
    }),
    lines: fc.array(fc.tuple(fc.nat(count - 1), fc.nat(count - 1)), { maxLength: 60 }),
  }),
)

test('neighbours keep the gap, and without circles every line leads down', () => {
  fc.assert(
    fc.property(graphs, fc.boolean(), ({ sizes, lines }, circles) => {
      const ids = sizes.map((_, i) => `n${i}`)
      const pairs = lines.flatMap(([a, b]): Pair[] => (circles || a < b ? [[`n${a}`, `n${b}`]] : []))
      const found = layeredLayout(ids, new Map(ids.map((id, i) => [id, sizes[i] ?? { w: 0, h: 0 }])), pairs, NODE_GAP, LAYER_GAP)
      const boxes = ids.map((id, i) => ({ ...(found.get(id) ?? { x: Number.NaN, y: Number.NaN }), ...(sizes[i] ?? { w: 0, h: 0 }) }))
      boxes.forEach((a, i) => {
        for (const b of boxes.slice(i + 1)) {
          const across = Math.max(b.x - a.x - a.w, a.x - b.x - b.w)
          const down = Math.max(b.y - a.y - a.h, a.y - b.y - b.h)
          expect(across >= NODE_GAP - 1e-6 || down >= LAYER_GAP - 1e-6).toBe(true)
        }
      })
      if (!circles)
        for (const [a, b] of pairs)
          expect((found.get(b)?.y ?? 0) + (sizes[ids.indexOf(b)]?.h ?? 0) / 2).toBeGreaterThan(found.get(a)?.y ?? 0)
    }),
  )
})

test('no placement that keeps the gaps comes nearer to the aims', () => {
  const row = fc.array(fc.record({ aim: fc.integer({ min: -500, max: 500 }), gap: fc.integer({ min: 1, max: 100 }), extra: fc.nat(80) }), {
    minLength: 1,
    maxLength: 12,
  })
  fc.assert(
    fc.property(row, fc.integer({ min: -600, max: 300 }), (nodes, start) => {
      const aims = nodes.map((node) => node.aim)
      const gaps = nodes.slice(1).map((node) => node.gap)
      const distance = (places: ArrayLike<number>) => aims.reduce((sum, aim, i) => sum + (aim - (places[i] ?? 0)) ** 2, 0)
      const placed = placeWithMinGaps(aims, gaps)
      gaps.forEach((gap, i) => {
        expect((placed[i + 1] ?? 0) - (placed[i] ?? 0)).toBeGreaterThanOrEqual(gap - 1e-6)
      })
      let at = start
      const other = nodes.map((node, i) => {
        if (i > 0) at += node.gap + node.extra
        return at
      })
      expect(distance(placed)).toBeLessThanOrEqual(distance(other) + 1e-6)
    }),
  )
})

test('hundreds of steps with a common end are laid out at once', () => {
  const ids = Array.from({ length: 300 }, (_, i) => `s${i}`)
  const pairs = ids.slice(0, -1).flatMap((id, i): Pair[] => [
    [id, `s${i + 1}`],
    [id, 's299'],
  ])
  expect(layout(ids, pairs).get('s299')?.y).toBe(299 * (50 + LAYER_GAP))
})
