// Cleans up a diagram's lines without laying the diagram out again: shapes that
// lie on each other part, almost straight lines become straight, and lines leave
// and enter by the side that faces the other end, evenly spread.

import { boxContains, center, nodeBox, type PlainBox, portId, type Side } from '../boxes.ts'
import { isContainer, isLocked, isShown } from '../layers.ts'
import { getShape, nodeSize } from '../registry.ts'
import type { MapEdge, MapLayer, MapNode } from '../types.ts'
import { flatSides } from './flatSides.ts'
import { overlaps } from './nudge.ts'

export interface TidyOptions {
  /** Largest offset between two centres that is straightened. */
  straightenThreshold?: number
  spreadPorts?: boolean
  clearWaypoints?: boolean
  alignNodes?: boolean
  resolveOverlaps?: boolean
  /** Shapes that are pushed apart land on this grid. */
  gridSize?: number
  layers?: readonly MapLayer[]
}

export interface TidyChanges {
  edgesRerouted: number
  portsReassigned: number
  nodesNudged: number
  overlapsResolved: number
}

const SAME = 0.000001

interface Page {
  nodes: Map<string, MapNode>
  /** Those that may be moved or stand in the way. */
  parts: MapNode[]
  lineCount: Map<string, number>
  locked(node: MapNode): boolean
  related(a: MapNode, b: MapNode): boolean
}

/** These lie on other shapes on purpose. */
const LIES_OVER = new Set(['uml-lifeline', 'uml-activation', 'uml-port', 'uml-entry-point', 'uml-exit-point'])
const takesPart = (node: MapNode) => {
  const shape = getShape(node.shape)
  return !isContainer(node) && shape.special !== 'text' && shape.category !== 'Wireframe' && !LIES_OVER.has(shape.id)
}

export function tidyDiagramConnections(
  given: readonly MapNode[],
  edges: readonly MapEdge[],
  options: TidyOptions = {},
): { nodes: MapNode[]; edges: MapEdge[]; changes: TidyChanges } {
  const { layers, spreadPorts = true, clearWaypoints = true, alignNodes = true, resolveOverlaps = true } = options
  const threshold = Math.max(0, options.straightenThreshold ?? 12)
  const grid = options.gridSize !== undefined && options.gridSize > 0 ? options.gridSize : undefined
  const nodes = new Map(given.map((node) => [node.id, { ...node }]))
  const lineCount = new Map<string, number>()
  for (const { source, target } of edges) {
    if (!nodes.has(source) || !nodes.has(target)) continue
    for (const id of new Set([source, target])) lineCount.set(id, (lineCount.get(id) ?? 0) + 1)
  }
  // Judged before anything moves: what lay on a shape keeps doing so.
  const boxes = new Map(given.map((node) => [node.id, nodeBox(node)]))
  const holds = (a: MapNode, b: MapNode) => boxContains(boxes.get(a.id) as PlainBox, boxes.get(b.id) as PlainBox)
  const page: Page = {
    nodes,
    parts: [...nodes.values()].filter((node) => isShown(node, layers) && takesPart(node)),
    lineCount,
    locked: (node) => isLocked(node, layers),
    related: (a, b) => (!!a.groupId && a.groupId === b.groupId) || a.parentId === b.id || b.parentId === a.id || holds(a, b) || holds(b, a),
  }

  const overlapping = page.parts.flatMap((a, i) =>
    page.parts.slice(i + 1).flatMap((b) => (meet(a, b) && !page.related(a, b) ? [[a, b] as const] : [])),
  )
  if (resolveOverlaps && overlapping.length) pushApart(page, grid)
  if (alignNodes && threshold > 0) straighten(page, edges, threshold)

  const ports = choosePorts(page, edges, spreadPorts, (node) => isShown(node, layers), layers)
  let portsReassigned = 0
  const tidied = edges.map((edge) => {
    if (isLocked(edge, layers)) return edge
    const { source, target } = ports.get(edge.id) ?? {}
    const changes: Partial<MapEdge> = {}
    if (source !== undefined && source !== edge.sourceHandle) changes.sourceHandle = source
    if (target !== undefined && target !== edge.targetHandle) changes.targetHandle = target
    portsReassigned += Object.keys(changes).length
    if (!edge.routing) changes.routing = 'orthogonal'
    const bent = clearWaypoints && !!edge.waypoints?.length
    if (!bent && !Object.keys(changes).length) return edge
    const next = { ...edge, ...changes }
    if (bent) delete next.waypoints
    return next
  })

  const moved = given.map((node) => {
    const now = nodes.get(node.id) as MapNode
    return now.x === node.x && now.y === node.y ? node : now
  })
  return {
    nodes: moved,
    edges: tidied,
    changes: {
      edgesRerouted: tidied.filter((edge, i) => edge !== edges[i]).length,
      portsReassigned,
      nodesNudged: moved.filter((node, i) => node !== given[i]).length,
      overlapsResolved: overlapping.filter(([a, b]) => !meet(a, b)).length,
    },
  }
}

const boxOf = (node: MapNode): PlainBox => ({ x: node.x, y: node.y, ...nodeSize(node) })
const meet = (a: MapNode, b: MapNode) => overlaps(boxOf(a), boxOf(b))

function pushApart(page: Page, grid: number | undefined): void {
  const gap = grid ?? 16
  const floor = (value: number) => (grid ? Math.floor(value / grid + 1e-9) * grid : value)
  const ceil = (value: number) => (grid ? Math.ceil(value / grid - 1e-9) * grid : value)
  const lines = (node: MapNode) => page.lineCount.get(node.id) ?? 0
  const { parts } = page
  for (let pass = 0; pass < 60; pass++) {
    let jumped = false
    parts.forEach((a, i) => {
      for (let k = i + 1; k < parts.length; k++) {
        const b = parts[k] as MapNode
        if (!meet(a, b) || page.related(a, b)) continue
        const [aStays, bStays] = [page.locked(a), page.locked(b)]
        if (aStays && bStays) continue
        const mover = aStays || (!bStays && lines(b) <= lines(a)) ? b : a
        const anchor = boxOf(mover === a ? b : a)
        const own = boxOf(mover)
        const spots = [
          { x: ceil(anchor.x + anchor.w + gap), y: own.y },
          { x: floor(anchor.x - gap - own.w), y: own.y },
          { x: own.x, y: ceil(anchor.y + anchor.h + gap) },
          { x: own.x, y: floor(anchor.y - gap - own.h) },
        ]
        const away = (spot: { x: number; y: number }) => Math.hypot(spot.x - own.x, spot.y - own.y)
        Object.assign(
          mover,
          spots.reduce((best, spot) => (away(spot) < away(best) ? spot : best)),
        )
        jumped = true
      }
    })
    if (!jumped) return
  }
}

/** Moves one end of each nearly upright or level line, so that the two centres share an axis. */
function straighten(page: Page, edges: readonly MapEdge[], threshold: number): void {
  const { nodes, parts, lineCount } = page
  const taking = new Set(parts)
  const fixed = { x: new Set<string>(), y: new Set<string>() }
  const blocked = (node: MapNode) => parts.some((other) => other !== node && meet(node, other) && !page.related(node, other))
  for (const edge of edges) {
    const source = nodes.get(edge.source)
    const target = nodes.get(edge.target)
    if (!source || !target || source === target || !taking.has(source) || !taking.has(target)) continue
    const [from, to] = [center(boxOf(source)), center(boxOf(target))]
    const dx = Math.abs(to.x - from.x)
    const dy = Math.abs(to.y - from.y)
    const upright = dx > SAME && dx <= threshold && dy > dx
    const level = dy > SAME && dy <= threshold && dx > dy
    if (!upright && !level) continue
    const axis = upright ? 'x' : 'y'
    const ends = (lineCount.get(source.id) ?? 0) < (lineCount.get(target.id) ?? 0) ? [source, target] : [target, source]
    for (const end of ends) {
      if (page.locked(end) || fixed[axis].has(end.id)) continue
      const [own, other] = end === source ? [from, to] : [to, from]
      const before = end[axis]
      const stood = blocked(end)
      end[axis] += other[axis] - own[axis]
      if (!stood && blocked(end)) {
        end[axis] = before
        continue
      }
      fixed[axis].add(source.id).add(target.id)
      break
    }
  }
}

interface SideEnd {
  edge: MapEdge
  end: 'source' | 'target'
  /** The other end's centre, along the side and across it. */
  along: number
  across: number
}

const OPPOSITE: Record<Side, Side> = { left: 'right', right: 'left', top: 'bottom', bottom: 'top' }

/** The side by which a line leaves `a` towards `b`. */
function facingSide(a: PlainBox, b: PlainBox): Side {
  const across = Math.max(b.x - a.x - a.w, a.x - b.x - b.w)
  const down = Math.max(b.y - a.y - a.h, a.y - b.y - b.h)
  if (across >= down) return center(b).x >= center(a).x ? 'right' : 'left'
  return center(b).y >= center(a).y ? 'bottom' : 'top'
}

function choosePorts(
  { nodes }: Page,
  edges: readonly MapEdge[],
  spread: boolean,
  shown: (node: MapNode) => boolean,
  layers?: readonly MapLayer[],
): Map<string, { source?: string; target?: string }> {
  const sides = new Map<string, { side: Side; node: MapNode; ends: SideEnd[] }>()
  for (const edge of edges) {
    const source = nodes.get(edge.source)
    const target = nodes.get(edge.target)
    if (!source || !target || source === target || isLocked(edge, layers) || !shown(source) || !shown(target)) continue
    const [from, to] = [boxOf(source), boxOf(target)]
    const leaves = facingSide(from, to)
    for (const [end, node, side, other] of [
      ['source', source, leaves, center(to)],
      ['target', target, OPPOSITE[leaves], center(from)],
    ] as const) {
      const key = `${side} ${node.id}`
      const onSide = sides.get(key) ?? { side, node, ends: [] }
      sides.set(key, onSide)
      const upright = side === 'left' || side === 'right'
      onSide.ends.push({ edge, end, along: upright ? other.y : other.x, across: upright ? other.x : other.y })
    }
  }
  const ports = new Map<string, { source?: string; target?: string }>()
  for (const { side, node, ends } of sides.values()) {
    // Where the outline leaves the frame, as that of a diamond does, lines can only meet in the middle.
    const [from, to] = (spread && ends.length > 1 && flatSides(node)[side]) || [0.5, 0.5]
    const apart = (a: number, b: number) => (Math.abs(a - b) <= SAME ? 0 : a - b)
    ends.sort((a, b) => apart(a.along, b.along) || apart(a.across, b.across) || (a.edge.id < b.edge.id ? -1 : 1))
    ends.forEach(({ edge, end }, k) => {
      const even = (k + 1) / (ends.length + 1)
      const f = from < to ? Math.min(to, Math.max(from, even)) : 0.5
      const port: Record<Side, [number, number]> = { left: [0, f], right: [1, f], top: [f, 0], bottom: [f, 1] }
      ports.set(edge.id, { ...ports.get(edge.id), [end]: portId(...port[side]) })
    })
  }
  return ports
}
