// An org chart: levels below each other, parents centred over their children,
// subtrees as close to each other as their outlines allow.
import { type Forest, type Positions, packBlocksInRows, type Sizes, sizeOf, spanningForest, treeLevels } from './blocks.ts'
import type { Pair } from './links.ts'

export function treeLayout(ids: readonly string[], sizes: Sizes, pairs: readonly Pair[], nodeGap: number, layerGap: number): Positions {
  const { roots, children } = spanningForest(ids, pairs)
  const trees = roots.map((root) => layoutTreeFromRoot(root, children, sizes, nodeGap, layerGap))
  return packBlocksInRows(trees, sizes, 2 * nodeGap)
}

/** One side of a subtree: its outermost x on each level, the deepest level first. `shift` counts for all. */
interface Outline {
  edges: number[]
  shift: number
}
interface Subtree {
  left: Outline
  right: Outline
  /** The root's centre. */
  centre: number
}

const edgeAt = ({ edges, shift }: Outline, level: number) => (edges[edges.length - 1 - level] ?? 0) + shift

/** The outer outline where it reaches, below that the other one. The longer list is reused, so that all joins together take linear time. */
function cover(outer: Outline, inner: Outline): Outline {
  if (outer.edges.length >= inner.edges.length) return outer
  for (let level = 0; level < outer.edges.length; level++) {
    inner.edges[inner.edges.length - 1 - level] = edgeAt(outer, level) - inner.shift
  }
  return inner
}

export function layoutTreeFromRoot(root: string, children: Forest['children'], sizes: Sizes, nodeGap: number, layerGap: number): Positions {
  const levels = treeLevels(root, children)
  const done = new Map<string, Subtree>()
  /** How far a subtree was moved within its parent's. */
  const moved = new Map<string, number>()
  const centres = new Map<string, number>()
  for (const id of levels.flat().reverse()) {
    const { w } = sizeOf(sizes, id)
    let joined: Subtree | undefined
    let last = 0
    const own = children.get(id) ?? []
    for (const child of own) {
      const next = done.get(child) as Subtree
      done.delete(child)
      let by = 0
      if (joined) {
        const shared = Math.min(joined.right.edges.length, next.left.edges.length)
        by = Number.NEGATIVE_INFINITY
        for (let level = 0; level < shared; level++) by = Math.max(by, edgeAt(joined.right, level) + nodeGap - edgeAt(next.left, level))
      }
      moved.set(child, by)
      next.left.shift += by
      next.right.shift += by
      last = next.centre + by
      joined = joined
        ? { left: cover(joined.left, next.left), right: cover(next.right, joined.right), centre: joined.centre }
        : { ...next, centre: last }
    }
    const centre = joined ? (joined.centre + last) / 2 : 0
    const left = joined?.left ?? { edges: [], shift: 0 }
    const right = joined?.right ?? { edges: [], shift: 0 }
    left.edges.push(centre - w / 2 - left.shift)
    right.edges.push(centre + w / 2 - right.shift)
    done.set(id, { left, right, centre })
    centres.set(id, centre)
  }

  const tops: number[] = []
  let top = 0
  for (const level of levels) {
    tops.push(top)
    top += level.reduce((most, id) => Math.max(most, sizeOf(sizes, id).h), 0) + layerGap
  }
  const positions: Positions = new Map()
  const frames = new Map([[root, 0]])
  levels.forEach((level, depth) => {
    for (const id of level) {
      const frame = frames.get(id) ?? 0
      positions.set(id, { x: frame + (centres.get(id) ?? 0) - sizeOf(sizes, id).w / 2, y: tops[depth] ?? 0 })
      for (const child of children.get(id) ?? []) frames.set(child, frame + (moved.get(child) ?? 0))
    }
  })
  return positions
}
