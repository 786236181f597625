// The arithmetic of one cubic curve.
import type { DrawPoint } from '../doc/types.ts'
import type { Segment } from './path.ts'

export const plus = (a: DrawPoint, b: DrawPoint, times = 1): DrawPoint => ({ x: a.x + b.x * times, y: a.y + b.y * times })
export const minus = (a: DrawPoint, b: DrawPoint): DrawPoint => ({ x: a.x - b.x, y: a.y - b.y })
export const dot = (a: DrawPoint, b: DrawPoint): number => a.x * b.x + a.y * b.y
export const lengthOf = ({ x, y }: DrawPoint): number => Math.hypot(x, y)
export const distance = (a: DrawPoint, b: DrawPoint): number => Math.hypot(a.x - b.x, a.y - b.y)
export const between = (a: DrawPoint, b: DrawPoint, t: number): DrawPoint => ({ x: a.x + (b.x - a.x) * t, y: a.y + (b.y - a.y) * t })
/** Nothing has no direction. */
export function unit(vector: DrawPoint): DrawPoint {
  const length = lengthOf(vector)
  return length < 1e-12 ? { x: 0, y: 0 } : { x: vector.x / length, y: vector.y / length }
}
export const isNothing = ({ x, y }: DrawPoint): boolean => x === 0 && y === 0

export function cubicPoint({ p0, p1, p2, p3 }: Segment, t: number): DrawPoint {
  const s = 1 - t
  const a = s * s * s
  const b = 3 * s * s * t
  const c = 3 * s * t * t
  const d = t * t * t
  return { x: a * p0.x + b * p1.x + c * p2.x + d * p3.x, y: a * p0.y + b * p1.y + c * p2.y + d * p3.y }
}
export function cubicSpeed({ p0, p1, p2, p3 }: Segment, t: number): DrawPoint {
  const s = 1 - t
  const a = 3 * s * s
  const b = 6 * s * t
  const c = 3 * t * t
  return {
    x: a * (p1.x - p0.x) + b * (p2.x - p1.x) + c * (p3.x - p2.x),
    y: a * (p1.y - p0.y) + b * (p2.y - p1.y) + c * (p3.y - p2.y),
  }
}
export function cubicBend({ p0, p1, p2, p3 }: Segment, t: number): DrawPoint {
  const s = 1 - t
  return {
    x: 6 * s * (p2.x - 2 * p1.x + p0.x) + 6 * t * (p3.x - 2 * p2.x + p1.x),
    y: 6 * s * (p2.y - 2 * p1.y + p0.y) + 6 * t * (p3.y - 2 * p2.y + p1.y),
  }
}

export function splitCubic({ p0, p1, p2, p3 }: Segment, t: number): [Segment, Segment] {
  const a = between(p0, p1, t)
  const b = between(p1, p2, t)
  const c = between(p2, p3, t)
  const ab = between(a, b, t)
  const bc = between(b, c, t)
  const middle = between(ab, bc, t)
  return [
    { p0, p1: a, p2: ab, p3: middle },
    { p0: middle, p1: bc, p2: c, p3 },
  ]
}
export function cubicPiece(segment: Segment, from: number, to: number): Segment {
  const [, rest] = splitCubic(segment, from)
  return from >= 1 ? rest : splitCubic(rest, (to - from) / (1 - from))[0]
}

const STRAIGHT = 1e-6
const isAt = (a: DrawPoint, b: DrawPoint): boolean => Math.abs(a.x - b.x) <= STRAIGHT && Math.abs(a.y - b.y) <= STRAIGHT
export const isStraight = ({ p0, p1, p2, p3 }: Segment): boolean => isAt(p1, p0) && isAt(p2, p3)

// Gauss and Legendre's places and weights: exact to many digits for curves as they are drawn.
const PLACES = [
  [0.1488743389816312, 0.2955242247147529],
  [0.4333953941292472, 0.2692667193099963],
  [0.6794095682990244, 0.219086362515982],
  [0.8650633666889845, 0.1494513491505806],
  [0.9739065285171717, 0.0666713443086881],
] as const
export function cubicLength(segment: Segment): number {
  if (isStraight(segment)) return distance(segment.p0, segment.p3)
  let sum = 0
  for (const [place, weight] of PLACES)
    sum += weight * (lengthOf(cubicSpeed(segment, (1 + place) / 2)) + lengthOf(cubicSpeed(segment, (1 - place) / 2)))
  return sum / 2
}

const firstAway = (from: DrawPoint, ...others: DrawPoint[]): DrawPoint | undefined => {
  const away = others.find((point) => distance(point, from) > STRAIGHT)
  return away && unit(minus(away, from))
}
/** The direction in which the curve leaves its start. */
export const startTangent = ({ p0, p1, p2, p3 }: Segment): DrawPoint | undefined => firstAway(p0, p1, p2, p3)
/** The direction in which it arrives at its end. */
export function endTangent({ p0, p1, p2, p3 }: Segment): DrawPoint | undefined {
  const back = firstAway(p3, p2, p1, p0)
  return back && { x: -back.x, y: -back.y }
}
