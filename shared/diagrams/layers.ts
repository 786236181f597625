// What is shown, what is locked, and what lies over what. The canvas, the
// pictures, dragging and layout all ask here: a shape's own flags are only half
// of the answer, its layer is the other.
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
  /** Outer ones first. */
  containers: MapNode[]
  edges: MapEdge[]
  shapes: MapNode[]
}

/** Containers, then lines over them, then all other shapes; within each by layer, then as in the body. */
export function paintOrder({ nodes, edges }: MapGraph, layers: readonly MapLayer[] = []): PaintOrder {
  const ranks = new Map(layers.map((layer, i) => [layer.id, layer.id === BASE_LAYER_ID ? 0 : i + 1]))
  const rank = (item: Layered) => ranks.get(item.layerId ?? BASE_LAYER_ID) ?? 0
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const depth = (node: MapNode) => {
    const met = new Set<string>()
    for (let at: MapNode | undefined = node; at && !met.has(at.id); at = byId.get(at.parentId ?? '')) met.add(at.id)
    return met.size
  }
  const containers = nodes.filter(isContainer).map((node) => ({ node, depth: depth(node) }))
  return {
    containers: containers.sort((a, b) => a.depth - b.depth || rank(a.node) - rank(b.node)).map(({ node }) => node),
    edges: edges.toSorted((a, b) => rank(a) - rank(b)),
    shapes: nodes.filter((node) => !isContainer(node)).sort((a, b) => rank(a) - rank(b)),
  }
}
