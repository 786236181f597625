// Places for shapes that came without any: rows from top to bottom by the longest
// way from a root, at fixed distances, each row centred under the widest.
import type { MapEdge, MapNode } from '../types.ts'
import { findBackLines, longestWays } from './cycles.ts'
import { linksOf } from './links.ts'

export interface AutoLayoutOptions {
  colGap?: number
  rowGap?: number
  originX?: number
  originY?: number
}

export function autoLayout(
  nodes: MapNode[],
  edges: readonly Pick<MapEdge, 'source' | 'target'>[],
  { colGap = 220, rowGap = 130, originX = 80, originY = 60 }: AutoLayoutOptions = {},
): MapNode[] {
  if (!nodes.length) return nodes
  const places = new Map(nodes.map((node, i) => [node.id, i]))
  const ends = edges.flatMap(({ source, target }) => {
    const [a, b] = [places.get(source), places.get(target)]
    return a === undefined || b === undefined || a === b ? [] : [[a, b] as const]
  })
  const back = findBackLines(
    nodes.length,
    ends.map((end) => end[0]),
    ends.map((end) => end[1]),
  )
  const onward = ends.filter((_, k) => !back[k])
  const from = onward.map((end) => end[0])
  const to = onward.map((end) => end[1])
  const layers = longestWays(linksOf(nodes.length, from, to), linksOf(nodes.length, to, from))

  const sizes: number[] = []
  for (const layer of layers) sizes[layer] = (sizes[layer] ?? 0) + 1
  const widest = sizes.reduce((most, size) => Math.max(most, size), 0)
  const filled = sizes.map(() => 0)
  return nodes.map((node, i) => {
    const layer = layers[i] ?? 0
    const at = filled[layer] ?? 0
    filled[layer] = at + 1
    return { ...node, x: originX + ((widest - (sizes[layer] ?? 0)) * colGap) / 2 + at * colGap, y: originY + layer * rowGap }
  })
}
