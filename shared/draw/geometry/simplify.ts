// Fewer anchors for nearly the same line.
import type { DrawAnchor, DrawPath, DrawPoint, DrawSubpath } from '../doc/types.ts'
import { anchorTurnAngle, getHandle, segmentsToNodes, setHandle, stripHandles } from './anchors.ts'
import { cubicLength, cubicPoint } from './cubic.ts'
import { fitCubicsToPoints } from './fit.ts'
import { subpathSegments } from './path.ts'
import { simplifyPolyline } from './subpaths.ts'

export interface SimplifyOptions {
  /** 0 for as few anchors as can be, 100 for the line as it is. */
  precision: number
  /** In degrees: corners that are sharper stay corners. */
  angleThreshold: number
  straightLines: boolean
}
export const SIMPLIFY_DEFAULTS: SimplifyOptions = { precision: 50, angleThreshold: 90, straightLines: false }

/** How far the new line may lie beside the old one: a twentieth of the path's size at worst, a ten-thousandth at best. */
const toleranceOf = (precision: number, size: number): number => size * 0.05 * 0.002 ** (Math.max(0, Math.min(100, precision)) / 100)

/** The points of a run of anchors, close enough together for the line to be fitted to them. */
function sampled(nodes: readonly DrawAnchor[]): DrawPoint[] {
  const points: DrawPoint[] = nodes.slice(0, 1)
  for (const segment of subpathSegments({ closed: false, nodes })) {
    const count = Math.max(4, Math.min(64, Math.ceil(cubicLength(segment) / 4)))
    for (let at = 1; at <= count; at++) points.push(cubicPoint(segment, at / count))
  }
  return points
}

function simplifiedSubpath(subpath: DrawSubpath, { angleThreshold, precision, straightLines }: SimplifyOptions, size: number): DrawSubpath {
  const { closed, nodes } = subpath
  if (nodes.length < 3 || precision >= 100) return straightLines ? { closed, nodes: nodes.map(stripHandles) } : subpath
  const tolerance = toleranceOf(precision, size)
  const isCorner = (at: number) => anchorTurnAngle(subpath, at) < angleThreshold
  const corners = nodes.map((_, at) => at).filter((at) => (!closed && (at === 0 || at === nodes.length - 1)) || isCorner(at))
  // A round line without corners begins where it begins.
  const start = closed ? (corners[0] ?? 0) : 0
  const turned = closed ? [...nodes.slice(start), ...nodes.slice(0, start), nodes[start] as DrawAnchor] : nodes
  const marks = closed ? [...new Set([0, ...corners.map((at) => at - start), nodes.length])] : corners
  const made: DrawAnchor[] = []
  for (let at = 1; at < marks.length; at++) {
    const run = turned.slice(marks[at - 1], (marks[at] as number) + 1)
    const points = sampled(run)
    const fitted = straightLines
      ? simplifyPolyline(points, tolerance).map(({ x, y }) => ({ x, y }))
      : segmentsToNodes(fitCubicsToPoints(points, tolerance), false)
    // What is simple already stays as it was drawn.
    const best = !straightLines && fitted.length >= run.length ? run : fitted
    const last = made.pop()
    const [first, ...rest] = best
    if (!first) continue
    made.push(last ? setHandle(last, 'out', getHandle(first, 'out')) : first, ...rest)
  }
  if (closed && made.length > 2) {
    const last = made.pop() as DrawAnchor
    made[0] = setHandle(made[0] as DrawAnchor, 'in', getHandle(last, 'in'))
  }
  return made.length < nodes.length || straightLines ? { closed, nodes: made } : subpath
}

/** The very same path where nothing becomes simpler. `size` is that of its larger side. */
export function simplifyPath(path: DrawPath, options: SimplifyOptions, size: number): DrawPath {
  const subpaths = path.subpaths.map((subpath) => simplifiedSubpath(subpath, options, size))
  return subpaths.every((subpath, at) => subpath === path.subpaths[at]) ? path : { ...path, subpaths }
}
