// Bending a whole path by a few of its anchors: the others follow the less, the farther away they are.
import type { DrawPath, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { translateAnchor } from '../../../../shared/draw/geometry/anchors.ts'
import { distance } from '../../../../shared/draw/geometry/cubic.ts'

export type Focus = readonly (readonly [si: number, ni: number])[]

export function reshapeWeights({ subpaths }: DrawPath, focus: Focus): number[][] {
  const held = focus.map(([si, ni]) => subpaths[si]?.nodes[ni]).filter((anchor) => anchor !== undefined)
  if (!held.length) return subpaths.map(({ nodes }) => nodes.map(() => 0))
  const away = subpaths.map(({ nodes }) => nodes.map((anchor) => Math.min(...held.map((one) => distance(anchor, one)))))
  const farthest = Math.max(...away.flat())
  return away.map((list) => list.map((dist) => (farthest > 1e-9 ? 1 - dist / farthest : 1)))
}
/** Handles go with their anchors. */
export function reshapedPath(path: DrawPath, focus: Focus, { x, y }: DrawPoint): DrawPath {
  const weights = reshapeWeights(path, focus)
  const subpaths = path.subpaths.map((subpath, si) => ({
    ...subpath,
    nodes: subpath.nodes.map((anchor, ni) => {
      const weight = weights[si]?.[ni] ?? 0
      return weight ? translateAnchor(anchor, x * weight, y * weight) : anchor
    }),
  }))
  return { ...path, subpaths }
}
