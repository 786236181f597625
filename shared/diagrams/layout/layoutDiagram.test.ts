import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import { boxContains, nodeBox } from '../boxes.ts'
import type { MapEdge, MapNode } from '../types.ts'
import { LAYOUT_ALGORITHMS, layoutDiagram } from './layoutDiagram.ts'
import { nudgeOffObstacles, overlaps } from './nudge.ts'

const node = (id: string, x: number, y: number, more: Partial<MapNode> = {}): MapNode => ({
  id,
  x,
  y,
  label: id,
  shape: 'process',
  color: '#000',
  ...more,
})
const edge = (source: string, target: string): MapEdge => ({ id: `${source}${target}`, source, target, style: 'solid' })
const at = (nodes: MapNode[], id: string) => nodes.find((each) => each.id === id) as MapNode

describe('a page in any state', () => {
  const page = fc.array(
    fc.record({
      x: fc.integer({ min: 0, max: 1500 }),
      y: fc.integer({ min: 0, max: 1000 }),
      kind: fc.constantFrom('free', 'free', 'free', 'locked', 'hidden', 'lane'),
      to: fc.nat(15),
    }),
    { minLength: 1, maxLength: 16 },
  )
  test.each(LAYOUT_ALGORITHMS)('%s: nothing laid out overlaps, locked shapes stand still, all come back', (algorithm) => {
    fc.assert(
      fc.property(page, fc.constantFrom('TB', 'LR', 'BT', 'RL'), fc.boolean(), (items, direction, selection) => {
        const nodes = items.map(({ x, y, kind }, i) =>
          node(`n${i}`, x, y, {
            ...(kind === 'locked' && { locked: true }),
            ...(kind === 'hidden' && { hidden: true }),
            ...(kind === 'lane' && { shape: 'lane', width: 500, height: 300 }),
          }),
        )
        const edges = items.map(({ to }, i) => edge(`n${i}`, `n${to % items.length}`))
        const onlyIds = selection ? nodes.filter((_, i) => i % 2).map((each) => each.id) : undefined
        const after = layoutDiagram(nodes, edges, { algorithm, direction, onlyIds })
        expect(after.map((each) => each.id)).toEqual(nodes.map((each) => each.id))
        const free = after.filter((each, i) => {
          const old = nodes[i] as MapNode
          if (old.locked || (old.hidden && !selection)) expect(nodeBox(each)).toMatchObject({ x: old.x, y: old.y })
          return !each.hidden && each.shape !== 'lane' && (each.x !== old.x || each.y !== old.y)
        })
        free.forEach((a, i) => {
          for (const b of free.slice(i + 1)) expect(overlaps(nodeBox(a), nodeBox(b)), `${a.id} on ${b.id}`).toBe(false)
        })
      }),
      { numRuns: 40 },
    )
  })
})

test('directions turn the hierarchy', () => {
  const nodes = [node('a', 50, 70), node('b', 0, 0)]
  const run = (direction: 'TB' | 'LR' | 'BT' | 'RL') =>
    layoutDiagram(nodes, [edge('a', 'b')], { algorithm: 'layered', direction, origin: { x: 0, y: 0 } }).map(({ x, y }) => [x, y])
  expect(run('TB')).toEqual([
    [0, 0],
    [0, 128],
  ])
  expect(run('BT')).toEqual([
    [0, 128],
    [0, 0],
  ])
  expect(run('LR')).toEqual([
    [0, 0],
    [200, 0],
  ])
  expect(run('RL')).toEqual([
    [200, 0],
    [0, 0],
  ])
})

test('containers are filled from the inside out, grow, and push what stands below', () => {
  const nodes = [
    node('outer', 0, 0, { shape: 'lane', width: 300, height: 200 }),
    node('inner', 50, 20, { shape: 'lane', width: 200, height: 100, parentId: 'outer' }),
    node('a', 90, 30, { parentId: 'inner' }),
    node('b', 90, 40, { parentId: 'inner' }),
    node('c', 60, 130, { parentId: 'outer' }),
    node('below', 10, 210),
  ]
  const after = layoutDiagram(nodes, [edge('a', 'b'), edge('b', 'c')], { algorithm: 'layered' })
  const box = (id: string) => nodeBox(at(after, id))
  expect(at(after, 'a').x - at(after, 'inner').x).toBe(40)
  expect(at(after, 'a').y - at(after, 'inner').y).toBe(16)
  for (const [outer, inner] of [
    ['outer', 'inner'],
    ['inner', 'a'],
    ['inner', 'b'],
    ['outer', 'c'],
  ] as const)
    expect(boxContains(box(outer), box(inner))).toBe(true)
  expect(box('below').y).toBeGreaterThanOrEqual(box('outer').y + box('outer').h)
})

test('a selection that would land on others moves to the right of all of them', () => {
  const nodes = [node('a', 0, 0), node('b', 300, 0), node('wall', 0, 100)]
  const after = layoutDiagram(nodes, [edge('a', 'b')], { algorithm: 'layered', onlyIds: ['a', 'b'] })
  expect(after.map(({ x, y }) => [x, y])).toEqual([
    [160, 0],
    [160, 128],
    [0, 100],
  ])
})

test('what a hidden or locked layer holds stays', () => {
  const nodes = [node('a', 0, 0, { layerId: 'l' }), node('b', 10, 0), node('c', 20, 0)]
  const layers = [{ id: 'l', name: 'L', visible: true, locked: true }]
  const after = layoutDiagram(nodes, [], { algorithm: 'grid', layers })
  expect(after[0]).toBe(nodes[0])
})

test('a box with no free place near by goes to the right of everything', () => {
  const walls = Array.from({ length: 900 }, (_, i) => ({ x: (i % 30) * 10, y: Math.floor(i / 30) * 10, w: 10, h: 10 }))
  const box = { x: 150, y: 150, w: 10, h: 10 }
  nudgeOffObstacles(box, walls, 0)
  expect(box).toMatchObject({ x: 300, y: 150 })
})
