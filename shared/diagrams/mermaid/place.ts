// Places for imported shapes: containers round their members, from the inside out.
import { isContainer } from '../layers.ts'
import { type LayoutDirection, layoutDiagram } from '../layout/layoutDiagram.ts'
import { nodeSize } from '../registry.ts'
import type { MapEdge, MapNode } from '../types.ts'

/** Room inside a container: all round, and for the title on its left. */
const PAD = 24
const TITLE = 32

/**
 * Works on copies of the shapes. Containers are arranged and measured from the deepest outwards,
 * with members placed relative to them; then the outermost level is laid out, and a last pass
 * turns relative places into absolute ones. The result keeps the order of the given shapes.
 */
export function placeImportedDiagram(given: readonly MapNode[], edges: readonly MapEdge[], direction: LayoutDirection): MapNode[] {
  const nodes = new Map(given.map((node) => [node.id, { ...node }]))
  const parents = new Map<string, string>()
  // A parent that is unknown, or the shape itself, counts as none.
  for (const { id, parentId } of given) if (parentId !== undefined && parentId !== id && nodes.has(parentId)) parents.set(id, parentId)
  /** The shape itself and what it lies in, from the inside out; a circle is cut open. */
  const chain = (id: string): string[] => {
    const ids = new Set<string>()
    for (let at: string | undefined = id; at !== undefined; at = parents.get(at)) {
      if (ids.has(at)) {
        // With a in b and b in a, chain('a') meets a again and takes a out of b; chain('b') then
        // gives b, a.
        parents.delete(id)
        return [id]
      }
      ids.add(at)
    }
    return [...ids]
  }
  // Must come before the shapes are grouped: asking for each chain once is what cuts the circles
  // in parents.
  const depth = new Map([...nodes.keys()].map((id) => [id, chain(id).length]))

  const top = ''
  const siblings = new Map<string, MapNode[]>([[top, []]])
  for (const node of nodes.values()) {
    const parent = parents.get(node.id) ?? top
    pushTo(siblings, parent, node)
  }
  const lines = linesBySiblings(edges, parents, chain, top)

  const arrange = (parent: string) => {
    const list = siblings.get(parent) ?? []
    for (const node of list) {
      // A container with members gets its size from them below; only an empty one without a width
      // needs this one.
      if (siblings.has(node.id) || !isContainer(node) || node.width !== undefined) continue
      node.width = 240
      node.height = 120
    }
    // The layout sees each shape as a plain box of its size, so a container counts as one piece
    // whatever it holds.
    const plain = list.map((node): MapNode => {
      const { w, h } = nodeSize(node)
      return { id: node.id, x: 0, y: 0, label: '', color: '', shape: 'process', width: w, height: h }
    })
    const placed = layoutDiagram(plain, lines.get(parent) ?? [], { algorithm: 'layered', direction, origin: { x: 0, y: 0 } })
    // Matched by index, so the layout has to return the boxes in the order given.
    placed.forEach(({ x, y }, i) => {
      Object.assign(list[i] as MapNode, { x, y })
    })
  }
  // Until all are placed, members keep their position within their container.
  const containers = [...siblings.keys()].filter((id) => id !== top).sort((a, b) => (depth.get(b) ?? 0) - (depth.get(a) ?? 0))
  // A container is a key here only because a member was pushed under it, so members is never empty
  // and the reduce without a start value holds.
  for (const id of containers) {
    arrange(id)
    const members = (siblings.get(id) ?? []).map((node) => ({ node, ...nodeSize(node) }))
    const edge = (of: (member: (typeof members)[number]) => number, pick: (a: number, b: number) => number) =>
      members.map(of).reduce((a, b) => pick(a, b))
    const left = edge(({ node }) => node.x, Math.min)
    const upper = edge(({ node }) => node.y, Math.min)
    const container = nodes.get(id) as MapNode
    // One member 100 wide and 50 high gives 100 + 32 + 48 = 180 by 50 + 48 = 98, with the member
    // at 56, 24.
    container.width = Math.round(edge(({ node, w }) => node.x + w, Math.max) - left + TITLE + 2 * PAD)
    container.height = Math.round(edge(({ node, h }) => node.y + h, Math.max) - upper + 2 * PAD)
    for (const { node } of members) {
      node.x = Math.round(node.x - left + TITLE + PAD)
      node.y = Math.round(node.y - upper + PAD)
    }
  }
  arrange(top)
  for (const node of siblings.get(top) ?? []) {
    node.x += 80
    node.y += 60
  }
  // The container must already be absolute when its members add its place: at 80, with "two" 56
  // inside it, "two" comes to 136 and a member 56 inside that to 192.
  const outerFirst = [...nodes.values()].sort((a, b) => (depth.get(a.id) ?? 0) - (depth.get(b.id) ?? 0))
  for (const node of outerFirst) {
    const container = nodes.get(parents.get(node.id) ?? '')
    if (!container || !parents.has(node.id)) continue
    node.x += container.x
    node.y += container.y
  }
  return [...nodes.values()]
}

function pushTo<T>(lists: Map<string, T[]>, key: string, item: T): void {
  const list = lists.get(key)
  if (list) list.push(item)
  else lists.set(key, [item])
}

/** Each line where it counts: between the two siblings under which its ends lie. */
function linesBySiblings(
  edges: readonly MapEdge[],
  parents: ReadonlyMap<string, string>,
  chain: (id: string) => string[],
  top: string,
): Map<string, MapEdge[]> {
  const lines = new Map<string, MapEdge[]>()
  for (const edge of edges) {
    // Maps each level on the way out from the source to the shape that stands for it there. The
    // walk out from the target stops at the first shared level. For A in "one" and C in "two" in
    // "one", that is the level of "one", with a line from A to "two".
    const sources = new Map(chain(edge.source).map((id) => [parents.get(id) ?? top, id]))
    for (const target of chain(edge.target)) {
      const parent = parents.get(target) ?? top
      const source = sources.get(parent)
      if (source === undefined) continue
      // Both ends are the same sibling for a loop or for a line between a container and its own
      // member; neither tells the layout anything.
      if (source !== target) pushTo(lines, parent, { ...edge, source, target })
      break
    }
  }
  return lines
}
