// Simplifying paths of a drawing.
import type { DrawDocV2, DrawPoint } from '../doc/types.ts'
import { factsOf } from '../geometry/facts.ts'
import { flattened } from '../geometry/path.ts'
import { type SimplifyOptions, simplifyPath } from '../geometry/simplify.ts'
import { distanceToPolyline } from '../geometry/trail.ts'
import { findPathObject, withSubpaths } from './anchors.ts'
import { changeObjects } from './objects.ts'

/** The very same drawing when nothing changes. */
export const simplifyPaths = (doc: DrawDocV2, ids: readonly string[], options: SimplifyOptions): DrawDocV2 =>
  changeObjects(doc, new Set(ids), (object) => {
    if (object.type !== 'path') return object
    const { bounds } = factsOf(object)
    const path = simplifyPath(object.path, options, Math.max(bounds?.w ?? 0, bounds?.h ?? 0, 1))
    return path === object.path ? object : withSubpaths(object, path.subpaths)
  })
export const countPathPoints = (doc: DrawDocV2, ids: readonly string[]): number =>
  ids.reduce((sum, id) => sum + (findPathObject(doc, id)?.path.subpaths ?? []).reduce((own, { nodes }) => own + nodes.length, 0), 0)

const MOST_AWAY = 0.5
function isNear(before: DrawDocV2, after: DrawDocV2, ids: readonly string[]): boolean {
  return ids.every((id) => {
    const old = findPathObject(before, id)
    const next = findPathObject(after, id)
    if (!old || !next || old === next) return true
    const rings = flattened(next.path).map((ring, at): DrawPoint[] =>
      next.path.subpaths[at]?.closed ? [...ring, ...ring.slice(0, 1)] : ring,
    )
    return flattened(old.path).every((ring, at) => ring.every((point) => distanceToPolyline(point, rings[at] ?? []) <= MOST_AWAY))
  })
}
/** The least precision whose lines stay within half a unit of those that were drawn. */
export function autoSimplifyPrecision(doc: DrawDocV2, ids: readonly string[], options: SimplifyOptions): number {
  let low = 0
  let high = 100
  while (low < high) {
    const precision = (low + high) >> 1
    if (isNear(doc, simplifyPaths(doc, ids, { ...options, precision }), ids)) high = precision
    else low = precision + 1
  }
  return high
}
