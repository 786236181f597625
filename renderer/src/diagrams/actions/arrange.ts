// Where shapes lie: before or behind each other, in line, turned, and laid out by themselves.

import { counted } from '../../../../shared/counted.ts'
import { boundsOfBoxes, nodeBox, type PlainBox } from '../../../../shared/diagrams/boxes.ts'
import { isContainer } from '../../../../shared/diagrams/layers.ts'
import { type LayoutAlgorithm, type LayoutDirection, layoutDiagram } from '../../../../shared/diagrams/layout/layoutDiagram.ts'
import { tidyDiagramConnections } from '../../../../shared/diagrams/layout/tidyConnections.ts'
import { nodeSize } from '../../../../shared/diagrams/registry.ts'
import type { MapEdge, MapNode, MapPoint } from '../../../../shared/diagrams/types.ts'
import { movedTogether } from '../../../../shared/movedTogether.ts'
import { sameBody } from '../../lib/documentSaver/sameBody.ts'
import type { DiagramSession } from '../editor/session.ts'
import {
  type Alignment,
  alignBoxes,
  distributeBoxes,
  reorderDiagramNodes,
  reparentIntoContainers,
  type StackOrder,
  withNested,
} from '../graph/graph.ts'
import { fitSoon, free, patched, setNodes } from './shapes.ts'

export const order = (session: DiagramSession, mode: StackOrder): void =>
  void session.update((graph) => reorderDiagramNodes(graph, session.state.selection.nodes, mode))

/** Moves shapes to new places, with everything that is nested in them. */
export function place(session: DiagramSession, places: ReadonlyMap<string, MapPoint>, key?: string): void {
  if (!places.size) return
  session.update((graph) => {
    const offsets = new Map<string, MapPoint>()
    for (const node of graph.nodes) {
      const to = places.get(node.id)
      if (!to) continue
      const by = { x: to.x - node.x, y: to.y - node.y }
      for (const id of isContainer(node) ? withNested(graph.nodes, new Set([node.id])) : [node.id])
        if (id === node.id || !places.has(id)) offsets.set(id, by)
    }
    const nodes = graph.nodes.map((node) => {
      const by = offsets.get(node.id)
      return by && (by.x || by.y) ? { ...node, x: Math.round(node.x + by.x), y: Math.round(node.y + by.y) } : node
    })
    return nodes.every((node, at) => node === graph.nodes[at]) ? graph : reparentIntoContainers({ ...graph, nodes }, places.keys())
  }, key)
}

type Spread = (boxes: readonly (PlainBox & { id: string })[]) => ReadonlyMap<string, MapPoint>
/** Lines up or spreads what is chosen. */
function spread(session: DiagramSession, way: Spread): void {
  const units = movedTogether(session.page.nodes.filter(free(session.page, session.state.selection.nodes)))
  const boxes = units.map((unit, at) => ({ id: String(at), ...boundsOfBoxes(unit.map(nodeBox)) }))
  const found = way(boxes)
  const places = boxes.flatMap(({ id, x, y }, at) => {
    const to = found.get(id)
    return to ? (units[at] ?? []).map((node) => [node.id, { x: node.x + to.x - x, y: node.y + to.y - y }] as const) : []
  })
  place(session, new Map(places))
}
export const align = (session: DiagramSession, mode: Alignment): void => spread(session, (boxes) => alignBoxes(boxes, mode))
export const distribute = (session: DiagramSession, axis: 'h' | 'v'): void => spread(session, (boxes) => distributeBoxes(boxes, axis))

export function nudge(session: DiagramSession, dx: number, dy: number): void {
  const { page } = session
  const isMeant = free(page, session.state.selection.nodes)
  const moving = withNested(page.nodes, new Set(page.nodes.filter(isMeant).map(({ id }) => id)))
  if (!moving.size) return
  session.update(
    (graph) => ({ ...graph, nodes: graph.nodes.map((node) => (moving.has(node.id) ? { ...node, x: node.x + dx, y: node.y + dy } : node)) }),
    'nudge',
  )
}

/** All chosen shapes get the size of the first. */
export function matchSize(session: DiagramSession, what: 'width' | 'height' | 'both'): void {
  const first = session.page.nodes.find(({ id }) => session.state.selection.nodes.has(id))
  if (!first) return
  const { w, h } = nodeSize(first)
  setNodes(session, { ...(what !== 'height' && { width: w }), ...(what !== 'width' && { height: h }) })
}

export const rotate = (session: DiagramSession, by: 90 | -90): void =>
  setNodes(session, (node) => patched(node, { rotation: ((node.rotation ?? 0) + by + 360) % 360 || undefined }))
export const flip = (session: DiagramSession, axis: 'x' | 'y'): void => {
  const field = axis === 'x' ? 'flipX' : 'flipY'
  setNodes(session, (node) => patched(node, { [field]: node[field] ? undefined : true }))
}

export function layout(session: DiagramSession, algorithm: LayoutAlgorithm, direction: LayoutDirection = 'TB'): void {
  const { nodes: chosen } = session.state.selection
  const onlyIds = chosen.size > 1 ? [...chosen] : undefined
  session.update((graph) => {
    const { layers } = graph
    const options = { algorithm, direction, ...(onlyIds && { onlyIds }), ...(layers && { layers }) }
    const laidOut = new Map(layoutDiagram(graph.nodes, graph.edges, options).map((node) => [node.id, node]))
    const moved = new Set<string>()
    const nodes = graph.nodes.map((node) => {
      const to = laidOut.get(node.id)
      if (!to || (to.x === node.x && to.y === node.y && to.width === node.width && to.height === node.height)) return node
      moved.add(node.id)
      return patched(node, { x: to.x, y: to.y, width: to.width, height: to.height })
    })
    // Bends and ends chosen by hand fit only between shapes that stayed: from the old sides a line would wind around its shapes.
    const free = { waypoints: undefined, sourceHandle: undefined, targetHandle: undefined }
    const edges = graph.edges.map((edge) => {
      const isChosen = edge.waypoints || edge.sourceHandle || edge.targetHandle
      return isChosen && (moved.has(edge.source) || moved.has(edge.target)) ? patched(edge, free) : edge
    })
    return moved.size ? { ...graph, nodes, edges } : graph
  })
  fitSoon(session)
}

export function tidyConnections(session: DiagramSession): string {
  const { page, settings } = session
  const { nodes: chosen } = session.state.selection
  const edges = chosen.size > 1 ? page.edges.filter(({ source, target }) => chosen.has(source) || chosen.has(target)) : page.edges
  const { gridSize = 16, snap } = settings
  const tidied = tidyDiagramConnections(page.nodes, edges, {
    ...(snap !== false && { gridSize }),
    ...(page.layers && { layers: page.layers }),
  })
  const found = new Map([...tidied.nodes, ...tidied.edges].map((item) => [item.id, item]))
  // What it left as it was keeps its record, or there would be a step to undo that changes nothing.
  const to = <Item extends MapNode | MapEdge>(item: Item): Item => {
    const next = found.get(item.id) as Item | undefined
    return next && !sameBody(item, next) ? next : item
  }
  session.update((graph) => {
    const [nodes, lines] = [graph.nodes.map(to), graph.edges.map(to)]
    const isSame = nodes.every((node, at) => node === graph.nodes[at]) && lines.every((edge, at) => edge === graph.edges[at])
    return isSame ? graph : { ...graph, nodes, edges: lines }
  })
  const { edgesRerouted, portsReassigned, nodesNudged, overlapsResolved } = tidied.changes
  return `Tidied: ${counted(edgesRerouted, 'line')} rerouted, ${counted(portsReassigned, 'connection point')} reassigned, ${counted(nodesNudged, 'shape')} straightened, ${counted(overlapsResolved, 'overlap')} fixed.`
}
