// Changes of one page that need nothing but the page: each makes a new one, and keeps the records that stay the same.
import { aabb, boundsOfBoxes, boxContains, center, nodeBox, type PlainBox, type TurnedBox } from '../../../../shared/diagrams/boxes.ts'
import { isContainer, isLocked } from '../../../../shared/diagrams/layers.ts'
import { type DiagramPageContent, newDiagramId } from '../../../../shared/diagrams/pages.ts'
import { BASE_LAYER_ID, type MapEdge, type MapGraph, type MapNode, type MapPoint } from '../../../../shared/diagrams/types.ts'

export type DiagramGraph = DiagramPageContent
export interface DiagramSelection {
  nodes: ReadonlySet<string>
  edges: ReadonlySet<string>
}
export const NOTHING: DiagramSelection = { nodes: new Set(), edges: new Set() }
export const selectionOf = (nodes: Iterable<string>, edges: Iterable<string> = []): DiagramSelection => ({
  nodes: new Set(nodes),
  edges: new Set(edges),
})

/** The given shapes with everything that is nested in them. Chains of parents may run in circles. */
export function withNested(nodes: readonly MapNode[], ids: ReadonlySet<string>): Set<string> {
  const inside = new Map<string, string[]>()
  for (const { id, parentId } of nodes) {
    if (parentId === undefined) continue
    const list = inside.get(parentId)
    if (list) list.push(id)
    else inside.set(parentId, [id])
  }
  const all = new Set(ids)
  if (inside.size) for (const id of all) for (const child of inside.get(id) ?? []) all.add(child)
  return all
}

export function deleteDiagramSelection(graph: DiagramGraph, selection: DiagramSelection): DiagramGraph {
  const { nodes, edges, layers } = graph
  const spared = new Set(nodes.filter((node) => isLocked(node, layers)).map(({ id }) => id))
  const chosen = new Set([...selection.nodes].filter((id) => !spared.has(id)))
  const gone = new Set([...withNested(nodes, chosen)].filter((id) => !spared.has(id)))
  const keptEdges = edges.filter(
    (edge) => !gone.has(edge.source) && !gone.has(edge.target) && !(selection.edges.has(edge.id) && !isLocked(edge, layers)),
  )
  if (!gone.size && keptEdges.length === edges.length) return graph
  const kept = nodes
    .filter(({ id }) => !gone.has(id))
    .map((node) => {
      if (node.parentId === undefined || !gone.has(node.parentId)) return node
      const { parentId: _, ...free } = node
      return free
    })
  return { ...graph, nodes: kept, edges: keptEdges }
}

/** Adds copies above everything else; they belong to each other as the originals did, and to nothing else. */
export function pasteDiagramSubset(
  graph: DiagramGraph,
  subset: MapGraph,
  offset: MapPoint,
): { graph: DiagramGraph; sel: DiagramSelection } {
  const layers = new Set([BASE_LAYER_ID, ...(graph.layers ?? []).map(({ id }) => id)])
  const taken = new Set([...graph.nodes, ...graph.edges].map(({ id }) => id))
  const fresh = (prefix: string) => {
    const id = newDiagramId(prefix, taken)
    taken.add(id)
    return id
  }
  const ids = new Map(subset.nodes.map(({ id }) => [id, fresh('n')]))
  const groups = new Map<string, string>()
  const groupOf = (id: string) => {
    const known = groups.get(id) ?? fresh('g')
    groups.set(id, known)
    return known
  }
  const nodes = subset.nodes.map(({ locked: _, parentId, groupId, layerId, ...node }): MapNode => {
    const parent = parentId === undefined ? undefined : ids.get(parentId)
    return {
      ...node,
      id: ids.get(node.id) as string,
      x: Math.round(node.x + offset.x),
      y: Math.round(node.y + offset.y),
      ...(parent && { parentId: parent }),
      ...(groupId && { groupId: groupOf(groupId) }),
      ...(layerId && layers.has(layerId) && { layerId }),
    }
  })
  const edges = subset.edges.flatMap(({ layerId, ...edge }): MapEdge[] => {
    const [source, target] = [ids.get(edge.source), ids.get(edge.target)]
    if (!source || !target) return []
    const { waypoints } = edge
    return [
      {
        ...edge,
        id: fresh('e'),
        source,
        target,
        ...(waypoints && { waypoints: waypoints.map(({ x, y }) => ({ x: x + offset.x, y: y + offset.y })) }),
        ...(layerId && layers.has(layerId) && { layerId }),
      },
    ]
  })
  return {
    graph: { ...graph, nodes: [...graph.nodes, ...nodes], edges: [...graph.edges, ...edges] },
    sel: selectionOf(
      nodes.map(({ id }) => id),
      edges.map(({ id }) => id),
    ),
  }
}

/** What a copy of the selection holds: its shapes with all that is nested in them, and the lines between these. */
export function selectionSubset({ nodes, edges }: MapGraph, selection: DiagramSelection): MapGraph {
  const ids = withNested(nodes, selection.nodes)
  return {
    nodes: nodes.filter(({ id }) => ids.has(id)),
    edges: edges.filter(({ source, target }) => ids.has(source) && ids.has(target)),
  }
}

export type StackOrder = 'front' | 'back' | 'forward' | 'backward'

export function reorderDiagramNodes(graph: DiagramGraph, ids: ReadonlySet<string>, mode: StackOrder): DiagramGraph {
  const isIn = ({ id }: MapNode) => ids.has(id)
  const isOut = (node: MapNode) => !isIn(node)
  let nodes = [...graph.nodes]
  if (mode === 'front') nodes = [...nodes.filter(isOut), ...nodes.filter(isIn)]
  else if (mode === 'back') nodes = [...nodes.filter(isIn), ...nodes.filter(isOut)]
  else {
    const step = mode === 'forward' ? 1 : -1
    const from = mode === 'forward' ? nodes.length - 2 : 1
    for (let at = from; at >= 0 && at < nodes.length; at -= step) {
      const [own, next] = [nodes[at], nodes[at + step]]
      if (own && next && isIn(own) && isOut(next)) [nodes[at], nodes[at + step]] = [next, own]
    }
  }
  return nodes.every((node, at) => node === graph.nodes[at]) ? graph : { ...graph, nodes }
}

const area = ({ w, h }: PlainBox) => w * h

/** Files the listed shapes under the smallest container that holds them. A container that is merely hidden keeps what it has. */
export function reparentIntoContainers(graph: DiagramGraph, ids: Iterable<string>): DiagramGraph {
  const containers = graph.nodes.filter(isContainer)
  const hidden = new Set(containers.filter((node) => node.hidden).map(({ id }) => id))
  const candidates = containers.filter((node) => !node.hidden).map((node) => nodeBox(node))
  const moved = new Set(ids)
  let changes = false
  const nodes = graph.nodes.map((node) => {
    if (!moved.has(node.id) || (node.parentId !== undefined && hidden.has(node.parentId))) return node
    const box = nodeBox(node)
    const own = isContainer(node) ? withNested(graph.nodes, new Set([node.id])) : new Set([node.id])
    let best: (typeof candidates)[number] | undefined
    for (const candidate of candidates)
      if (!own.has(candidate.id) && boxContains(candidate, box) && (!best || area(candidate) < area(best))) best = candidate
    if (best?.id === node.parentId) return node
    changes = true
    const { parentId: _, ...free } = node
    return best ? { ...free, parentId: best.id } : free
  })
  return changes ? { ...graph, nodes } : graph
}

export type Way = 'up' | 'right' | 'down' | 'left'

const CLEARANCE = 10
const NEXT_TRY = 30

/** A free place for a shape that is added next to another. */
export function quickAddPosition(graph: MapGraph, node: MapNode, way: Way, size: { w: number; h: number }, gap = 70): MapPoint {
  const box = nodeBox(node)
  const middle = center(box)
  const level = way === 'right' || way === 'left'
  let x = way === 'right' ? box.x + box.w + gap : way === 'left' ? box.x - gap - size.w : middle.x - size.w / 2
  let y = way === 'down' ? box.y + box.h + gap : way === 'up' ? box.y - gap - size.h : middle.y - size.h / 2
  const others = graph.nodes.filter((one) => one.id !== node.id && !isContainer(one)).map(nodeBox)
  for (let tries = 0; tries < 20; tries++) {
    const taken = others.find(
      (other) =>
        x - CLEARANCE < other.x + other.w + CLEARANCE &&
        x + size.w + CLEARANCE > other.x - CLEARANCE &&
        y - CLEARANCE < other.y + other.h + CLEARANCE &&
        y + size.h + CLEARANCE > other.y - CLEARANCE,
    )
    if (!taken) break
    if (level) y = taken.y + taken.h + NEXT_TRY
    else x = taken.x + taken.w + NEXT_TRY
  }
  return { x: Math.round(x), y: Math.round(y) }
}

export type Alignment = 'left' | 'hcenter' | 'right' | 'top' | 'vcenter' | 'bottom'
type IdBox = PlainBox & { id: string }
type Places = Map<string, MapPoint>

const placesOf = (boxes: readonly IdBox[], place: (box: IdBox) => Partial<MapPoint>): Places =>
  new Map(
    boxes.map((box) => {
      const { x, y } = { x: box.x, y: box.y, ...place(box) }
      return [box.id, { x: Math.round(x), y: Math.round(y) }]
    }),
  )

export function alignBoxes(boxes: readonly IdBox[], mode: Alignment): Places {
  if (boxes.length < 2) return new Map()
  const all = boundsOfBoxes(boxes)
  const middle = center(all)
  const rules: Record<Alignment, (box: IdBox) => Partial<MapPoint>> = {
    left: () => ({ x: all.x }),
    right: ({ w }) => ({ x: all.x + all.w - w }),
    hcenter: ({ w }) => ({ x: middle.x - w / 2 }),
    top: () => ({ y: all.y }),
    bottom: ({ h }) => ({ y: all.y + all.h - h }),
    vcenter: ({ h }) => ({ y: middle.y - h / 2 }),
  }
  return placesOf(boxes, rules[mode])
}

/** Spaces the middles evenly; the outermost two stay. */
export function distributeBoxes(boxes: readonly IdBox[], axis: 'h' | 'v'): Places {
  if (boxes.length < 3) return new Map()
  const middleOf = (box: IdBox) => (axis === 'h' ? center(box).x : center(box).y)
  const sorted = boxes.toSorted((a, b) => middleOf(a) - middleOf(b))
  const [first, last] = [sorted[0] as IdBox, sorted.at(-1) as IdBox]
  const step = (middleOf(last) - middleOf(first)) / (boxes.length - 1)
  const middles = new Map(sorted.map((box, at) => [box.id, middleOf(first) + at * step]))
  return placesOf(boxes, ({ id, w, h }) => {
    const middle = middles.get(id) ?? 0
    return axis === 'h' ? { x: middle - w / 2 } : { y: middle - h / 2 }
  })
}

/** The upright bounds of shapes, with their rotation. */
export function boundsOfNodes(nodes: readonly MapNode[]): PlainBox {
  return boundsOfBoxes(
    nodes.map((node) => {
      const { x1, y1, x2, y2 } = aabb(nodeBox(node) as TurnedBox)
      return { x: x1, y: y1, w: x2 - x1, h: y2 - y1 }
    }),
  )
}
