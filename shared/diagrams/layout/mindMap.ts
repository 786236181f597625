// A mind map: the root in the middle, its branches growing to both sides.
import { type Forest, type Positions, type Sizes, sizeOf, spanningForest, stackBlocks, treeLevels } from './blocks.ts'
import type { Pair } from './links.ts'

export function mindMapLayout(ids: readonly string[], sizes: Sizes, pairs: readonly Pair[], nodeGap: number, layerGap: number): Positions {
  const { roots, children } = spanningForest(ids, pairs)
  const siblingGap = Math.max(8, nodeGap / 2)
  const levelGap = Math.max(24, 0.7 * layerGap)
  const maps = roots.map((root) => drawMap(root, children, sizes, siblingGap, levelGap))
  return stackBlocks(maps, sizes, 2 * nodeGap, 'y')
}

function drawMap(root: string, children: Forest['children'], sizes: Sizes, siblingGap: number, levelGap: number): Positions {
  const childrenOf = (id: string) => children.get(id) ?? []
  const spans = new Map<string, number>()
  const stacked = (ids: readonly string[]) => ids.reduce((sum, id) => sum + (spans.get(id) ?? 0) + siblingGap, -siblingGap)
  for (const id of treeLevels(root, children).flat().reverse()) {
    const own = childrenOf(id)
    spans.set(id, Math.max(sizeOf(sizes, id).h, own.length ? stacked(own) : 0))
  }

  const { w, h } = sizeOf(sizes, root)
  const positions: Positions = new Map([[root, { x: -w / 2, y: -h / 2 }]])
  const sides: { right: string[]; left: string[] } = { right: [], left: [] }
  const totals = { right: 0, left: 0 }
  for (const child of childrenOf(root)) {
    const side = totals.right <= totals.left ? 'right' : 'left'
    sides[side].push(child)
    totals[side] += (spans.get(child) ?? 0) + siblingGap
  }

  for (const side of ['right', 'left'] as const) {
    const sign = side === 'right' ? 1 : -1
    /** Groups of siblings: where the first one's span begins, and the edge that faces the root. */
    const groups = [{ ids: sides[side] as readonly string[], top: -stacked(sides[side]) / 2, edge: sign * (w / 2 + 1.3 * levelGap) }]
    for (let group = groups.pop(); group; group = groups.pop()) {
      let { top } = group
      for (const id of group.ids) {
        const size = sizeOf(sizes, id)
        const span = spans.get(id) ?? 0
        positions.set(id, { x: side === 'right' ? group.edge : group.edge - size.w, y: top + (span - size.h) / 2 })
        const own = childrenOf(id)
        groups.push({ ids: own, top: top + (span - stacked(own)) / 2, edge: group.edge + sign * (size.w + levelGap) })
        top += span + siblingGap
      }
    }
  }
  return positions
}
