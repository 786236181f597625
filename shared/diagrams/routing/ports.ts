// The places where a line can leave or enter a shape, and how well each faces the other end.
import {
  aabb,
  center,
  DIR_SIDE,
  type Direction,
  DX,
  DY,
  dist,
  EPS,
  type NodeBox,
  parsePort,
  portId,
  portPoint,
  rotatePt,
  type Side,
  sideOf,
  sideVec,
  worldDir,
} from '../boxes.ts'
import { DEFAULT_PORTS, type Port } from '../shapes/kit.ts'
import type { MapPoint } from '../types.ts'

export interface PortCandidate {
  fx: number
  fy: number
  id: string
  side: Side
  /** The line itself names this port. */
  explicit: boolean
}

export interface RouteEnd {
  cand: PortCandidate
  /** The port, and the end of the straight piece that leaves it. */
  p0: MapPoint
  p1: MapPoint
  dir: Direction
  /** Straight out of the side, turned with the shape. */
  vec: MapPoint
  side: Side
}

const candidate = ([fx, fy]: Port, explicit: boolean): PortCandidate => ({ fx, fy, id: portId(fx, fy), side: sideOf(fx, fy), explicit })

// The lists belong to the shapes and never change.
const offered = new WeakMap<readonly Port[], readonly PortCandidate[]>()

export function candidates(port: string | undefined, shapePorts: readonly Port[] = DEFAULT_PORTS): readonly PortCandidate[] {
  const named = parsePort(port)
  if (named) return [candidate(named, true)]
  const ports = shapePorts.length ? shapePorts : DEFAULT_PORTS
  const known = offered.get(ports)
  if (known) return known
  const list = ports.map((each) => candidate(each, false))
  offered.set(ports, list)
  return list
}

export function makeEnd(box: NodeBox, cand: PortCandidate, stub: number, ownMargin: number): RouteEnd {
  const p0 = portPoint(box, cand.fx, cand.fy)
  const dir = worldDir(box, cand.side)
  const bounds = aabb(box)
  const beyond = ownMargin + 1
  const clear = [bounds.x2 + beyond - p0.x, bounds.y2 + beyond - p0.y, p0.x - bounds.x1 + beyond, p0.y - bounds.y1 + beyond][dir] ?? 0
  const length = Math.max(stub, clear)
  const p1 = { x: p0.x + DX[dir] * length, y: p0.y + DY[dir] * length }
  return { cand, p0, p1, dir, vec: sideVec(box, cand.side), side: DIR_SIDE[dir] }
}

/** 0 when `direction` points from `from` straight at `to`, `weight` across, twice that when it points away. */
export function facingBias(direction: MapPoint, from: MapPoint, to: MapPoint, weight: number): number {
  const length = dist(from, to)
  if (length < EPS) return 0
  return weight * (1 - (direction.x * (to.x - from.x) + direction.y * (to.y - from.y)) / length)
}

/** Where the ray from the box's centre towards a point leaves the box. */
export function borderPoint(box: NodeBox, toward: MapPoint): PortCandidate & { point: MapPoint } {
  const middle = center(box)
  const local = rotatePt(toward, middle, -(box.rotation ?? 0))
  const dx = local.x - middle.x
  const dy = local.y - middle.y
  let fx = 1
  let fy = 0.5
  if (Math.abs(dx) > EPS || Math.abs(dy) > EPS) {
    const scale = Math.min(dx ? box.w / 2 / Math.abs(dx) : Infinity, dy ? box.h / 2 / Math.abs(dy) : Infinity)
    fx = clamp01(0.5 + (dx * scale) / box.w)
    fy = clamp01(0.5 + (dy * scale) / box.h)
  }
  return { ...candidate([fx, fy], false), point: portPoint(box, fx, fy) }
}

export const clamp01 = (value: number): number => Math.max(0, Math.min(1, value))
