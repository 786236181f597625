// The route of a line from a shape to itself.
import { aabb, DIR_SIDE, DX, DY, parsePort, portId, portPoint, sideOf, sideVec, worldDir } from '../boxes.ts'
import type { Port } from '../shapes/kit.ts'
import type { MapPoint } from '../types.ts'
import { buildLinePath, lineAngles } from './lines.ts'
import { clamp01 } from './ports.ts'
import { cleanRoute, curveResult, type FullOptions, finishRoute, type RouteRequest, type RouteResult } from './route.ts'

/**
 * With a stub of 20 or less, loops 0, 1 and 2 reach 20, 32 and 44 out from the shape.
 */
const LOOP_STEP = 12

/** From the right side to the top; each further loop of the same shape reaches further out. */
export function selfLoopRoute(request: RouteRequest, options: FullOptions): RouteResult {
  const box = request.source
  const k = Math.max(0, Math.floor(request.loopIndex ?? 0))
  const out = Math.max(options.stub, 20) + LOOP_STEP * k
  // Loop 0 runs from 0.3 down the right side to 0.7 along the top, and each later loop starts and
  // ends further from their shared corner, so loops nest. The limits are met at loop 5, after
  // which only the reach grows.
  let from: Port = parsePort(request.sourcePort) ?? [1, Math.min(0.9, 0.3 + 0.12 * k)]
  let to: Port = parsePort(request.targetPort) ?? [Math.max(0.1, 0.7 - 0.12 * k), 0]
  // Two identical ports would fold the loop onto itself, so they part along their side: [1, 0.5]
  // becomes [1, 0.3] and [1, 0.7].
  if (from[0] === to[0] && from[1] === to[1]) {
    const [fx, fy] = from
    const side = sideOf(fx, fy)
    const upright = side === 'left' || side === 'right'
    from = upright ? [fx, clamp01(fy - 0.2)] : [clamp01(fx + 0.2), fy]
    to = upright ? [fx, clamp01(fy + 0.2)] : [clamp01(fx - 0.2), fy]
  }
  const end = ([fx, fy]: Port) => {
    const side = sideOf(fx, fy)
    const dir = worldDir(box, side)
    const p0 = portPoint(box, fx, fy)
    const p1 = { x: p0.x + DX[dir] * out, y: p0.y + DY[dir] * out }
    return { id: portId(fx, fy), side: DIR_SIDE[dir], dir, p0, p1, vec: sideVec(box, side) }
  }
  const s = end(from)
  const t = end(to)
  if (request.routing === 'curved') {
    const control = (p: MapPoint, vec: MapPoint) => ({ x: p.x + vec.x * 2.5 * out, y: p.y + vec.y * 2.5 * out })
    return curveResult(request, [{ a: s.p0, c1: control(s.p0, s.vec), c2: control(t.p0, t.vec), b: t.p0 }], s, t)
  }
  const points = cleanRoute([s.p0, s.p1, ...middle(s, t, aabb(box), out), t.p1, t.p0])
  // Straight routing keeps the same detour with square corners, as a direct line would cut through
  // the shape.
  const radius = request.routing === 'straight' ? 0 : options.cornerRadius
  return finishRoute(request, points, buildLinePath(points, radius), lineAngles(points), s, t)
}

/**
 * Gives the bends between the two outer points. Even directions count as horizontal, and those
 * below 2 as growing coordinates.
 */
function middle(
  s: { dir: number; p1: MapPoint },
  t: { dir: number; p1: MapPoint },
  bounds: { x2: number; y1: number },
  out: number,
): MapPoint[] {
  const level = s.dir % 2 === 0
  // One corner joins perpendicular ends: (120, 30) and (70, -20) meet at (120, -20).
  if (level !== (t.dir % 2 === 0)) return [level ? { x: s.p1.x, y: t.p1.y } : { x: t.p1.x, y: s.p1.y }]
  const furthest = s.dir < 2 ? Math.max : Math.min
  if (level) {
    if (s.dir === t.dir) {
      const x = furthest(s.p1.x, t.p1.x)
      return [
        { x, y: s.p1.y },
        { x, y: t.p1.y },
      ]
    }
    // Left and right ends are joined over the top of the bounds, clear of the shape.
    const y = bounds.y1 - out
    return [
      { x: s.p1.x, y },
      { x: t.p1.x, y },
    ]
  }
  if (s.dir === t.dir) {
    const y = furthest(s.p1.y, t.p1.y)
    return [
      { x: s.p1.x, y },
      { x: t.p1.x, y },
    ]
  }
  // Top and bottom ends pass to the right of the bounds.
  const x = bounds.x2 + out
  return [
    { x, y: s.p1.y },
    { x, y: t.p1.y },
  ]
}
