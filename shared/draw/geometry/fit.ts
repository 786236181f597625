// Curves through many points: least squares with points that are moved along the curve to where they lie nearest.
import type { DrawAnchor, DrawPoint } from '../doc/types.ts'
import { getHandle, segmentsToNodes, setHandle } from './anchors.ts'
import { cubicBend, cubicLength, cubicPoint, cubicSpeed, distance, dot, isNothing, minus, plus, unit } from './cubic.ts'
import { type Segment, subpathSegments } from './path.ts'

const DEEPEST = 40

/** One step towards the parameter at which the curve is nearest to the point. */
export function newtonParameterStep(segment: Segment, point: DrawPoint, t: number): number {
  const away = minus(cubicPoint(segment, t), point)
  const speed = cubicSpeed(segment, t)
  const below = dot(speed, speed) + dot(away, cubicBend(segment, t))
  if (Math.abs(below) < 1e-12) return t
  return Math.max(0, Math.min(1, t - dot(away, speed) / below))
}

function chordParameters(points: readonly DrawPoint[], first: number, last: number): number[] {
  const along = [0]
  for (let at = first + 1; at <= last; at++)
    along.push((along.at(-1) as number) + distance(points[at] as DrawPoint, points[at - 1] as DrawPoint))
  const whole = along.at(-1) || 1
  return along.map((length) => length / whole)
}

const thirds = (p0: DrawPoint, p3: DrawPoint, t1: DrawPoint, t2: DrawPoint): Segment => {
  const third = distance(p0, p3) / 3
  return { p0, p1: plus(p0, t1, third), p2: plus(p3, t2, third), p3 }
}

/** `t2` points from the end back into the curve. */
export function leastSquaresCubic(
  points: readonly DrawPoint[],
  { first, last }: { first: number; last: number },
  parameters: readonly number[],
  { t1, t2 }: { t1: DrawPoint; t2: DrawPoint },
): Segment {
  const p0 = points[first] as DrawPoint
  const p3 = points[last] as DrawPoint
  let c00 = 0
  let c01 = 0
  let c11 = 0
  let x0 = 0
  let x1 = 0
  for (let at = first; at <= last; at++) {
    const u = parameters[at - first] as number
    const s = 1 - u
    const b1 = 3 * u * s * s
    const b2 = 3 * u * u * s
    const head = s * s * s + b1
    const tail = b2 + u * u * u
    const point = points[at] as DrawPoint
    const rest = { x: point.x - p0.x * head - p3.x * tail, y: point.y - p0.y * head - p3.y * tail }
    c00 += b1 * b1 * dot(t1, t1)
    c01 += b1 * b2 * dot(t1, t2)
    c11 += b2 * b2 * dot(t2, t2)
    x0 += b1 * dot(t1, rest)
    x1 += b2 * dot(t2, rest)
  }
  const determinant = c00 * c11 - c01 * c01
  const isSolvable = Math.abs(determinant) > 1e-12
  const a1 = isSolvable ? (x0 * c11 - x1 * c01) / determinant : 0
  const a2 = isSolvable ? (c00 * x1 - c01 * x0) / determinant : 0
  const least = 1e-6 * distance(p0, p3)
  if (a1 < least || a2 < least) return thirds(p0, p3, t1, t2)
  return { p0, p1: plus(p0, t1, a1), p2: plus(p3, t2, a2), p3 }
}

function worstOf(points: readonly DrawPoint[], first: number, last: number, segment: Segment, parameters: readonly number[]) {
  let error = 0
  let index = (first + last) >> 1
  for (let at = first + 1; at < last; at++) {
    const off = distance(cubicPoint(segment, parameters[at - first] as number), points[at] as DrawPoint)
    if (off <= error) continue
    error = off
    index = at
  }
  return { error, index }
}

interface Run {
  first: number
  last: number
  t1: DrawPoint
  t2: DrawPoint
}
export function fitCubicRun(points: readonly DrawPoint[], run: Run, tolerance: number, output: Segment[], depth = 0): void {
  const { first, last, t1, t2 } = run
  if (last === first + 1) {
    output.push(thirds(points[first] as DrawPoint, points[last] as DrawPoint, t1, t2))
    return
  }
  let parameters = chordParameters(points, first, last)
  let curve = leastSquaresCubic(points, run, parameters, run)
  let worst = worstOf(points, first, last, curve, parameters)
  for (let turn = 0; turn < 20 && worst.error >= tolerance && worst.error < 4 * tolerance; turn++) {
    const before = curve
    parameters = parameters.map((t, at) => newtonParameterStep(before, points[first + at] as DrawPoint, t))
    curve = leastSquaresCubic(points, run, parameters, run)
    worst = worstOf(points, first, last, curve, parameters)
  }
  if (worst.error < tolerance || depth > DEEPEST) {
    output.push(curve)
    return
  }
  const split = Math.max(first + 1, Math.min(last - 1, worst.index))
  const back = tangentAt(points, split)
  fitCubicRun(points, { first, last: split, t1, t2: back }, tolerance, output, depth + 1)
  fitCubicRun(points, { first: split, last, t1: { x: -back.x, y: -back.y }, t2 }, tolerance, output, depth + 1)
}
/** From the following point towards the preceding one; where the way turns back on itself, towards the preceding one alone. */
function tangentAt(points: readonly DrawPoint[], at: number): DrawPoint {
  const before = points[at - 1] as DrawPoint
  const through = unit(minus(before, points[at + 1] as DrawPoint))
  return isNothing(through) ? unit(minus(before, points[at] as DrawPoint)) : through
}

/** A repeated point would be a way without a direction. */
const withoutRepeats = (points: readonly DrawPoint[]): DrawPoint[] =>
  points.filter((point, at) => at === 0 || distance(point, points[at - 1] as DrawPoint) > 1e-9)

export function fitCubicsToPoints(given: readonly DrawPoint[], tolerance: number): Segment[] {
  const points = withoutRepeats(given)
  const last = points.length - 1
  if (last < 1) return []
  const t1 = unit(minus(points[1] as DrawPoint, points[0] as DrawPoint))
  const t2 = unit(minus(points[last - 1] as DrawPoint, points[last] as DrawPoint))
  const segments: Segment[] = []
  fitCubicRun(points, { first: 0, last, t1, t2 }, tolerance, segments)
  return segments
}

export function fitSingleCubic(given: readonly DrawPoint[], t1: DrawPoint, t2: DrawPoint, fixed?: readonly number[]): Segment {
  const hasFixed = fixed?.length === given.length
  const points = hasFixed ? given : withoutRepeats(given)
  const last = points.length - 1
  const start = points[0] ?? { x: 0, y: 0 }
  if (last < 1) return { p0: start, p1: start, p2: start, p3: start }
  if (last === 1) return thirds(start, points[1] as DrawPoint, t1, t2)
  const run = { first: 0, last, t1, t2 }
  let parameters = hasFixed ? [...fixed] : chordParameters(points, 0, last)
  let curve = leastSquaresCubic(points, run, parameters, run)
  let best = { curve, error: worstOf(points, 0, last, curve, parameters).error }
  for (let turn = 0; turn < 30 && best.error >= 1e-9; turn++) {
    const before = curve
    parameters = parameters.map((t, at) => newtonParameterStep(before, points[at] as DrawPoint, t))
    curve = leastSquaresCubic(points, run, parameters, run)
    const { error } = worstOf(points, 0, last, curve, parameters)
    if (error < best.error) best = { curve, error }
  }
  return best.curve
}

/** Draws a run of anchors anew and calmer; both ends stay, and so do the handles that point away from the run. */
export function refitNodeRun(
  nodes: readonly DrawAnchor[],
  { from, to }: { from: number; to: number },
  tolerance: number,
  passes: number,
): readonly DrawAnchor[] {
  if (to - from < 1) return nodes
  let points: DrawPoint[] = []
  for (const segment of subpathSegments({ closed: false, nodes: nodes.slice(from, to + 1) })) {
    const count = Math.max(6, Math.min(48, Math.ceil(cubicLength(segment) / 2)))
    for (let at = points.length ? 1 : 0; at <= count; at++) points.push(cubicPoint(segment, at / count))
  }
  for (let pass = 0; pass < passes; pass++) {
    const before = points
    points = before.map((point, at) => {
      const previous = before[at - 1]
      const next = before[at + 1]
      if (!previous || !next) return point
      return { x: (previous.x + 2 * point.x + next.x) / 4, y: (previous.y + 2 * point.y + next.y) / 4 }
    })
  }
  const made = segmentsToNodes(fitCubicsToPoints(points, tolerance), false)
  const first = made[0]
  const last = made.at(-1)
  if (!first || !last || made.length < 2) return nodes
  const start = nodes[from] as DrawAnchor
  const end = nodes[to] as DrawAnchor
  made[0] = setHandle(setHandle(start, 'out', undefined), 'out', getHandle(first, 'out'))
  made[made.length - 1] = setHandle(setHandle(end, 'in', undefined), 'in', getHandle(last, 'in'))
  return [...nodes.slice(0, from), ...made, ...nodes.slice(to + 1)]
}
