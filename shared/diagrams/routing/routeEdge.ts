// The route of one line: the ports it uses, its way round the shapes, and all
// that a renderer needs to draw it.
import {
  aabb,
  type BoxBounds,
  center,
  type Direction,
  DX,
  DY,
  dist,
  EPS,
  inflate,
  rectsTouch,
  type Side,
  strictlyInside,
  worldDir,
} from '../boxes.ts'
import type { MapPoint } from '../types.ts'
import { buildLinePath, lineAngles, splineSegments } from './lines.ts'
import { borderPoint, candidates, facingBias, makeEnd, type PortCandidate, type RouteEnd } from './ports.ts'
import {
  cleanRoute,
  curveResult,
  type FullOptions,
  finishRoute,
  type RouteBox,
  type RouteOptions,
  type RouteRequest,
  type RouteResult,
  readOptions,
} from './route.ts'
import { boundsOf, type OrthoResult, type Reach, type SearchEnd, searchOrtho, spot } from './search.ts'
import { selfLoopRoute } from './selfLoop.ts'

/** The shape's bounds, grown by the margin. */
export interface Obstacle extends BoxBounds {
  id: string
}

export interface TracedRoute {
  route: RouteResult
  /** The parts of the page whose shapes had a say in the route. */
  reaches: Reach[]
}

export const FACING_WEIGHT = 40

export const makeObstacle = (box: RouteBox, margin: number): Obstacle => ({ id: box.id, ...inflate(aabb(box), margin) })

export function routeEdge(request: RouteRequest, obstacles: readonly RouteBox[], options: RouteOptions = {}): RouteResult {
  const full = readOptions(options)
  const grown = obstacles.map((box) => makeObstacle(box, full.margin))
  return traceRoute(request, grown, full).route
}

/** As `routeEdge`, over obstacles that are made once for a whole page; says what the route depends on. */
export function traceRoute(request: RouteRequest, obstacles: readonly Obstacle[], options: FullOptions): TracedRoute {
  const { source, target } = request
  const waypoints = (request.waypoints ?? []).filter((point) => Number.isFinite(point.x) && Number.isFinite(point.y))
  const from = candidates(request.sourcePort, request.sourcePorts)
  const to = candidates(request.targetPort, request.targetPorts)
  const bothNamed = Boolean(from[0]?.explicit && to[0]?.explicit && from[0].id !== to[0].id)
  if (source.id === target.id && !bothNamed && !waypoints.length) return { route: selfLoopRoute(request, options), reaches: [] }
  if (request.routing === 'straight') return { route: straightRoute(request, from, to, waypoints), reaches: [] }
  if (request.routing === 'curved') return { route: curvedRoute(request, from, to, waypoints, options), reaches: [] }
  return orthogonalRoute(request, from, to, waypoints, obstacles, options)
}

const worldSide = (box: RouteBox, side: Side): Side => (['right', 'bottom', 'left', 'top'] as const)[worldDir(box, side)]

function straightRoute(
  request: RouteRequest,
  from: readonly PortCandidate[],
  to: readonly PortCandidate[],
  waypoints: readonly MapPoint[],
): RouteResult {
  const end = (box: RouteBox, list: readonly PortCandidate[], toward: MapPoint) => {
    const named = list[0]?.explicit ? list[0] : undefined
    const port = named ? { ...named, point: makeEnd(box, named, 1, 0).p0 } : borderPoint(box, toward)
    return { id: port.id, side: worldSide(box, port.side), point: port.point }
  }
  const source = end(request.source, from, waypoints[0] ?? center(request.target))
  const target = end(request.target, to, waypoints.at(-1) ?? center(request.source))
  const points = cleanRoute([source.point, ...waypoints, target.point])
  return finishRoute(request, points, buildLinePath(points), lineAngles(points), source, target)
}

const scaled = (vector: MapPoint, by: number): MapPoint => ({ x: vector.x * by, y: vector.y * by })
const sum = (a: MapPoint, b: MapPoint): MapPoint => ({ x: a.x + b.x, y: a.y + b.y })

function leastBy<T>(list: readonly T[], cost: (item: T) => number): T {
  let best = list[0] as T
  let least = cost(best)
  for (const item of list) {
    const each = cost(item)
    if (each < least) {
      best = item
      least = each
    }
  }
  return best
}

const named = (end: RouteEnd) => ({ id: end.cand.id, side: end.side })

function curvedRoute(
  request: RouteRequest,
  from: readonly PortCandidate[],
  to: readonly PortCandidate[],
  waypoints: readonly MapPoint[],
  { stub }: FullOptions,
): RouteResult {
  const sources = from.map((cand) => makeEnd(request.source, cand, stub, 0))
  const targets = to.map((cand) => makeEnd(request.target, cand, stub, 0))
  const reach = (length: number) => Math.max(40, 0.4 * length)
  const first = waypoints[0]
  const last = waypoints.at(-1)
  if (!first || !last) {
    const pairs = sources.flatMap((s) => targets.map((t) => [s, t] as const))
    const [s, t] = leastBy(
      pairs,
      ([a, b]) => dist(a.p0, b.p0) + facingBias(a.vec, a.p0, b.p0, FACING_WEIGHT) + facingBias(b.vec, b.p0, a.p0, FACING_WEIGHT),
    )
    const k = reach(dist(s.p0, t.p0))
    const segment = { a: s.p0, c1: sum(s.p0, scaled(s.vec, k)), c2: sum(t.p0, scaled(t.vec, k)), b: t.p0 }
    return curveResult(request, [segment], named(s), named(t))
  }
  const toward = (point: MapPoint) => (end: RouteEnd) => dist(end.p0, point) + facingBias(end.vec, end.p0, point, FACING_WEIGHT)
  const s = leastBy(sources, toward(first))
  const t = leastBy(targets, toward(last))
  const segments = splineSegments(
    [s.p0, ...waypoints, t.p0],
    scaled(s.vec, 3 * reach(dist(s.p0, first))),
    scaled(t.vec, -3 * reach(dist(last, t.p0))),
  )
  return curveResult(request, segments, named(s), named(t))
}

const reverse = (dir: number) => (dir + 2) & 3
const unit = (dir: Direction): MapPoint => ({ x: DX[dir], y: DY[dir] })

/** The middle of the gap between two boxes that do not overlap along an axis. */
function gapMiddle(a1: number, a2: number, b1: number, b2: number): number[] {
  if (a2 < b1) return [(a2 + b1) / 2]
  return b2 < a1 ? [(b2 + a1) / 2] : []
}

function orthogonalRoute(
  request: RouteRequest,
  from: readonly PortCandidate[],
  to: readonly PortCandidate[],
  waypoints: readonly MapPoint[],
  obstacles: readonly Obstacle[],
  options: FullOptions,
): TracedRoute {
  const { source, target } = request
  const { bendPenalty, gridStep } = options
  const ownMargin = Math.min(options.margin, Math.max(0, options.stub - 2))
  const sBounds = aabb(source)
  const tBounds = aabb(target)
  const sBox = inflate(sBounds, ownMargin)
  const tBox = inflate(tBounds, ownMargin)
  const own = source.id === target.id ? [sBox] : [sBox, tBox]
  const boxes: BoxBounds[] = obstacles.filter((box) => box.id !== source.id && box.id !== target.id)
  boxes.push(...own)

  const sources = from.map((cand) => makeEnd(source, cand, options.stub, ownMargin))
  const targets = to.map((cand) => makeEnd(target, cand, options.stub, ownMargin))
  const around = boundsOf([...sources, ...targets].map((end) => spot(end.p1)))
  const near = boxes.filter((box) => rectsTouch(box, around))
  const usable = (ends: RouteEnd[]) => {
    const free = ends.filter((end) => !near.some((box) => strictlyInside(end.p1, box)))
    return free.length ? free : ends
  }
  const cS = center(source)
  const cT = center(target)
  const towardS = waypoints[0] ?? cT
  const towardT = waypoints.at(-1) ?? cS
  const bias = (end: RouteEnd, middle: MapPoint, toward: MapPoint) => facingBias(unit(end.dir), middle, toward, FACING_WEIGHT)
  const freeSources = usable(sources)
  const freeTargets = usable(targets)
  const starts = freeSources.map(
    (end): SearchEnd => ({ point: end.p1, dir: end.dir, bias: end.cand.explicit ? 0 : bias(end, cS, towardS) }),
  )
  const goals = freeTargets.map(
    (end): SearchEnd => ({ point: end.p1, dir: reverse(end.dir), bias: end.cand.explicit ? 0 : bias(end, cT, towardT) }),
  )
  const bestSource = () => leastBy(sources, (end) => bias(end, cS, towardS))
  const bestTarget = () => leastBy(targets, (end) => bias(end, cT, towardT))

  const offset = Number.isFinite(request.channelOffset) ? (request.channelOffset ?? 0) : 0
  const channel = (value: number) => (gridStep > 0 ? Math.round(value / gridStep) * gridStep : value) + offset
  const prefX = gapMiddle(sBounds.x1, sBounds.x2, tBounds.x1, tBounds.x2).map(channel)
  const prefY = gapMiddle(sBounds.y1, sBounds.y2, tBounds.y1, tBounds.y2).map(channel)

  const reaches: Reach[] = [{ region: around }]
  const search = (a: SearchEnd[], b: SearchEnd[], focus: BoxBounds, xs: number[] = [], ys: number[] = []): OrthoResult['found'] => {
    const result = searchOrtho(a, b, boxes, focus, xs, ys, options)
    reaches.push(result.reach)
    return result.found
  }
  const finish = (s: RouteEnd, t: RouteEnd, line: MapPoint[]): TracedRoute => {
    const points = cleanRoute(line)
    const path = buildLinePath(points, options.cornerRadius)
    return { route: finishRoute(request, points, path, lineAngles(points), named(s), named(t)), reaches }
  }

  const first = waypoints[0]
  const last = waypoints.at(-1)
  if (!first || !last) {
    const found = search(starts, goals, boundsOf(own), prefX, prefY)
    const s = found ? (freeSources[found.si] as RouteEnd) : bestSource()
    const t = found ? (freeTargets[found.gi] as RouteEnd) : bestTarget()
    return finish(s, t, [s.p0, ...(found?.pts ?? elbow(s, t)), t.p0])
  }

  // Leg by leg, each going on in the direction in which the one before arrived.
  const anyWay = (point: MapPoint): SearchEnd => ({ point, dir: -1, bias: 0 })
  const goOn = (point: MapPoint, heading: Direction): SearchEnd[] =>
    ([0, 1, 2, 3] as const).map((dir) => {
      const turn = dir === reverse(heading) ? 5 * bendPenalty + 50 : bendPenalty + 1
      return { point, dir, bias: dir === heading ? 0 : turn }
    })
  const opening = search(starts, [anyWay(first)], boundsOf(own), prefX, prefY)
  const s = opening ? (freeSources[opening.si] as RouteEnd) : bestSource()
  let leg = opening?.pts ?? cornerBetween(s.p1, first, s.dir)
  let heading = lastHeading(leg, s.dir)
  const line = [s.p0, ...leg]
  let here = first
  for (const next of waypoints.slice(1)) {
    leg = search(goOn(here, heading), [anyWay(next)], boundsOf([spot(here), spot(next)]))?.pts ?? cornerBetween(here, next, heading)
    heading = lastHeading(leg, heading)
    line.push(...leg)
    here = next
  }
  const closing = search(goOn(here, heading), goals, boundsOf([spot(here), tBox]))
  const t = closing ? (freeTargets[closing.gi] as RouteEnd) : bestTarget()
  line.push(...(closing?.pts ?? cornerBetween(here, t.p1, heading)), t.p0)
  return finish(s, t, line)
}

/** Joins two ends between which no way was found. */
function elbow(s: RouteEnd, t: RouteEnd): MapPoint[] {
  const sLevel = s.dir % 2 === 0
  const tLevel = t.dir % 2 === 0
  if (sLevel && tLevel) {
    const x = (s.p1.x + t.p1.x) / 2
    return [s.p1, { x, y: s.p1.y }, { x, y: t.p1.y }, t.p1]
  }
  if (!sLevel && !tLevel) {
    const y = (s.p1.y + t.p1.y) / 2
    return [s.p1, { x: s.p1.x, y }, { x: t.p1.x, y }, t.p1]
  }
  return [s.p1, sLevel ? { x: t.p1.x, y: s.p1.y } : { x: s.p1.x, y: t.p1.y }, t.p1]
}

/** Two points with one corner between them, at which the heading is kept first. */
export function cornerBetween(a: MapPoint, b: MapPoint, heading: Direction): MapPoint[] {
  if (Math.abs(a.x - b.x) < EPS || Math.abs(a.y - b.y) < EPS) return [a, b]
  return [a, heading % 2 === 0 ? { x: b.x, y: a.y } : { x: a.x, y: b.y }, b]
}

export function headingOf(a: MapPoint, b: MapPoint): Direction {
  const dx = b.x - a.x
  const dy = b.y - a.y
  if (Math.abs(dx) >= Math.abs(dy)) return dx >= 0 ? 0 : 2
  return dy >= 0 ? 1 : 3
}

export function lastHeading(points: readonly MapPoint[], fallback: Direction): Direction {
  for (let i = points.length - 1; i > 0; i--) {
    const a = points[i - 1] as MapPoint
    const b = points[i] as MapPoint
    if (dist(a, b) > EPS) return headingOf(a, b)
  }
  return fallback
}
