// Editing one subpath: anchors put in and taken out, the path cut, joined and its corners rounded.
import type { DrawAnchor, DrawPoint, DrawSubpath } from '../doc/types.ts'
import {
  dropHandle,
  getHandle,
  isSmoothAnchor,
  nodesEndingAt,
  type PathEnd,
  segmentsToNodes,
  setHandle,
  translateAnchor,
} from './anchors.ts'
import {
  between,
  cubicLength,
  cubicPiece,
  cubicPoint,
  distance,
  dot,
  endTangent,
  isStraight,
  minus,
  plus,
  splitCubic,
  startTangent,
  unit,
} from './cubic.ts'
import { fitSingleCubic } from './fit.ts'
import { type Segment, subpathSegments } from './path.ts'

/** Ends that are joined this near to each other become one anchor. */
const JOIN_SNAP = 0.01
const TINY = 1e-9

export function insertAnchorAt(subpath: DrawSubpath, seg: number, t: number): { sp: DrawSubpath; ni: number } {
  const segment = subpathSegments(subpath)[seg]
  if (!segment) return { sp: subpath, ni: seg }
  const [before, after] = splitCubic(segment, t)
  const nodes = [...subpath.nodes]
  const ni = seg + 1
  if (isStraight(segment)) {
    const { x, y } = before.p3
    return { sp: { ...subpath, nodes: nodes.toSpliced(ni, 0, { x, y }) }, ni }
  }
  const next = ni % nodes.length
  nodes[seg] = setHandle(nodes[seg] as DrawAnchor, 'out', before.p1)
  nodes[next] = setHandle(nodes[next] as DrawAnchor, 'in', after.p2)
  const made = setHandle(setHandle(before.p3, 'in', before.p2), 'out', after.p1)
  return { sp: { ...subpath, nodes: nodes.toSpliced(ni, 0, made) }, ni }
}
export function addMidpointAnchors(subpath: DrawSubpath): DrawSubpath {
  let made = subpath
  for (let seg = subpathSegments(subpath).length - 1; seg >= 0; seg--) made = insertAnchorAt(made, seg, 0.5).sp
  return made
}

const STEPS = 24
/** One curve in the place of two, as near to their shape as one can be. */
function mergedCurve(a: Segment, b: Segment, anchor: DrawAnchor): Segment {
  const straight = unit(minus(b.p3, a.p0))
  const t1 = startTangent(a) ?? straight
  const end = endTangent(b) ?? straight
  const points = Array.from({ length: 2 * STEPS + 1 }, (_, at) =>
    at <= STEPS ? cubicPoint(a, at / STEPS) : cubicPoint(b, (at - STEPS) / STEPS),
  )
  const before = getHandle(anchor, 'in')
  const after = getHandle(anchor, 'out')
  let parameters: number[] | undefined
  if (before && after && isSmoothAnchor(anchor)) {
    const share = distance(before, anchor) / (distance(before, anchor) + distance(after, anchor))
    parameters = points.map((_, at) => (at <= STEPS ? (share * at) / STEPS : share + ((1 - share) * (at - STEPS)) / STEPS))
  }
  return fitSingleCubic(points, t1, { x: -end.x, y: -end.y }, parameters)
}

export function removeAnchorKeepShape(subpath: DrawSubpath, at: number): DrawSubpath | undefined {
  const { closed } = subpath
  const nodes = [...subpath.nodes]
  const { length } = nodes
  if (length <= 2) return undefined
  const put = (index: number, anchor: DrawAnchor) => {
    nodes[index] = anchor
  }
  if (!closed && at === 0) put(1, dropHandle(nodes[1] as DrawAnchor, 'in'))
  else if (!closed && at === length - 1) put(at - 1, dropHandle(nodes[at - 1] as DrawAnchor, 'out'))
  else {
    const before = (at - 1 + length) % length
    const after = (at + 1) % length
    const segments = subpathSegments(subpath)
    const a = segments[before] as Segment
    const b = segments[at] as Segment
    const isPlain = isStraight(a) && isStraight(b)
    const curve = isPlain ? undefined : mergedCurve(a, b, nodes[at] as DrawAnchor)
    put(before, setHandle(nodes[before] as DrawAnchor, 'out', curve?.p1))
    put(after, setHandle(nodes[after] as DrawAnchor, 'in', curve?.p2))
  }
  return { ...subpath, nodes: nodes.toSpliced(at, 1) }
}

const validIndices = ({ nodes }: DrawSubpath, indices: readonly number[]): number[] =>
  [...new Set(indices)].filter((at) => Number.isInteger(at) && at >= 0 && at < nodes.length)

export function removeAnchorsKeepShape(subpath: DrawSubpath, indices: readonly number[]): DrawSubpath | undefined {
  let made: DrawSubpath | undefined = subpath
  for (const at of validIndices(subpath, indices).sort((a, b) => b - a)) made = made && removeAnchorKeepShape(made, at)
  return made && made.nodes.length >= 2 ? made : undefined
}

/** From one place to another, each a segment plus a part of it. On a closed subpath the way may lead past its start. */
export function extractSubpathRange(subpath: DrawSubpath, from: number, to: number): DrawSubpath | undefined {
  const segments = subpathSegments(subpath)
  if (!segments.length || to - from <= TINY) return undefined
  const pieces: Segment[] = []
  for (let at = from; at < to - TINY; ) {
    const whole = Math.floor(at + TINY)
    const start = Math.max(0, at - whole)
    const end = Math.min(1, to - whole)
    const piece = end - start > TINY ? cubicPiece(segments[whole % segments.length] as Segment, start, end) : undefined
    if (piece && cubicLength(piece) > 1e-7) pieces.push(piece)
    at = whole + 1
  }
  return pieces.length ? { closed: false, nodes: segmentsToNodes(pieces, false) } : undefined
}

export function splitSubpathAtParams(subpath: DrawSubpath, cuts: readonly { seg: number; t: number }[]): DrawSubpath[] {
  const count = subpathSegments(subpath).length
  const places = cuts
    .map(({ seg, t }) => Math.round((seg + t) * 1e9) / 1e9)
    .filter((place) => place >= 0 && place <= count)
    .map((place) => (subpath.closed && place >= count - TINY ? 0 : place))
    .filter((place) => subpath.closed || (place > TINY && place < count - TINY))
  const sorted = [...new Set(places)].sort((a, b) => a - b)
  const [first] = sorted
  if (!count || first === undefined) return [subpath]
  const marks = subpath.closed ? [...sorted, first + count] : [0, ...sorted, count]
  return marks
    .slice(0, -1)
    .map((place, at) => extractSubpathRange(subpath, place, marks[at + 1] as number))
    .filter((piece) => piece !== undefined)
}

/** The path breaks where an anchor goes. */
export function deleteAnchorsBreaking(subpath: DrawSubpath, indices: readonly number[]): DrawSubpath[] {
  const { closed, nodes } = subpath
  const gone = new Set(validIndices(subpath, indices))
  const [first] = gone
  if (first === undefined) return [subpath]
  const start = closed ? first + 1 : 0
  const runs: DrawAnchor[][] = [[]]
  for (let step = 0; step < nodes.length; step++) {
    const at = (start + step) % nodes.length
    if (gone.has(at)) runs.push([])
    else runs.at(-1)?.push(nodes[at] as DrawAnchor)
  }
  return runs
    .filter((run) => run.length >= 2)
    .map((run) => {
      const last = run.length - 1
      run[0] = dropHandle(run[0] as DrawAnchor, 'in')
      run[last] = dropHandle(run[last] as DrawAnchor, 'out')
      return { closed: false, nodes: run }
    })
}

const movedTo = (anchor: DrawAnchor, { x, y }: DrawPoint): DrawAnchor => translateAnchor(anchor, x - anchor.x, y - anchor.y)

function closeSubpath(subpath: DrawSubpath, average: boolean): DrawSubpath {
  const nodes = [...subpath.nodes]
  const last = nodes.length - 1
  let start = nodes[0] as DrawAnchor
  let end = nodes[last] as DrawAnchor
  if (average) {
    const middle = between(start, end, 0.5)
    start = movedTo(start, middle)
    end = movedTo(end, middle)
    nodes[0] = start
    nodes[last] = end
  }
  if (nodes.length > 2 && distance(start, end) <= JOIN_SNAP) {
    nodes.pop()
    nodes[0] = setHandle(start, 'in', getHandle(movedTo(end, start), 'in'))
  }
  return { closed: true, nodes }
}

export interface OpenEnd {
  subpath: DrawSubpath
  end: PathEnd
}
/** Without a second subpath the first one is closed. */
export function joinOpenSubpaths(a: OpenEnd, b: OpenEnd | undefined, average = false): DrawSubpath {
  if (!b) return closeSubpath(a.subpath, average)
  const before = nodesEndingAt(a.subpath, a.end)
  const after = nodesEndingAt(b.subpath, b.end === 'start' ? 'end' : 'start')
  let last = before.pop() as DrawAnchor
  let [next, ...rest] = after as [DrawAnchor, ...DrawAnchor[]]
  if (average) {
    const middle = between(last, next, 0.5)
    last = movedTo(last, middle)
    next = movedTo(next, middle)
  }
  if (distance(last, next) > JOIN_SNAP) return { closed: false, nodes: [...before, last, next, ...rest] }
  const merged = setHandle(last, 'out', getHandle(movedTo(next, last), 'out'))
  return { closed: false, nodes: [...before, merged, ...rest] }
}

export interface CornerRoundInfo {
  /** Between the two sides, in radians. */
  angle: number
  uIn: DrawPoint
  uOut: DrawPoint
  maxIn: number
  maxOut: number
}
export function cornerRoundInfo(subpath: DrawSubpath, at: number): CornerRoundInfo | undefined {
  const { closed, nodes } = subpath
  const anchor = nodes[at]
  if (!anchor || nodes.length < 3 || (!closed && (at === 0 || at === nodes.length - 1))) return undefined
  if (getHandle(anchor, 'in') || getHandle(anchor, 'out')) return undefined
  const segments = subpathSegments(subpath)
  const before = segments[(at - 1 + nodes.length) % nodes.length] as Segment
  const after = segments[at] as Segment
  const arrives = endTangent(before)
  const uOut = startTangent(after)
  if (!arrives || !uOut) return undefined
  const uIn = { x: -arrives.x, y: -arrives.y }
  const angle = Math.acos(Math.max(-1, Math.min(1, dot(uIn, uOut))))
  if (angle > Math.PI - 0.001 || angle < 0.001) return undefined
  return { angle, uIn, uOut, maxIn: cubicLength(before), maxOut: cubicLength(after) }
}
export const cornerTangentDistance = ({ angle }: CornerRoundInfo, radius: number): number => radius / Math.tan(angle / 2)
export const maxCornerRadius = ({ angle, maxIn, maxOut }: CornerRoundInfo, shareIn = 1, shareOut = 1): number =>
  Math.min(maxIn * shareIn, maxOut * shareOut) * Math.tan(angle / 2)

export function roundSubpathCorners(subpath: DrawSubpath, indices: readonly number[], radius: number): DrawSubpath {
  if (!(radius > 0)) return subpath
  const corners = new Map<number, CornerRoundInfo>()
  for (const at of validIndices(subpath, indices)) {
    const info = cornerRoundInfo(subpath, at)
    if (info) corners.set(at, info)
  }
  if (!corners.size) return subpath
  const { length } = subpath.nodes
  const nodes = subpath.nodes.flatMap((anchor, at): DrawAnchor[] => {
    const info = corners.get(at)
    if (!info) return [anchor]
    // Two rounded corners share the side between them.
    const shareIn = corners.has((at - 1 + length) % length) ? 0.5 : 1
    const shareOut = corners.has((at + 1) % length) ? 0.5 : 1
    const r = Math.min(radius, maxCornerRadius(info, shareIn, shareOut))
    if (r <= 1e-6) return [anchor]
    const away = cornerTangentDistance(info, r)
    const handle = (4 / 3) * Math.tan((Math.PI - info.angle) / 4) * r
    const start = plus(anchor, info.uIn, away)
    const end = plus(anchor, info.uOut, away)
    return [setHandle(start, 'out', plus(start, info.uIn, -handle)), setHandle(end, 'in', plus(end, info.uOut, -handle))]
  })
  return { ...subpath, nodes }
}

function distanceToChord(point: DrawPoint, from: DrawPoint, to: DrawPoint): number {
  const way = minus(to, from)
  const long = dot(way, way)
  if (long < TINY * TINY) return distance(point, from)
  return distance(point, plus(from, way, Math.max(0, Math.min(1, dot(minus(point, from), way) / long))))
}
/** Leaves out the points that the others tell well enough. */
export function simplifyPolyline<Point extends DrawPoint>(points: readonly Point[], tolerance = 1): Point[] {
  if (points.length <= 2) return [...points]
  const stays = new Set([0, points.length - 1])
  const open: [number, number][] = [[0, points.length - 1]]
  for (let range = open.pop(); range; range = open.pop()) {
    const [first, last] = range
    let farthest = 0
    let index = -1
    for (let at = first + 1; at < last; at++) {
      const away = distanceToChord(points[at] as Point, points[first] as Point, points[last] as Point)
      if (away <= farthest) continue
      farthest = away
      index = at
    }
    if (index < 0 || farthest <= tolerance) continue
    stays.add(index)
    open.push([first, index], [index, last])
  }
  return points.filter((_, at) => stays.has(at))
}
