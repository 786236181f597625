// What a drawn line is made of: cleaned polylines, path text with round corners
// and hops, cubic curves, crossings. Points are in diagram pixels, y downwards.
import { angleOf, dist, polyLength } from '../boxes.ts'
import { fmt } from '../numbers.ts'
import type { MapPoint } from '../types.ts'

/**
 * One cubic Bézier piece from a to b. In a list, each piece is expected to begin where the one
 * before ends.
 */
export interface CubicSegment {
  a: MapPoint
  c1: MapPoint
  c2: MapPoint
  b: MapPoint
}

/** For a segment's index, the distances from its start at which the line jumps over another one. */
export type Hops = ReadonlyMap<number, readonly number[]>

/**
 * Tolerance against rounding: in pixels when points are compared, as a share of the length in
 * segmentCrossing.
 */
const SAME = 1e-6

const apart = (a: MapPoint, b: MapPoint) => Math.abs(a.x - b.x) >= SAME || Math.abs(a.y - b.y) >= SAME
const pair = (p: MapPoint) => `${fmt(p.x)},${fmt(p.y)}`

/** Drops repeated points and those on the way between their neighbours; a turning back stays. */
export function simplifyPoints(points: readonly MapPoint[]): MapPoint[] {
  const kept: MapPoint[] = []
  for (const point of points) {
    const last = kept.at(-1)
    // Compares with the last point kept, not the last one read, so a run of tiny steps still
    // yields a point once they add up.
    if (!last || apart(last, point)) kept.push(point)
  }
  const out: MapPoint[] = []
  for (const point of kept) {
    // Loops because dropping b makes an earlier point the neighbour, which may now be needless
    // too.
    for (;;) {
      const b = out.at(-1)
      const a = out.at(-2)
      if (!a || !b) break
      const ux = b.x - a.x
      const uy = b.y - a.y
      // The cross product of a→b and a→point is near zero when all three lie on one line.
      const straight = Math.abs(ux * (point.y - a.y) - uy * (point.x - a.x)) < SAME
      // A negative dot product means the line turns back at b. For x = 0, 10, 5 it is 10 * (5 -
      // 10) = -50, so b stays.
      if (!straight || ux * (point.x - b.x) + uy * (point.y - b.y) < 0) break
      out.pop()
    }
    out.push(point)
  }
  return out
}

/** The directions, in degrees, in which a line runs into its first and its last point. */
export function lineAngles(points: readonly MapPoint[]): { start: number; end: number } {
  const first = points[0]
  const last = points.at(-1)
  if (!first || !last || points.length < 2) return { start: 0, end: 0 }
  // Skips points equal to the end, since they give no direction. If all are equal, the other end
  // is used.
  const afterFirst = points.find((point) => apart(point, first)) ?? last
  const beforeLast = points.findLast((point) => apart(point, last)) ?? first
  return { start: angleOf(afterFirst, first), end: angleOf(beforeLast, last) }
}

/**
 * Writes each segment as its hops followed by a straight run to the next corner, which is rounded
 * by a quadratic curve. Hop distances are not checked against corners or segment ends here, so the
 * caller has to leave room for them, as roomFor does for jumpLines.
 */
export function buildLinePath(points: readonly MapPoint[], cornerRadius = 0, hops?: Hops, hopRadius = 5): string {
  const first = points[0]
  if (!first || points.length < 2) return ''
  const lengths = points.slice(1).map((point, i) => dist(points[i] ?? point, point))
  // A corner takes at most half of each adjoining segment, so two corners on one segment cannot
  // overlap. Radius 80 between segments of 100 becomes 50. The two ends of the line are never
  // trimmed.
  const trimAt = (i: number) =>
    cornerRadius > 0 && i > 0 && i < points.length - 1 ? Math.min(cornerRadius, (lengths[i - 1] ?? 0) / 2, (lengths[i] ?? 0) / 2) : 0
  let path = `M${pair(first)}`
  for (let i = 0; i + 1 < points.length; i++) {
    const a = points[i] as MapPoint
    const b = points[i + 1] as MapPoint
    const length = lengths[i] ?? 0
    // A segment without length gets no direction, which avoids dividing by zero and keeps NaN out
    // of the path.
    const ux = length ? (b.x - a.x) / length : 0
    const uy = length ? (b.y - a.y) / length : 0
    const along = (s: number) => pair({ x: a.x + ux * s, y: a.y + uy * s })
    const marks = hops?.get(i)
    if (marks) {
      // The arc flag depends on the direction of travel so that the bow keeps its side: level
      // lines bow upwards and upright ones to the left, whichever way they run.
      const sweep = Math.abs(b.x - a.x) < SAME ? Number(b.y < a.y) : Number(b.x > a.x)
      // Hops must be written in travel order or the path would run back. The copy leaves the
      // caller's list unsorted.
      for (const s of [...marks].sort((p, q) => p - q)) {
        path += ` L${along(s - hopRadius)} A${fmt(hopRadius)},${fmt(hopRadius)} 0 0 ${sweep} ${along(s + hopRadius)}`
      }
    }
    const trim = trimAt(i + 1)
    path += ` L${along(length - trim)}`
    const c = points[i + 2]
    if (trim > 0 && c) {
      // The curve ends as far behind the corner as it began before it: a trim of 10 on a next
      // segment of 100 gives a share of 0.1.
      const share = trim / (lengths[i + 1] || 1)
      path += ` Q${pair(b)} ${pair({ x: b.x + (c.x - b.x) * share, y: b.y + (c.y - b.y) * share })}`
    }
  }
  return path
}

/** A smooth curve through all points. The tangents at its two ends may be given. */
export function splineSegments(points: readonly MapPoint[], startTangent?: MapPoint, endTangent?: MapPoint): CubicSegment[] {
  const last = points.length - 1
  const between = (from: number, to: number, share: number) => {
    const p = points[from] as MapPoint
    const q = points[to] as MapPoint
    return { x: (q.x - p.x) * share, y: (q.y - p.y) * share }
  }
  // Inner points take half the vector between their neighbours, so adjoining pieces share a
  // tangent and meet without a kink. An end without a given tangent uses its only segment.
  const tangent = (i: number) => {
    if (i === 0) return startTangent ?? between(0, 1, 1)
    if (i === last) return endTangent ?? between(last - 1, last, 1)
    return between(i - 1, i + 1, 0.5)
  }
  const segments: CubicSegment[] = []
  for (let i = 0; i < last; i++) {
    const a = points[i] as MapPoint
    const b = points[i + 1] as MapPoint
    const ta = tangent(i)
    const tb = tangent(i + 1)
    // A Bézier control point lies a third of the tangent away from its end. For (0,0), (10,10),
    // (20,0) the middle tangent is (10,0), which puts c2 of the first piece 3.33 left of the
    // middle point.
    segments.push({ a, c1: { x: a.x + ta.x / 3, y: a.y + ta.y / 3 }, c2: { x: b.x - tb.x / 3, y: b.y - tb.y / 3 }, b })
  }
  return segments
}

export function cubicAt(a: MapPoint, c1: MapPoint, c2: MapPoint, b: MapPoint, t: number): MapPoint {
  // The four weights add up to 1; t = 0 gives a and t = 1 gives b.
  const u = 1 - t
  const wa = u * u * u
  const w1 = 3 * u * u * t
  const w2 = 3 * u * t * t
  const wb = t * t * t
  return { x: wa * a.x + w1 * c1.x + w2 * c2.x + wb * b.x, y: wa * a.y + w1 * c1.y + w2 * c2.y + wb * b.y }
}

export function cubicPath(segments: readonly CubicSegment[]): string {
  const first = segments[0]
  if (!first) return ''
  // Only the first start is written, so a gap between pieces would be drawn over silently.
  return `M${pair(first.a)}${segments.map(({ c1, c2, b }) => ` C${pair(c1)} ${pair(c2)} ${pair(b)}`).join('')}`
}

export function sampleCubics(segments: readonly CubicSegment[], perSegment: number): MapPoint[] {
  const points: MapPoint[] = []
  for (const { a, c1, c2, b } of segments) {
    // Later pieces start at k = 1, because their first point is the last one of the piece before.
    // perSegment must be at least 1, since it divides k.
    for (let k = points.length ? 1 : 0; k <= perSegment; k++) points.push(cubicAt(a, c1, c2, b, k / perSegment))
  }
  return points
}

/** Where two segments cross strictly inside both. Touching ends and shared runs are no crossing. */
export function segmentCrossing(a: MapPoint, b: MapPoint, c: MapPoint, d: MapPoint): MapPoint | undefined {
  const rx = b.x - a.x
  const ry = b.y - a.y
  const sx = d.x - c.x
  const sy = d.y - c.y
  const cross = rx * sy - ry * sx
  // Parallel segments and those without length have no single crossing point, and dividing by
  // cross would blow up.
  if (Math.abs(cross) < 1e-9) return undefined
  // t and u are the shares along a→b and c→d at which the two endless lines meet. For (0,0)→(10,0)
  // and (5,-5)→(5,5), cross is 100 and both come to 0.5, giving (5,0).
  const t = ((c.x - a.x) * sy - (c.y - a.y) * sx) / cross
  const u = ((c.x - a.x) * ry - (c.y - a.y) * rx) / cross
  if (t <= SAME || t >= 1 - SAME || u <= SAME || u >= 1 - SAME) return undefined
  return { x: a.x + rx * t, y: a.y + ry * t }
}

/**
 * Compares every pair of segments. A crossing exactly at a bend is not counted, as it lies at a
 * segment's end.
 */
export function countCrossings(first: readonly MapPoint[], second: readonly MapPoint[]): number {
  let count = 0
  for (let i = 0; i + 1 < first.length; i++) {
    for (let k = 0; k + 1 < second.length; k++) {
      if (segmentCrossing(first[i] as MapPoint, first[i + 1] as MapPoint, second[k] as MapPoint, second[k + 1] as MapPoint)) count++
    }
  }
  return count
}

/** The point at a fraction of a polyline's length. */
export function pointAlong(points: readonly MapPoint[], fraction: number): MapPoint {
  let left = polyLength(points) * fraction
  for (let i = 0; i + 1 < points.length; i++) {
    const a = points[i] as MapPoint
    const b = points[i + 1] as MapPoint
    const length = dist(a, b)
    // Segments without length are passed over, which also guards the division.
    if (length > 0 && left <= length) return { x: a.x + ((b.x - a.x) * left) / length, y: a.y + ((b.y - a.y) * left) / length }
    left -= length
  }
  // Reached when rounding or a fraction above 1 leaves some length over, or when there is no
  // segment with length.
  return points.at(-1) ?? { x: 0, y: 0 }
}

/** The fraction of a polyline's length at the place nearest to a point: turns a dragged label back into `labelPos`. */
export function fractionNear(points: readonly MapPoint[], point: MapPoint): number {
  const total = polyLength(points)
  let best = Number.POSITIVE_INFINITY
  let at = 0
  let before = 0
  for (let i = 0; i + 1 < points.length; i++) {
    const a = points[i] as MapPoint
    const b = points[i + 1] as MapPoint
    const length = dist(a, b)
    if (length === 0) continue
    const along = ((point.x - a.x) * (b.x - a.x) + (point.y - a.y) * (b.y - a.y)) / length
    // The projection is held within the segment, so a point beyond an end counts as nearest to
    // that end.
    const s = Math.min(length, Math.max(0, along))
    const away = Math.hypot(a.x + ((b.x - a.x) * s) / length - point.x, a.y + ((b.y - a.y) * s) / length - point.y)
    // Of equally near places the first along the line wins.
    if (away < best) {
      best = away
      at = before + s
    }
    before += length
  }
  // Without any length there is no place to measure, so the middle is given.
  return total > 0 ? at / total : 0.5
}
