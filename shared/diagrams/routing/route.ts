// What a route is, and what all kinds of route have in common.
import { angleOf, dist, EPS, type NodeBox, polyLength, type Side } from '../boxes.ts'
import type { Port } from '../shapes/kit.ts'
import type { MapPoint, Routing } from '../types.ts'
import { type CubicSegment, cubicPath, pointAlong, sampleCubics, simplifyPoints } from './lines.ts'
import { clamp01 } from './ports.ts'

export type RouteBox = NodeBox

export interface RouteRequest {
  source: RouteBox
  target: RouteBox
  sourcePort?: string
  targetPort?: string
  sourcePorts?: readonly Port[]
  targetPorts?: readonly Port[]
  routing?: Routing
  waypoints?: readonly MapPoint[]
  labelPos?: number
  /** How many loops of the same shape were routed before this one. */
  loopIndex?: number
  /** Shifts the preferred lines of parallel lanes. */
  channelOffset?: number
}

export interface RouteOptions {
  /** Clearance kept from other shapes. */
  margin?: number
  /** Length of the straight piece at each end. */
  stub?: number
  /** What a bend costs, in pixels of length. */
  bendPenalty?: number
  gridStep?: number
  centerChannels?: boolean
  cornerRadius?: number
}

export interface RouteResult {
  points: MapPoint[]
  path: string
  sourcePort: string
  targetPort: string
  sourceSide: Side
  targetSide: Side
  labelPoint: MapPoint
  length: number
  /** Degrees; the directions in which the line runs into its two ends. */
  startAngle: number
  endAngle: number
}

export type FullOptions = Required<RouteOptions>

export const readOptions = (options: RouteOptions): FullOptions => ({
  margin: Math.max(0, options.margin ?? 12),
  stub: Math.max(1, options.stub ?? 16),
  bendPenalty: Math.max(0, options.bendPenalty ?? 20),
  gridStep: options.gridStep ?? 0,
  centerChannels: options.centerChannels ?? false,
  cornerRadius: Math.max(0, options.cornerRadius ?? 0),
})

/** Fills in what all kinds of route have in common. */
export function finishRoute(
  request: RouteRequest,
  points: MapPoint[],
  path: string,
  angles: { start: number; end: number },
  source: { id: string; side: Side },
  target: { id: string; side: Side },
): RouteResult {
  const labelPos = Number.isFinite(request.labelPos) ? clamp01(request.labelPos ?? 0.5) : 0.5
  return {
    points,
    path,
    sourcePort: source.id,
    targetPort: target.id,
    sourceSide: source.side,
    targetSide: target.side,
    labelPoint: pointAlong(points, labelPos),
    length: polyLength(points),
    startAngle: angles.start,
    endAngle: angles.end,
  }
}

/** The polyline without needless points; never fewer than two. */
export function cleanRoute(points: readonly MapPoint[]): MapPoint[] {
  const clean = simplifyPoints(points)
  const only = clean[0]
  return only && clean.length === 1 ? [only, { ...only }] : clean
}

export function curveResult(
  request: RouteRequest,
  segments: CubicSegment[],
  source: { id: string; side: Side },
  target: { id: string; side: Side },
): RouteResult {
  const first = segments[0] as CubicSegment
  const last = segments.at(-1) as CubicSegment
  const start = dist(first.c1, first.a) < EPS ? angleOf(first.b, first.a) : angleOf(first.c1, first.a)
  const end = dist(last.c2, last.b) < EPS ? angleOf(last.a, last.b) : angleOf(last.c2, last.b)
  return finishRoute(request, sampleCubics(segments, segments.length === 1 ? 24 : 12), cubicPath(segments), { start, end }, source, target)
}
