// Where the entries stand on the map, and which of them share a tag.
import type { KnowledgeEntry } from '../../../../shared/records/knowledge.ts'

export const SIDE = 680
const CENTRE = SIDE / 2
const ROOM = SIDE / 2 - 60

export interface BrainMapNode {
  entry: KnowledgeEntry
  x: number
  y: number
}
export interface BrainMapEdge {
  a: string
  b: string
  /** How many tags they have in common. */
  shared: number
}

/** On a circle, clockwise from the top; pinned ones nearer to the centre. */
export function layoutBrainMap(entries: readonly KnowledgeEntry[]): { nodes: BrainMapNode[]; edges: BrainMapEdge[] } {
  const nodes = entries.map((entry, at) => {
    if (entries.length === 1) return { entry, x: CENTRE, y: CENTRE }
    const angle = (at / entries.length) * 2 * Math.PI - Math.PI / 2
    const radius = ROOM * (entry.pinned ? 0.42 : 0.82)
    return { entry, x: CENTRE + Math.cos(angle) * radius, y: CENTRE + Math.sin(angle) * radius }
  })
  const tags = entries.map((entry) => entry.tags.map((tag) => tag.toLowerCase()))
  const edges: BrainMapEdge[] = []
  for (const [i, first] of entries.entries()) {
    const own = new Set(tags[i])
    if (!own.size) continue
    for (let j = i + 1; j < entries.length; j++) {
      const shared = tags[j]?.filter((tag) => own.has(tag)).length ?? 0
      const second = entries[j]
      if (shared && second) edges.push({ a: first.id, b: second.id, shared })
    }
  }
  return { nodes, edges }
}

/** Lines of one width are one shape: thousands of shapes would take seconds to draw. */
export function pathsOf(nodes: readonly BrainMapNode[], edges: readonly BrainMapEdge[]): { width: number; path: string }[] {
  const places = new Map(nodes.map(({ entry, x, y }) => [entry.id, `${x.toFixed(1)} ${y.toFixed(1)}`]))
  const paths = new Map<number, string[]>()
  for (const { a, b, shared } of edges) {
    const width = Math.min(1 + shared * 0.6, 3)
    const [from, to] = [places.get(a), places.get(b)]
    if (!from || !to) continue
    const own = paths.get(width) ?? []
    own.push(`M${from}L${to}`)
    paths.set(width, own)
  }
  return [...paths].map(([width, parts]) => ({ width, path: parts.join('') }))
}
