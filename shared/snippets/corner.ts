// Saved pieces begin at their own upper left corner, so that they can be put anywhere.
import { nodeBox } from '../diagrams/boxes.ts'
import type { MapGraph } from '../diagrams/types.ts'
import { boundsOf, inFront, moveElement } from '../slides/arrange.ts'
import type { SlideElement } from '../slides/types.ts'

export function elementsAtCorner(elements: readonly SlideElement[]): SlideElement[] {
  const { x, y } = boundsOf(elements) ?? { x: 0, y: 0 }
  return inFront(elements).map((element, z) => ({ ...moveElement(element, -x, -y), z }))
}

export function diagramCorner({ nodes }: Pick<MapGraph, 'nodes'>): { x: number; y: number } {
  const boxes = nodes.map(nodeBox)
  return boxes.reduce((corner, { x, y }) => ({ x: Math.min(corner.x, x), y: Math.min(corner.y, y) }), {
    x: Number.POSITIVE_INFINITY,
    y: Number.POSITIVE_INFINITY,
  })
}

/** Without locks, and without a container that stays behind. */
export function diagramAtCorner({ nodes, edges }: MapGraph): MapGraph {
  if (!nodes.length) return { nodes: [], edges: [] }
  const { x, y } = diagramCorner({ nodes })
  const ids = new Set(nodes.map(({ id }) => id))
  return {
    nodes: nodes.map(({ locked: _, parentId, ...node }) => ({
      ...node,
      x: Math.round(node.x - x),
      y: Math.round(node.y - y),
      ...(parentId && ids.has(parentId) && { parentId }),
    })),
    edges: edges.map(({ locked: _, ...edge }) => ({
      ...edge,
      ...(edge.waypoints && { waypoints: edge.waypoints.map((point) => ({ x: Math.round(point.x - x), y: Math.round(point.y - y) })) }),
    })),
  }
}
