// What is shown, what is locked, and what lies over what. The canvas, the
// pictures, dragging and layout all ask here: a shape's own flags are only half
// of the answer, its layer is the other.
import { aabb, type BoxBounds, boundsOfBoxes, center, nodeBox } from './boxes.ts'
import { getShape } from './registry.ts'
import { BASE_LAYER_ID, type MapEdge, type MapGraph, type MapLayer, type MapNode } from './types.ts'

interface Layered {
  layerId?: string
  hidden?: true
  locked?: true
}

const layerOf = (item: Layered, layers: readonly MapLayer[] = []) => layers.find((layer) => layer.id === (item.layerId ?? BASE_LAYER_ID))

export const isShown = (item: Layered, layers?: readonly MapLayer[]): boolean => !item.hidden && layerOf(item, layers)?.visible !== false
export const isLocked = (item: Layered, layers?: readonly MapLayer[]): boolean => !!item.locked || !!layerOf(item, layers)?.locked

export const isContainer = (node: Pick<MapNode, 'shape'>): boolean => !!getShape(node.shape).container

/** Shown shapes, and the shown lines between them. */
export function shownGraph({ nodes, edges }: MapGraph, layers?: readonly MapLayer[]): MapGraph {
  const shown = nodes.filter((node) => isShown(node, layers))
  const ids = new Set(shown.map((node) => node.id))
  return { nodes: shown, edges: edges.filter((edge) => isShown(edge, layers) && ids.has(edge.source) && ids.has(edge.target)) }
}

export interface PaintOrder {
  /** Outer ones first, then the shapes that serve as ground. */
  containers: MapNode[]
  edges: MapEdge[]
  shapes: MapNode[]
}

/**
 * Larger shapes on which others stand that lines end at, as furniture on the plan of a room: the lines would vanish beneath them.
 * What lies under such a ground stays under it.
 */
function groundsOf(shapes: readonly MapNode[], edges: readonly MapEdge[]): ReadonlySet<MapNode> {
  const ids = new Set(edges.flatMap(({ source, target }) => [source, target]))
  const placed = shapes.map((node, index) => {
    const box = nodeBox(node)
    return { node, index, box, size: box.w * box.h, ...center(box), ...aabb(box) }
  })
  const ends = placed.filter(({ node }) => ids.has(node.id))
  // In the direction in which they are spread out, so that each shape is held against its neighbours only.
  const { w, h } = boundsOfBoxes(ends.map(({ box }) => box))
  const isTall = h > w
  const along = isTall ? 'y' : 'x'
  ends.sort((a, b) => a[along] - b[along])
  const grounds = new Set<MapNode>()
  const covers: BoxBounds[] = []
  for (const { node, index, size, x1, y1, x2, y2 } of placed.toReversed()) {
    const [start, stop] = isTall ? [y1, y2] : [x1, x2]
    let [from, to] = [0, ends.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if ((ends[middle]?.[along] ?? 0) > start) to = middle
      else from = middle + 1
    }
    let carries = false
    for (let at = from; !carries; at++) {
      const end = ends[at]
      if (!end || end[along] >= stop) break
      carries = end.index > index && end.size < size && end.x > x1 && end.x < x2 && end.y > y1 && end.y < y2
    }
    if (carries || covers.some((one) => one.x1 < x2 && one.x2 > x1 && one.y1 < y2 && one.y2 > y1)) {
      grounds.add(node)
      covers.push({ x1, y1, x2, y2 })
    }
  }
  return grounds
}

/**
 * Containers and grounds, then lines over them, then all other shapes; within each by layer, then as in the body.
 * `held`: shapes that are drawn by themselves meanwhile. The others keep their order, wherever these are taken.
 */
export function paintOrder({ nodes, edges }: MapGraph, layers: readonly MapLayer[] = [], held?: ReadonlySet<string>): PaintOrder {
  const ranks = new Map(layers.map((layer, i) => [layer.id, layer.id === BASE_LAYER_ID ? 0 : i + 1]))
  const rank = (item: Layered) => ranks.get(item.layerId ?? BASE_LAYER_ID) ?? 0
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const depth = (node: MapNode) => {
    const met = new Set<string>()
    for (let at: MapNode | undefined = node; at && !met.has(at.id); at = byId.get(at.parentId ?? '')) met.add(at.id)
    return met.size
  }
  const containers = nodes.filter(isContainer).map((node) => ({ node, depth: depth(node) }))
  containers.sort((a, b) => a.depth - b.depth || rank(a.node) - rank(b.node))
  const shapes = nodes.filter((node) => !isContainer(node)).sort((a, b) => rank(a) - rank(b))
  const parts = [shapes.filter(({ id }) => held?.has(id)), shapes.filter(({ id }) => !held?.has(id))]
  const grounds = new Set(parts.flatMap((part) => [...groundsOf(part, edges)]))
  return {
    containers: [...containers.map(({ node }) => node), ...shapes.filter((node) => grounds.has(node))],
    edges: edges.toSorted((a, b) => rank(a) - rank(b)),
    shapes: shapes.filter((node) => !grounds.has(node)),
  }
}
