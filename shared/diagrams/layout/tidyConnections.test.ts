import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { MapEdge, MapNode } from '../types.ts'
import { tidyDiagramConnections } from './tidyConnections.ts'

const node = (id: string, x: number, y: number, more: Partial<MapNode> = {}): MapNode => ({
  id,
  x,
  y,
  width: 100,
  height: 50,
  label: id,
  shape: 'process',
  color: '#000',
  ...more,
})
const edge = (source: string, target: string, more: Partial<MapEdge> = {}): MapEdge => ({
  id: `${source}-${target}`,
  source,
  target,
  style: 'solid',
  ...more,
})
const places = (nodes: MapNode[]) => nodes.map(({ x, y }) => [x, y])

test.each([
  [
    '12 apart',
    12,
    [
      [0, 0],
      [0, 200],
    ],
  ],
  [
    '12.5 apart',
    12.5,
    [
      [0, 0],
      [12.5, 200],
    ],
  ],
])('an upright line with centres %s', (_, off, expected) => {
  expect(places(tidyDiagramConnections([node('a', 0, 0), node('b', off, 200)], [edge('a', 'b')]).nodes)).toEqual(expected)
})

test('a locked end stays, the other one moves', () => {
  const { nodes } = tidyDiagramConnections([node('a', 0, 0), node('b', 10, 200, { locked: true })], [edge('a', 'b')])
  expect(places(nodes)).toEqual([
    [10, 0],
    [10, 200],
  ])
})

test('shapes that lie on each other part, on the grid; what belongs together stays', () => {
  const pushed = tidyDiagramConnections([node('a', 0, 0), node('b', 90, 0)], [], { gridSize: 16 })
  expect(places(pushed.nodes)).toEqual([
    [0, 0],
    [128, 0],
  ])
  expect(pushed.changes).toEqual({ edgesRerouted: 0, portsReassigned: 0, nodesNudged: 1, overlapsResolved: 1 })
  for (const more of [{ groupId: 'g' }, { locked: true as const }]) {
    const nodes = [node('a', 0, 0, more), node('b', 90, 0, more)]
    expect(tidyDiagramConnections(nodes, []).nodes).toEqual(nodes)
  }
  const badge = [node('a', 0, 0), node('b', 70, 10, { width: 20, height: 20 })]
  expect(tidyDiagramConnections(badge, []).nodes).toEqual(badge)
})

test('lines leave by the side that faces their end, evenly spread', () => {
  const nodes = [node('a', 0, 200), node('b', 400, 0), node('c', 400, 200), node('d', 400, 400)]
  const bent = edge('a', 'd', { waypoints: [{ x: 1, y: 1 }] })
  const { edges, changes } = tidyDiagramConnections(nodes, [bent, edge('a', 'c'), edge('a', 'b')])
  expect(edges.map((each) => [each.sourceHandle, each.targetHandle])).toEqual([
    ['p:1:0.75', 'left'],
    ['right', 'left'],
    ['p:1:0.25', 'left'],
  ])
  expect(edges[0]).not.toHaveProperty('waypoints')
  expect(changes).toMatchObject({ edgesRerouted: 3, portsReassigned: 6 })
  const locked = edge('a', 'b', { locked: true, waypoints: [{ x: 1, y: 1 }] })
  expect(tidyDiagramConnections(nodes, [locked]).edges[0]).toBe(locked)
})

test('tidying a second time changes no line', () => {
  const page = fc.array(fc.tuple(fc.nat(900), fc.nat(700), fc.nat(9)), { minLength: 2, maxLength: 10 })
  fc.assert(
    fc.property(page, (items) => {
      const nodes = items.map(([x, y], i) => node(`n${i}`, x, y))
      const edges = items.map(([, , to], i) => edge(`n${i}`, `n${to % items.length}`))
      const options = { resolveOverlaps: false, alignNodes: false }
      const once = tidyDiagramConnections(nodes, edges, options)
      expect(tidyDiagramConnections(once.nodes, once.edges, options).changes).toEqual({
        edgesRerouted: 0,
        portsReassigned: 0,
        nodesNudged: 0,
        overlapsResolved: 0,
      })
    }),
  )
})

test('several lines leave a diamond at its corners, where there is something to leave', () => {
  const nodes = [{ ...node('a', 0, 0), shape: 'decision' }, node('b', 400, -200), node('c', 400, 200)]
  const { edges } = tidyDiagramConnections(nodes, [edge('a', 'b'), edge('a', 'c')], { alignNodes: false })
  expect(edges.map(({ sourceHandle }) => sourceHandle)).toEqual(['right', 'right'])
})
