import { expect, test } from 'vitest'
import type { MapEdge, MapNode } from '../../../../shared/diagrams/types.ts'
import {
  alignBoxes,
  type DiagramGraph,
  deleteDiagramSelection,
  distributeBoxes,
  pasteDiagramSubset,
  quickAddPosition,
  reorderDiagramNodes,
  reparentIntoContainers,
  type StackOrder,
  selectionOf,
} from './graph.ts'
import { computeSnapGuides } from './guides.ts'

const node = (id: string, more: Partial<MapNode> = {}): MapNode => ({
  id,
  x: 0,
  y: 0,
  label: '',
  shape: 'process',
  color: '#2563eb',
  ...more,
})
const edge = (id: string, source: string, target: string, more: Partial<MapEdge> = {}): MapEdge => ({
  id,
  source,
  target,
  style: 'solid',
  ...more,
})
const graph = (nodes: MapNode[], edges: MapEdge[] = [], more: Partial<DiagramGraph> = {}): DiagramGraph => ({ nodes, edges, ...more })
const idsOf = ({ nodes }: DiagramGraph) => nodes.map(({ id }) => id).join('')

test('deleting takes what is nested along and spares what is locked', () => {
  const page = graph(
    [
      node('box', { shape: 'lane' }),
      node('in', { parentId: 'box' }),
      node('kept', { parentId: 'box', locked: true }),
      node('far', { layerId: 'held' }),
      node('out'),
    ],
    [edge('a', 'in', 'out', { locked: true }), edge('b', 'kept', 'out'), edge('c', 'far', 'out', { locked: true })],
    { layers: [{ id: 'held', name: '', visible: true, locked: true }] },
  )
  const after = deleteDiagramSelection(page, selectionOf(['box', 'far'], ['c']))
  expect(after.nodes).toEqual([node('kept', { locked: true }), page.nodes[3], page.nodes[4]])
  expect(after.edges.map(({ id }) => id)).toEqual(['b', 'c'])
  expect(deleteDiagramSelection(page, selectionOf(['far']))).toBe(page)
})

test('copies belong to each other as the originals did, and to nothing else', () => {
  const subset = {
    nodes: [
      node('a', { x: 10.6, groupId: 'g', layerId: 'gone' }),
      node('b', { groupId: 'g', parentId: 'a', locked: true }),
      node('c', { parentId: 'elsewhere' }),
    ],
    edges: [edge('e', 'a', 'b', { waypoints: [{ x: 10.6, y: 0 }] }), edge('f', 'a', 'elsewhere')],
  }
  const { graph: after, sel } = pasteDiagramSubset(graph([node('a')]), subset, { x: 24, y: 24 })
  const [, a, b, c] = after.nodes
  expect(a).toMatchObject({ x: 35, y: 24 })
  expect(a?.layerId).toBeUndefined()
  expect(a?.groupId).toBe(b?.groupId)
  expect(a?.groupId).not.toBe('g')
  expect(b).toMatchObject({ parentId: a?.id })
  expect([b?.locked, c?.parentId]).toEqual([undefined, undefined])
  expect(after.edges).toEqual([
    { ...subset.edges[0], id: after.edges[0]?.id, source: a?.id, target: b?.id, waypoints: [{ x: 34.6, y: 24 }] },
  ])
  expect([...sel.nodes, ...sel.edges]).toEqual([a?.id, b?.id, c?.id, after.edges[0]?.id])
})

test('shapes pass each other one by one or all at once', () => {
  const page = graph(['A', 'S', 'B', 'T'].map((id) => node(id)))
  const orders = { forward: 'ABST', backward: 'SATB', front: 'ABST', back: 'STAB' }
  for (const [mode, order] of Object.entries(orders))
    expect(idsOf(reorderDiagramNodes(page, new Set(['S', 'T']), mode as StackOrder))).toBe(order)
})

test('a shape belongs to the smallest container around it, and keeps one that is hidden', () => {
  const lanes = [
    node('pool', { shape: 'lane', width: 900, height: 400 }),
    node('lane', { shape: 'lane', x: 10, y: 10, width: 500, height: 200 }),
    node('hidden', { shape: 'lane', hidden: true }),
  ]
  const parentsAfter = (one: MapNode) =>
    reparentIntoContainers(graph([...lanes, one]), [one.id, 'lane']).nodes.map(({ parentId }) => parentId)
  expect(parentsAfter(node('n', { x: 50, y: 50 }))).toEqual([undefined, 'pool', undefined, 'lane'])
  expect(parentsAfter(node('n', { x: 5000, parentId: 'lane' }))).toEqual([undefined, 'pool', undefined, undefined])
  expect(parentsAfter(node('n', { x: 50, y: 50, parentId: 'hidden' }))[3]).toBe('hidden')
})

test('a new neighbour looks for a free place', () => {
  const first = node('a', { width: 100, height: 40 })
  const size = { w: 100, h: 40 }
  expect(quickAddPosition(graph([first]), first, 'right', size)).toEqual({ x: 170, y: 0 })
  const taken = node('b', { x: 170, y: 0, width: 100, height: 100 })
  expect(quickAddPosition(graph([first, taken]), first, 'right', size)).toEqual({ x: 170, y: 130 })
})

test('shapes are lined up and spaced', () => {
  const boxes = [
    { id: 'a', x: 10, y: 10, w: 40, h: 20 },
    { id: 'b', x: 100, y: 50, w: 60, h: 30 },
  ]
  expect([...alignBoxes(boxes, 'right').values()]).toEqual([
    { x: 120, y: 10 },
    { x: 100, y: 50 },
  ])
  expect(alignBoxes(boxes.slice(1), 'left').size).toBe(0)
  const row = [0, 100, 10].map((x, at) => ({ id: String(at), x, y: 0, w: 0, h: 0 }))
  expect([...distributeBoxes(row, 'h').values()].map(({ x }) => x)).toEqual([0, 100, 50])
})

test('a moving shape is taken to the nearest line or gap', () => {
  const at = (x: number, w: number, y = 0, h = 40) => ({ x, y, w, h })
  expect(computeSnapGuides(at(0, 100), [at(25, 60, 300)], 6)).toMatchObject({ dx: 5, guides: [{ axis: 'x', pos: 55, kind: 'center' }] })
  expect(computeSnapGuides(at(0, 100), [at(27, 60, 300)], 6)).toMatchObject({ dx: 0, guides: [] })
  expect(computeSnapGuides(at(0, 100), [at(5, 100, 300)], 6)).toMatchObject({ dx: 5, guides: [{ kind: 'edge' }] })
  // Midway between two neighbours; the other direction is left to the grid.
  const between = computeSnapGuides(at(103, 20, 40, 30), [at(0, 40, 0, 200), at(180, 40, 0, 200)], 6)
  expect(between).toMatchObject({
    dx: -3,
    snapsX: true,
    guides: [
      { kind: 'gap', from: 40 },
      { kind: 'gap', to: 180 },
    ],
  })
})
