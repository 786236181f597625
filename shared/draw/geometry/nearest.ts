// The place of a path that lies nearest to a point, and where a curve crosses a straight line.
import type { DrawPath, DrawPoint } from '../doc/types.ts'
import { boxBetween } from './boxes.ts'
import { cubicBend, cubicPoint, cubicSpeed, distance, dot, minus } from './cubic.ts'
import { type Segment, subpathSegments } from './path.ts'

const SAMPLES = 64
const GOLDEN = (Math.sqrt(5) - 1) / 2

export interface NearestOnSegment {
  t: number
  point: DrawPoint
  dist: number
}
export interface NearestOnPath extends NearestOnSegment {
  /** Subpath and segment. */
  si: number
  seg: number
}

export function refineNearestParameter(segment: Segment, point: DrawPoint, start: number, from: number, to: number): number {
  const away = (t: number) => distance(cubicPoint(segment, t), point)
  let low = from
  let high = to
  let a = high - GOLDEN * (high - low)
  let b = low + GOLDEN * (high - low)
  let atA = away(a)
  let atB = away(b)
  for (let step = 0; step < 48 && high - low > 1e-12; step++) {
    if (atA < atB) {
      high = b
      b = a
      atB = atA
      a = high - GOLDEN * (high - low)
      atA = away(a)
    } else {
      low = a
      a = b
      atA = atB
      b = low + GOLDEN * (high - low)
      atB = away(b)
    }
  }
  let t = away(start) < Math.min(atA, atB) ? start : (low + high) / 2
  for (let step = 0; step < 16; step++) {
    const off = minus(cubicPoint(segment, t), point)
    const speed = cubicSpeed(segment, t)
    const below = dot(speed, speed) + dot(off, cubicBend(segment, t))
    if (Math.abs(below) < 1e-12) break
    const next = Math.max(0, Math.min(1, t - dot(off, speed) / below))
    if (Math.abs(next - t) < 1e-12) return next
    if (away(next) > away(t)) break
    t = next
  }
  return t
}

export function nearestPointOnSegment(segment: Segment, point: DrawPoint): NearestOnSegment {
  const samples = Array.from({ length: SAMPLES + 1 }, (_, at) => distance(cubicPoint(segment, at / SAMPLES), point))
  let best: NearestOnSegment = { t: 0, point: segment.p0, dist: Infinity }
  const offer = (t: number) => {
    const place = cubicPoint(segment, t)
    const dist = distance(place, point)
    if (dist < best.dist) best = { t, point: place, dist }
  }
  for (let at = 0; at <= SAMPLES; at++) {
    const here = samples[at] as number
    if (here > (samples[at - 1] ?? Infinity) || here > (samples[at + 1] ?? Infinity)) continue
    offer(refineNearestParameter(segment, point, at / SAMPLES, Math.max(0, at - 1) / SAMPLES, Math.min(SAMPLES, at + 1) / SAMPLES))
    offer(at / SAMPLES)
  }
  return best
}

function distanceToHull({ p0, p1, p2, p3 }: Segment, { x, y }: DrawPoint): number {
  const left = Math.min(p0.x, p1.x, p2.x, p3.x)
  const top = Math.min(p0.y, p1.y, p2.y, p3.y)
  const { w, h } = boxBetween({ x: left, y: top }, { x: Math.max(p0.x, p1.x, p2.x, p3.x), y: Math.max(p0.y, p1.y, p2.y, p3.y) })
  return Math.hypot(Math.max(left - x, 0, x - left - w), Math.max(top - y, 0, y - top - h))
}

/** Nothing when all of the path lies farther away than `within`: most paths under a pointer do. */
export function nearestPointOnPath({ subpaths }: DrawPath, point: DrawPoint, within = Infinity): NearestOnPath | undefined {
  let best: NearestOnPath | undefined
  for (const [si, subpath] of subpaths.entries())
    for (const [seg, segment] of subpathSegments(subpath).entries()) {
      if (distanceToHull(segment, point) > (best?.dist ?? within)) continue
      const found = nearestPointOnSegment(segment, point)
      if (found.dist <= within && (!best || found.dist < best.dist)) best = { ...found, si, seg }
    }
  return best
}

function solveQuadratic(a: number, b: number, c: number): number[] {
  const largest = Math.max(Math.abs(a), Math.abs(b), Math.abs(c))
  if (Math.abs(a) < 1e-12 * largest) return Math.abs(b) < 1e-12 * largest ? [] : [-c / b]
  const inside = b * b - 4 * a * c
  if (inside < 0) return []
  if (inside === 0) return [-b / (2 * a)]
  // The sum keeps the digits that the difference of two near numbers would lose.
  const q = -(b + Math.sign(b || 1) * Math.sqrt(inside)) / 2
  return q === 0 ? [0] : [q / a, c / q]
}

export function solveCubicRoots(a: number, b: number, c: number, d: number): number[] {
  const largest = Math.max(Math.abs(a), Math.abs(b), Math.abs(c), Math.abs(d))
  if (largest < 1e-300) return []
  if (Math.abs(a) < 1e-12 * largest) return solveQuadratic(b, c, d)
  const [p, q, r] = [b / a, c / a, d / a]
  const Q = (3 * q - p * p) / 9
  const R = (9 * p * q - 27 * r - 2 * p ** 3) / 54
  const D = Q ** 3 + R * R
  const shift = -p / 3
  if (D > 1e-14) return [shift + Math.cbrt(R + Math.sqrt(D)) + Math.cbrt(R - Math.sqrt(D))]
  if (D >= -1e-14) {
    const g = Math.cbrt(R)
    return g === 0 ? [shift] : [shift + 2 * g, shift - g]
  }
  const angle = Math.acos(Math.max(-1, Math.min(1, R / Math.sqrt(-(Q ** 3)))))
  return [0, 1, 2].map((k) => shift + 2 * Math.sqrt(-Q) * Math.cos((angle + 2 * Math.PI * k) / 3))
}

export interface Crossing {
  t: number
  /** Along the line, from its start to its end. */
  u: number
  point: DrawPoint
}
export function segmentLineCrossings(segment: Segment, from: DrawPoint, to: DrawPoint): Crossing[] {
  const way = minus(to, from)
  const long = Math.hypot(way.x, way.y)
  if (long < 1e-12) return []
  const sideOf = (point: DrawPoint) => (way.x * (point.y - from.y) - way.y * (point.x - from.x)) / long
  const [d0, d1, d2, d3] = [sideOf(segment.p0), sideOf(segment.p1), sideOf(segment.p2), sideOf(segment.p3)]
  const all = [d0, d1, d2, d3]
  if (all.every((side) => Math.abs(side) <= 1e-9) || all.every((side) => side > 0) || all.every((side) => side < 0)) return []
  const cubic = [-d0 + 3 * d1 - 3 * d2 + d3, 3 * d0 - 6 * d1 + 3 * d2, -3 * d0 + 3 * d1, d0] as const
  const polished = solveCubicRoots(...cubic).map((t) => {
    const slope = (3 * cubic[0] * t + 2 * cubic[1]) * t + cubic[2]
    return slope ? t - (((cubic[0] * t + cubic[1]) * t + cubic[2]) * t + cubic[3]) / slope : t
  })
  // The roots' thresholds know no scale: ends that lie on the line are tried by themselves.
  if (Math.abs(d0) <= 1e-9) polished.push(0)
  if (Math.abs(d3) <= 1e-9) polished.push(1)
  const crossings: Crossing[] = []
  for (const root of polished) {
    if (!(root >= -1e-9 && root <= 1 + 1e-9)) continue
    const t = Math.max(0, Math.min(1, root))
    const point = cubicPoint(segment, t)
    const u = dot(minus(point, from), way) / (long * long)
    if (u < -1e-9 || u > 1 + 1e-9 || crossings.some((kept) => Math.abs(kept.t - t) < 1e-7)) continue
    crossings.push({ t, u: Math.max(0, Math.min(1, u)), point })
  }
  return crossings.sort((a, b) => a.t - b.t)
}
