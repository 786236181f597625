// Where a shape leads to several that lie beyond it, as in a tree or after a decision, each line ends at the side that faces the shape:
// at the inner sides of neighbours the lines would run on top of each other, with their words.
import type { NodeBox } from '../boxes.ts'
import { isContainer } from '../layers.ts'
import type { Port } from '../shapes/kit.ts'
import type { MapEdge, MapNode } from '../types.ts'

interface Way {
  isBeyond: (from: NodeBox, to: NodeBox) => boolean
  port: readonly Port[]
}
/** Room for a line that goes down, across and down. */
const ROOM = 40
const WAYS: readonly Way[] = [
  { isBeyond: (from, to) => to.y >= from.y + from.h + ROOM, port: [[0.5, 0]] },
  { isBeyond: (from, to) => to.x >= from.x + from.w + ROOM, port: [[0, 0.5]] },
  { isBeyond: (from, to) => to.y + to.h + ROOM <= from.y, port: [[0.5, 1]] },
  { isBeyond: (from, to) => to.x + to.w + ROOM <= from.x, port: [[1, 0.5]] },
]

export interface PlacedNode {
  node: MapNode
  box: NodeBox
}

const isFree = ({ sourceHandle, targetHandle, waypoints }: MapEdge) => !sourceHandle && !targetHandle && !waypoints?.length
const canBranch = ({ box, node }: PlacedNode) => !node.hidden && !isContainer(node) && !box.rotation

/** By line, the only port that it may enter by. */
export function branchPorts(edges: readonly MapEdge[], places: ReadonlyMap<string, PlacedNode>): ReadonlyMap<MapEdge, readonly Port[]> {
  const lines = new Map<string, { edge: MapEdge; to: PlacedNode }[]>()
  for (const edge of edges) {
    const [from, to] = [places.get(edge.source), places.get(edge.target)]
    if (!from || !to || from === to || !isFree(edge) || !canBranch(from) || !canBranch(to)) continue
    const own = lines.get(edge.source)
    if (own) own.push({ edge, to })
    else lines.set(edge.source, [{ edge, to }])
  }
  const ports = new Map<MapEdge, readonly Port[]>()
  for (const [id, own] of lines) {
    if (own.length < 2) continue
    const { box } = places.get(id) as PlacedNode
    for (const { isBeyond, port } of WAYS) {
      const beyond = own.filter(({ edge, to }) => !ports.has(edge) && isBeyond(box, to.box))
      if (new Set(beyond.map(({ to }) => to)).size < 2) continue
      for (const { edge } of beyond) ports.set(edge, port)
    }
  }
  return ports
}
