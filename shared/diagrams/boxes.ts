// The plane geometry on which router, layout, renderer and editor agree. Angles
// are degrees, clockwise on the screen, since y grows downwards.
import { nodeSize } from './registry.ts'
import type { Port } from './shapes/kit.ts'
import type { MapNode, MapPoint } from './types.ts'

export { fmt } from './numbers.ts'

export interface PlainBox extends MapPoint {
  w: number
  h: number
}
export interface TurnedBox extends PlainBox {
  rotation?: number
}
export interface NodeBox extends TurnedBox {
  id: string
}
export interface BoxBounds {
  x1: number
  y1: number
  x2: number
  y2: number
}
export type Side = 'top' | 'right' | 'bottom' | 'left'
/** 0 right, 1 down, 2 left, 3 up. */
export type Direction = 0 | 1 | 2 | 3

export const DX = [1, 0, -1, 0] as const
export const DY = [0, 1, 0, -1] as const
export const DIR_SIDE = ['right', 'bottom', 'left', 'top'] as const satisfies readonly Side[]
export const SIDE_DIR = { right: 0, bottom: 1, left: 2, top: 3 } as const satisfies Record<Side, Direction>
/** What lies nearer to an edge than this is not strictly inside. */
export const EPS = 0.000001

export function nodeBox(node: MapNode): NodeBox {
  const box: NodeBox = { id: node.id, x: node.x, y: node.y, ...nodeSize(node) }
  if (node.rotation) box.rotation = node.rotation
  return box
}

export const center = (box: PlainBox): MapPoint => ({ x: box.x + box.w / 2, y: box.y + box.h / 2 })

export function rotatePt(point: MapPoint, origin: MapPoint, degrees?: number): MapPoint {
  if (!degrees) return point
  const a = (degrees * Math.PI) / 180
  const [cos, sin, dx, dy] = [Math.cos(a), Math.sin(a), point.x - origin.x, point.y - origin.y]
  return { x: origin.x + dx * cos - dy * sin, y: origin.y + dx * sin + dy * cos }
}

/** Upright bounds of a box with its rotation. */
export function aabb(box: TurnedBox): BoxBounds {
  const { x, y, w, h, rotation } = box
  if (!rotation) return { x1: x, y1: y, x2: x + w, y2: y + h }
  const middle = center(box)
  const corners = [
    { x, y },
    { x: x + w, y },
    { x: x + w, y: y + h },
    { x, y: y + h },
  ].map((corner) => rotatePt(corner, middle, rotation))
  const [xs, ys] = [corners.map((corner) => corner.x), corners.map((corner) => corner.y)]
  return { x1: Math.min(...xs), y1: Math.min(...ys), x2: Math.max(...xs), y2: Math.max(...ys) }
}

/** Rotations are not looked at. */
export function boundsOfBoxes(boxes: readonly PlainBox[]): PlainBox {
  if (!boxes.length) return { x: 0, y: 0, w: 0, h: 0 }
  let [x1, y1, x2, y2] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { x, y, w, h } of boxes) {
    x1 = Math.min(x1, x)
    y1 = Math.min(y1, y)
    x2 = Math.max(x2, x + w)
    y2 = Math.max(y2, y + h)
  }
  return { x: x1, y: y1, w: x2 - x1, h: y2 - y1 }
}

/** Shared edges count as inside. */
export const boxContains = (outer: PlainBox, inner: PlainBox): boolean =>
  inner.x >= outer.x && inner.y >= outer.y && inner.x + inner.w <= outer.x + outer.w && inner.y + inner.h <= outer.y + outer.h

export const inflate = (r: BoxBounds, margin: number): BoxBounds => ({
  x1: r.x1 - margin,
  y1: r.y1 - margin,
  x2: r.x2 + margin,
  y2: r.y2 + margin,
})

export const strictlyInside = (p: MapPoint, r: BoxBounds): boolean =>
  p.x > r.x1 + EPS && p.x < r.x2 - EPS && p.y > r.y1 + EPS && p.y < r.y2 - EPS

/** Also when they share only an edge or a corner. */
export const rectsTouch = (a: BoxBounds, b: BoxBounds): boolean => a.x1 <= b.x2 && a.x2 >= b.x1 && a.y1 <= b.y2 && a.y2 >= b.y1

const SIDE_PORTS: Record<Side, Port> = { top: [0.5, 0], right: [1, 0.5], bottom: [0.5, 1], left: [0, 0.5] }

export function portId(fx: number, fy: number): string {
  for (const [side, [sx, sy]] of Object.entries(SIDE_PORTS)) if (sx === fx && sy === fy) return side
  const text = (value: number) => String(Math.round(value * 1000) / 1000 || 0)
  return `p:${text(fx)}:${text(fy)}`
}

/** The fractions that a port id names, or nothing when it names none. */
export function parsePort(id: string | undefined): Port | undefined {
  if (!id) return undefined
  if (Object.hasOwn(SIDE_PORTS, id)) return SIDE_PORTS[id as Side]
  const found = /^p:(-?[\d.]+):(-?[\d.]+)$/.exec(id)
  if (!found) return undefined
  const [fx, fy] = [Number(found[1]), Number(found[2])]
  if (Number.isNaN(fx) || Number.isNaN(fy)) return undefined
  const clamp = (value: number) => Math.max(0, Math.min(1, value))
  return [clamp(fx), clamp(fy)]
}

/** The side a port faces; of equally near ones top, bottom, left, right in this order. */
export function sideOf(fx: number, fy: number): Side {
  const least = Math.min(fy, 1 - fy, fx, 1 - fx)
  if (fy === least) return 'top'
  if (1 - fy === least) return 'bottom'
  return fx === least ? 'left' : 'right'
}

export const portPoint = (box: TurnedBox, fx: number, fy: number): MapPoint =>
  rotatePt({ x: box.x + fx * box.w, y: box.y + fy * box.h }, center(box), box.rotation)

export function sideVec(box: TurnedBox, side: Side): MapPoint {
  const direction = SIDE_DIR[side]
  return rotatePt({ x: DX[direction], y: DY[direction] }, { x: 0, y: 0 }, box.rotation)
}

export function worldDir(box: TurnedBox, side: Side): Direction {
  if (!box.rotation) return SIDE_DIR[side]
  const { x, y } = sideVec(box, side)
  if (Math.abs(x) >= Math.abs(y)) return x > 0 ? 0 : 2
  return y > 0 ? 1 : 3
}

export const dist = (a: MapPoint, b: MapPoint): number => Math.hypot(b.x - a.x, b.y - a.y)
export const angleOf = (from: MapPoint, to: MapPoint): number => (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI

export function polyLength(points: readonly MapPoint[]): number {
  let length = 0
  for (let i = 1; i < points.length; i++) length += dist(points[i - 1] as MapPoint, points[i] as MapPoint)
  return length
}
