// Where the entries stand on the map, and which of them share a tag.
import type { KnowledgeEntry } from '../../../../shared/records/knowledge.ts'

export const SIDE = 680
const CENTRE = SIDE / 2
const ROOM = SIDE / 2 - 60

/** With what most of its neighbours on the map are about; empty where nothing tells. */
export interface MapEntry extends KnowledgeEntry {
  subject?: string
}

export interface BrainMapNode {
  entry: MapEntry
  x: number
  y: number
}
export interface BrainMapEdge {
  a: string
  b: string
  /** How many tags they have in common. */
  shared: number
}

/** A tag that more of all entries have tells nothing about any of them. */
const COMMON_SHARE = 0.1
/** Below this many entries every tag counts. */
const MANY = 20

/**
 * As the map shows them: what people wrote before what mirrors the workspace, the entries of one subject side by side, and without the tags
 * that would join everything with everything.
 */
export function prepareForMap(entries: readonly KnowledgeEntry[]): MapEntry[] {
  const counts = new Map<string, number>()
  for (const { tags } of entries)
    for (const tag of new Set(tags.map((one) => one.toLowerCase()))) counts.set(tag, (counts.get(tag) ?? 0) + 1)
  const isTelling = (tag: string) => entries.length < MANY || (counts.get(tag.toLowerCase()) ?? 0) <= entries.length * COMMON_SHARE
  const subjectOf = ({ tags }: KnowledgeEntry) =>
    tags.toSorted((a, b) => (counts.get(b.toLowerCase()) ?? 0) - (counts.get(a.toLowerCase()) ?? 0))[0] ?? ''
  return entries
    .map((entry) => ({ ...entry, tags: entry.tags.filter(isTelling) }))
    .map((entry) => ({ ...entry, subject: subjectOf(entry) }))
    .sort((a, b) => Number(!!a.source) - Number(!!b.source) || a.subject.localeCompare(b.subject))
}

const OUTER = ROOM * 0.82
const PINNED = ROOM * 0.42
const DOT = 10
const RING = 2 * Math.PI * OUTER
/** From ring to ring, in radii of a dot. */
const RING_STEP = 2.4

/** How large an entry can be drawn without covering its neighbours, and on how many rings they stand. */
export function roomOfNodes(count: number): { radius: number; rings: number } {
  const rings = Math.max(1, Math.min(4, Math.ceil((count * 1.6 * DOT) / RING)))
  // The innermost ring is the shortest.
  const share = 0.42 * rings * 2 * Math.PI
  return { rings, radius: Math.max(3, Math.min(DOT, (share * OUTER) / (count + share * (rings - 1) * RING_STEP))) }
}

/** On a circle, clockwise from the top; pinned ones nearer to the centre. Many stand on rings close to each other. */
export function layoutBrainMap(entries: readonly MapEntry[]): { nodes: BrainMapNode[]; edges: BrainMapEdge[] } {
  const { rings, radius: dot } = roomOfNodes(entries.length)
  const nodes = entries.map((entry, at) => {
    if (entries.length === 1) return { entry, x: CENTRE, y: CENTRE }
    const angle = (at / entries.length) * 2 * Math.PI - Math.PI / 2
    const radius = entry.pinned ? PINNED : OUTER - (at % rings) * dot * RING_STEP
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

/** Where a name stands beside the circle: outside of it, along the radius, so that no two names meet. */
export function nameBeside({ x, y }: BrainMapNode, dot: number): { x: number; y: number; anchor: SubjectLabel['anchor'] } {
  const length = Math.hypot(x - CENTRE, y - CENTRE)
  const [across, down] = length ? [(x - CENTRE) / length, (y - CENTRE) / length] : [0, 1]
  const anchor = anchorAt(across)
  const far = dot + 6
  // Above and below, a line of text needs its own height.
  return { x: across * far, y: down * (anchor === 'middle' ? far + 6 : far) + 4, anchor }
}

export interface SubjectLabel {
  subject: string
  x: number
  y: number
  anchor: 'start' | 'middle' | 'end'
}

/** Less than this, and two names would touch. */
const LEAST_ARC = 16

function anchorAt(across: number): SubjectLabel['anchor'] {
  if (Math.abs(across) < 0.1) return 'middle'
  return across > 0 ? 'start' : 'end'
}

/** What stands side by side about one thing has its name beside it, outside the circle. */
export function labelSubjects(nodes: readonly BrainMapNode[]): SubjectLabel[] {
  const labels: SubjectLabel[] = []
  for (let from = 0; from < nodes.length; ) {
    const subject = nodes[from]?.entry.subject
    let end = from + 1
    while (end < nodes.length && nodes[end]?.entry.subject === subject) end++
    if (subject && ((end - from) / nodes.length) * RING >= LEAST_ARC) {
      const angle = ((from + end - 1) / 2 / nodes.length) * 2 * Math.PI - Math.PI / 2
      const [across, down] = [Math.cos(angle), Math.sin(angle)]
      labels.push({ subject, x: CENTRE + across * (OUTER + 20), y: CENTRE + down * (OUTER + 20) + 4, anchor: anchorAt(across) })
    }
    from = end
  }
  return labels
}
