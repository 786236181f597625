// The rules for single anchors and their handles: every tool that edits paths works through these.
import type { DrawAnchor, DrawPoint, DrawSubpath } from '../doc/types.ts'
import { between, distance, dot, isNothing, isStraight, lengthOf, minus, plus, unit } from './cubic.ts'
import type { Segment } from './path.ts'

/** A handle that is no farther from its anchor bends nothing, and is not stored. */
export const HANDLE_EPSILON = 1e-6
export type HandleSide = 'in' | 'out'
export type PathEnd = 'start' | 'end'

const otherSide = (side: HandleSide): HandleSide => (side === 'in' ? 'out' : 'in')

export function getHandle({ y, inX, inY, outX, outY }: DrawAnchor, side: HandleSide): DrawPoint | undefined {
  if (side === 'in') return inX === undefined ? undefined : { x: inX, y: inY ?? y }
  return outX === undefined ? undefined : { x: outX, y: outY ?? y }
}

function withHandles({ x, y }: DrawPoint, before: DrawPoint | undefined, after: DrawPoint | undefined): DrawAnchor {
  const counts = (handle: DrawPoint | undefined): handle is DrawPoint => !!handle && distance(handle, { x, y }) > HANDLE_EPSILON
  return {
    x,
    y,
    ...(counts(before) && { inX: before.x, inY: before.y }),
    ...(counts(after) && { outX: after.x, outY: after.y }),
  }
}
export const setHandle = (anchor: DrawAnchor, side: HandleSide, point: DrawPoint | undefined): DrawAnchor =>
  side === 'in' ? withHandles(anchor, point, getHandle(anchor, 'out')) : withHandles(anchor, getHandle(anchor, 'in'), point)

export function dropHandle(anchor: DrawAnchor, side: HandleSide): DrawAnchor {
  const { inX, inY, outX, outY, ...rest } = anchor
  if (side === 'in') return outX === undefined ? rest : { ...rest, outX, outY }
  return inX === undefined ? rest : { ...rest, inX, inY }
}
export const stripHandles = ({ x, y }: DrawAnchor): DrawAnchor => ({ x, y })

export function isSmoothAnchor(anchor: DrawAnchor, tolerance = 2): boolean {
  const before = getHandle(anchor, 'in')
  const after = getHandle(anchor, 'out')
  if (!before || !after) return false
  return dot(unit(minus(before, anchor)), unit(minus(after, anchor))) <= -Math.cos((tolerance * Math.PI) / 180)
}

export function translateAnchor({ x, y, inX, inY, outX, outY }: DrawAnchor, dx: number, dy: number): DrawAnchor {
  return {
    x: x + dx,
    y: y + dy,
    ...(inX !== undefined && { inX: inX + dx, inY: (inY ?? y) + dy }),
    ...(outX !== undefined && { outX: outX + dx, outY: (outY ?? y) + dy }),
  }
}

/** Moves a handle, and the opposite one with it: as its mirror image, or only turned to stay in line. */
export function setHandleLinked(anchor: DrawAnchor, side: HandleSide, point: DrawPoint, mode: 'free' | 'mirror' | 'smooth'): DrawAnchor {
  const made = setHandle(anchor, side, point)
  if (mode === 'free' || distance(point, anchor) <= HANDLE_EPSILON) return made
  const opposite = otherSide(side)
  if (mode === 'mirror') return setHandle(made, opposite, { x: 2 * anchor.x - point.x, y: 2 * anchor.y - point.y })
  const other = getHandle(anchor, opposite)
  if (!other) return made
  return setHandle(made, opposite, plus(anchor, unit(minus(anchor, point)), distance(other, anchor)))
}

const isOpenEnd = ({ closed, nodes }: DrawSubpath, at: number): boolean => !closed && (at === 0 || at === nodes.length - 1)
function neighbours({ nodes }: DrawSubpath, at: number): { before: DrawAnchor; after: DrawAnchor } {
  const { length } = nodes
  return { before: nodes[(at - 1 + length) % length] as DrawAnchor, after: nodes[(at + 1) % length] as DrawAnchor }
}
/** Handles along the line between the neighbours, each a third as long as the way to its side. */
function smoothed({ x, y }: DrawPoint, before: DrawPoint, after: DrawPoint): DrawAnchor {
  const way = unit(minus(after, before))
  const back = distance({ x, y }, before) / 3
  const on = distance({ x, y }, after) / 3
  return { x, y, inX: x - way.x * back, inY: y - way.y * back, outX: x + way.x * on, outY: y + way.y * on }
}

export function autoSmoothHandles(subpath: DrawSubpath, at: number): DrawAnchor {
  const anchor = subpath.nodes[at] as DrawAnchor
  if ((!subpath.closed && subpath.nodes.length < 3) || isOpenEnd(subpath, at)) return anchor
  const { before, after } = neighbours(subpath, at)
  return smoothed(anchor, before, after)
}
export const toCornerAnchor = (subpath: DrawSubpath, at: number): DrawAnchor => stripHandles(subpath.nodes[at] as DrawAnchor)
export function toSmoothAnchor(subpath: DrawSubpath, at: number): DrawAnchor {
  const anchor = subpath.nodes[at] as DrawAnchor
  if (isSmoothAnchor(anchor)) return anchor
  if (!isOpenEnd(subpath, at)) {
    const made = autoSmoothHandles(subpath, at)
    if (made.inX !== undefined) return made
  }
  const { length } = subpath.nodes
  if (length < 2) return anchor
  const isFirst = at === 0
  const neighbour = subpath.nodes[isFirst ? 1 : length - 2] as DrawAnchor
  return setHandle(anchor, isFirst ? 'out' : 'in', between(anchor, neighbour, 1 / 3))
}

export const reverseNodes = (nodes: readonly DrawAnchor[]): DrawAnchor[] =>
  nodes
    .map(({ x, y, inX, inY, outX, outY }) => ({
      x,
      y,
      ...(outX !== undefined && { inX: outX, inY: outY ?? y }),
      ...(inX !== undefined && { outX: inX, outY: inY ?? y }),
    }))
    .reverse()
/** The named end comes last. */
export const nodesEndingAt = ({ nodes }: DrawSubpath, end: PathEnd): DrawAnchor[] => (end === 'end' ? [...nodes] : reverseNodes(nodes))

export function averagePoint(points: readonly DrawPoint[]): DrawPoint {
  const sum = points.reduce((all, point) => plus(all, point), { x: 0, y: 0 })
  const count = Math.max(1, points.length)
  return { x: sum.x / count, y: sum.y / count }
}
export function averageOnAxis(point: DrawPoint, average: DrawPoint, axis: string): DrawPoint {
  if (axis === 'horizontal') return { x: point.x, y: average.y }
  return axis === 'vertical' ? { x: average.x, y: point.y } : average
}

/** The curve at t comes to lie on the target; the handle that is nearer moves more. */
export function bendSegmentThrough(segment: Segment, t: number, target: DrawPoint): Segment {
  const s = Math.min(0.98, Math.max(0.02, t))
  const r = 1 - s
  const first = 3 * s * r * r
  const second = 3 * s * s * r
  const { p0, p1, p2, p3 } = segment
  const onCurve = {
    x: r ** 3 * p0.x + first * p1.x + second * p2.x + s ** 3 * p3.x,
    y: r ** 3 * p0.y + first * p1.y + second * p2.y + s ** 3 * p3.y,
  }
  const way = minus(target, onCurve)
  const share = 1 / (first * r + second * s)
  return { p0, p1: plus(p1, way, r * share), p2: plus(p2, way, s * share), p3 }
}
export function applySegmentHandles(subpath: DrawSubpath, at: number, { p1, p2 }: Segment): DrawSubpath {
  const next = (at + 1) % subpath.nodes.length
  const nodes = [...subpath.nodes]
  nodes[at] = setHandle(nodes[at] as DrawAnchor, 'out', p1)
  nodes[next] = setHandle(nodes[next] as DrawAnchor, 'in', p2)
  return { ...subpath, nodes }
}

export function segmentsToNodes(segments: readonly Segment[], closed: boolean): DrawAnchor[] {
  const [first] = segments
  if (!first) return []
  const nodes: DrawAnchor[] = [{ x: first.p0.x, y: first.p0.y }]
  for (const segment of segments) {
    const { p1, p2, p3 } = segment
    let made: DrawAnchor = { x: p3.x, y: p3.y }
    if (!isStraight(segment)) {
      nodes[nodes.length - 1] = setHandle(nodes.at(-1) as DrawAnchor, 'out', p1)
      made = setHandle(made, 'in', p2)
    }
    nodes.push(made)
  }
  if (!closed || nodes.length < 2) return nodes
  const handle = getHandle(nodes.pop() as DrawAnchor, 'in')
  if (handle) nodes[0] = setHandle(nodes[0] as DrawAnchor, 'in', handle)
  return nodes
}

/** Points that were clicked one after the other, as a path that bends gently through all but the corners. */
export function smoothThroughPoints(points: readonly (DrawPoint & { corner?: boolean })[], closed: boolean): DrawAnchor[] {
  const { length } = points
  const bare = points.map(({ x, y }) => ({ x, y }))
  const nodes = points.map((point, at): DrawAnchor => {
    const isEnd = !closed && (at === 0 || at === length - 1)
    if (point.corner || isEnd || length < 3) return { x: point.x, y: point.y }
    return smoothed(point, bare[(at - 1 + length) % length] as DrawPoint, bare[(at + 1) % length] as DrawPoint)
  })
  if (closed || length < 3) return nodes
  const second = getHandle(nodes[1] as DrawAnchor, 'in')
  const lastButOne = getHandle(nodes[length - 2] as DrawAnchor, 'out')
  if (second) nodes[0] = setHandle(nodes[0] as DrawAnchor, 'out', between(nodes[0] as DrawAnchor, second, 0.5))
  if (lastButOne)
    nodes[length - 1] = setHandle(nodes[length - 1] as DrawAnchor, 'in', between(nodes[length - 1] as DrawAnchor, lastButOne, 0.5))
  return nodes
}

/** 180 where the path goes straight on, less at a corner. */
export function anchorTurnAngle(subpath: DrawSubpath, at: number): number {
  if (isOpenEnd(subpath, at) || subpath.nodes.length < 2) return 180
  const anchor = subpath.nodes[at] as DrawAnchor
  const { before, after } = neighbours(subpath, at)
  const towards = (side: HandleSide, neighbour: DrawAnchor) => {
    const handle = getHandle(anchor, side)
    const way = handle ? minus(handle, anchor) : { x: 0, y: 0 }
    return unit(lengthOf(way) > 1e-9 ? way : minus(neighbour, anchor))
  }
  const one = towards('in', before)
  const other = towards('out', after)
  if (isNothing(one) || isNothing(other)) return 180
  return (Math.acos(Math.max(-1, Math.min(1, dot(one, other)))) * 180) / Math.PI
}
