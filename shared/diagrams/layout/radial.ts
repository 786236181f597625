// Rings round a root: how far out a shape lies says how many lines lead to it.
import { connectedComponents, type Positions, packBlocksInRows, type Sizes, sizeOf, spanningForest, treeLevels } from './blocks.ts'
import type { Pair } from './links.ts'

export function radialLayout(ids: readonly string[], sizes: Sizes, pairs: readonly Pair[], nodeGap: number, layerGap: number): Positions {
  const { roots } = spanningForest(ids, pairs)
  const isRoot = new Set(roots)
  const both = [...pairs, ...pairs.map(([from, to]): Pair => [to, from])]
  const parts = connectedComponents(ids, pairs).map((part) => {
    const root = part.find((id) => isRoot.has(id)) ?? part[0] ?? ''
    const inside = new Set(part)
    const ownPairs = both.filter(([from]) => inside.has(from))
    // The root comes first, so that one tree reaches the whole part whichever way its lines run.
    const { children } = spanningForest([root, ...part.filter((id) => id !== root)], ownPairs)
    return drawRings(root, children, sizes, nodeGap, layerGap)
  })
  return packBlocksInRows(parts, sizes, 2 * nodeGap)
}

function drawRings(
  root: string,
  children: ReadonlyMap<string, readonly string[]>,
  sizes: Sizes,
  nodeGap: number,
  layerGap: number,
): Positions {
  const levels = treeLevels(root, children)
  const leaves = new Map<string, number>()
  for (const id of levels.flat().reverse()) {
    leaves.set(
      id,
      Math.max(
        1,
        (children.get(id) ?? []).reduce((sum, child) => sum + (leaves.get(child) ?? 0), 0),
      ),
    )
  }
  const reach = (id: string) => {
    const { w, h } = sizeOf(sizes, id)
    return Math.hypot(w, h) / 2
  }
  const positions: Positions = new Map()
  const perLeaf = (2 * Math.PI) / (leaves.get(root) ?? 1)
  /** Where each shape's sector begins, in leaves. */
  const begins = new Map([[root, 0]])
  let radius = 0
  let outer = 0
  levels.forEach((level, depth) => {
    const largest = Math.max(...level.map(reach))
    const angles = level.map((id) => ((begins.get(id) ?? 0) + (leaves.get(id) ?? 1) / 2) * perLeaf)
    if (depth > 0) {
      radius += outer + layerGap + largest
      const around = angles.map((angle, i) =>
        i + 1 < angles.length ? (angles[i + 1] ?? 0) - angle : (angles[0] ?? 0) + 2 * Math.PI - angle,
      )
      const nearest = Math.min(Math.PI, ...around)
      if (level.length > 1) radius = Math.max(radius, (2 * largest + nodeGap) / (2 * Math.sin(nearest / 2)))
    }
    outer = largest
    level.forEach((id, i) => {
      const { w, h } = sizeOf(sizes, id)
      // The first sector begins at the top.
      const angle = (angles[i] ?? 0) - Math.PI / 2
      positions.set(id, { x: Math.cos(angle) * radius - w / 2, y: Math.sin(angle) * radius - h / 2 })
      let begin = begins.get(id) ?? 0
      for (const child of children.get(id) ?? []) {
        begins.set(child, begin)
        begin += leaves.get(child) ?? 1
      }
    })
  })
  return positions
}
