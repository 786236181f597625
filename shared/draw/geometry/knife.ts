// Cutting a closed shape along a line that the hand has drawn: each piece becomes a path of its own, with the holes that lie in it.
import type { DrawPath, DrawPoint, DrawSubpath } from '../doc/types.ts'
import { segmentsToNodes } from './anchors.ts'
import { between, cubicLength, cubicPoint, distance, splitCubic } from './cubic.ts'
import { nearestPointOnSegment, segmentLineCrossings } from './nearest.ts'
import { flattened, pointInPolygons, type Segment, subpathSegments } from './path.ts'

/** A closed line: the last curve ends where the first begins. */
type Contour = readonly Segment[]
/** One filled area: its outer line, then its holes. */
interface Region {
  contours: Contour[]
  isWhole: boolean
}
const TINY = 1e-9
const SAMPLES = 12

export const sampleSegments = (contour: Contour): DrawPoint[] =>
  contour.flatMap((segment) => Array.from({ length: SAMPLES }, (_, at) => cubicPoint(segment, at / SAMPLES)))
export function sampledSignedArea(contour: Contour): number {
  const points = sampleSegments(contour)
  return points.reduce((sum, { x, y }, at) => {
    const next = points[(at + 1) % points.length] as DrawPoint
    return sum + (x * next.y - next.x * y) / 2
  }, 0)
}
const holds = (contour: Contour, point: DrawPoint | undefined): boolean =>
  point !== undefined && pointInPolygons([sampleSegments(contour)], point, 'evenodd')

export function nestContours(contours: readonly Contour[]): Contour[][] {
  const firsts = contours.map((contour) => contour[0]?.p0)
  const depths = contours.map((_, at) => contours.filter((other, which) => which !== at && holds(other, firsts[at])).length)
  const regions = new Map<Contour, Contour[]>()
  contours.forEach((contour, at) => {
    if ((depths[at] as number) % 2 === 0) regions.set(contour, [contour])
  })
  const outers = [...regions.keys()].map((contour) => ({ contour, area: Math.abs(sampledSignedArea(contour)) }))
  outers.sort((a, b) => a.area - b.area)
  contours.forEach((contour, at) => {
    if ((depths[at] as number) % 2 === 0) return
    const around = outers.find((outer) => holds(outer.contour, firsts[at]))
    if (around) regions.get(around.contour)?.push(contour)
    else regions.set(contour, [contour])
  })
  return [...regions.values()]
}

interface PlaceOnList {
  seg: number
  t: number
  dist: number
}
export function nearestOnSegmentList(contour: Contour, point: DrawPoint): PlaceOnList {
  let best: PlaceOnList = { seg: 0, t: 0, dist: Infinity }
  contour.forEach((segment, seg) => {
    const { dist, t } = nearestPointOnSegment(segment, point)
    if (dist < best.dist) best = { seg, t, dist }
  })
  return best
}
const real = (segments: readonly Segment[]): Segment[] => segments.filter((segment) => cubicLength(segment) > TINY)
const halves = (segment: Segment, t: number): [Segment[], Segment[]] => {
  if (t <= TINY) return [[], [segment]]
  if (t >= 1 - TINY) return [[segment], []]
  const [before, after] = splitCubic(segment, t)
  return [[before], [after]]
}
/** The same closed line, begun at another place. */
function contourFromPoint(contour: Contour, { seg, t }: PlaceOnList): Segment[] {
  const [before, after] = halves(contour[seg] as Segment, t)
  return real([...after, ...contour.slice(seg + 1), ...contour.slice(0, seg), ...before])
}
function splitSegmentList(contour: Contour, { seg, t }: PlaceOnList): [Segment[], Segment[]] {
  const [before, after] = halves(contour[seg] as Segment, t)
  return [real([...contour.slice(0, seg), ...before]), real([...after, ...contour.slice(seg + 1)])]
}
const reversed = (segments: readonly Segment[]): Segment[] =>
  segments.map(({ p0, p1, p2, p3 }) => ({ p0: p3, p1: p2, p2: p1, p3: p0 })).reverse()
const polylineSegments = (points: readonly DrawPoint[]): Segment[] =>
  points.slice(1).flatMap((to, at) => {
    const from = points[at] as DrawPoint
    return distance(from, to) > TINY ? [{ p0: from, p1: from, p2: to, p3: to }] : []
  })
function polylinePortion(points: readonly DrawPoint[], from: number, to: number): DrawPoint[] {
  const pointAt = (place: number) => {
    const edge = Math.max(0, Math.min(points.length - 2, Math.floor(place)))
    return between(points[edge] as DrawPoint, points[edge + 1] as DrawPoint, place - edge)
  }
  return [pointAt(from), ...points.filter((_, at) => at > from && at < to), pointAt(to)]
}

interface Crossing {
  /** On the cut: an edge, and a part of it. */
  along: number
  point: DrawPoint
}
function crossingsOf(contours: readonly Contour[], cut: readonly DrawPoint[]): Crossing[] {
  const all = contours.flatMap((contour) =>
    contour.flatMap((segment) =>
      cut
        .slice(1)
        .flatMap((to, edge) =>
          segmentLineCrossings(segment, cut[edge] as DrawPoint, to).map(({ point, u }) => ({ along: edge + u, point })),
        ),
    ),
  )
  all.sort((a, b) => a.along - b.along)
  const kept: Crossing[] = []
  for (const crossing of all) if (crossing.along - (kept.at(-1)?.along ?? -1) >= 1e-6) kept.push(crossing)
  return kept
}

/** The regions that one stretch of the knife leaves of a region, or nothing where it does not part it. */
function cutRegion(region: Region, from: DrawPoint, to: DrawPoint, cut: readonly Segment[], reach: number): Region[] | undefined {
  const { contours } = region
  const nearestContour = (point: DrawPoint) => {
    const found = contours.map((contour, at) => ({ at, ...nearestOnSegmentList(contour, point) })).sort((a, b) => a.dist - b.dist)[0]
    return found && found.dist <= reach ? found : undefined
  }
  const start = nearestContour(from)
  const end = nearestContour(to)
  if (!start || !end || !cut.length) return undefined
  const back = reversed(cut)
  const others = contours.filter((_, at) => at !== start.at && at !== end.at)
  const one = contourFromPoint(contours[start.at] as Contour, start)
  if (start.at !== end.at) {
    let other = contourFromPoint(contours[end.at] as Contour, end)
    if (!one.length || !other.length) return undefined
    if (Math.sign(sampledSignedArea(one)) === Math.sign(sampledSignedArea(other))) other = reversed(other)
    const joined = [...one, ...cut, ...other, ...back]
    const opensOuter = start.at === 0 || end.at === 0
    return [{ contours: opensOuter ? [joined, ...others] : [...others, joined], isWhole: false }]
  }
  const [first, second] = splitSegmentList(one, nearestOnSegmentList(one, to))
  if (!first.length || !second.length) return undefined
  const a = [...first, ...back]
  const b = [...second, ...cut]
  if (start.at === 0) {
    const inA = others.filter((hole) => holds(a, hole[0]?.p0))
    return [
      { contours: [a, ...inA], isWhole: false },
      { contours: [b, ...others.filter((hole) => !inA.includes(hole))], isWhole: false },
    ]
  }
  const [large, small] = Math.abs(sampledSignedArea(a)) >= Math.abs(sampledSignedArea(b)) ? [a, b] : [b, a]
  const outer = others[0] as Contour
  const holes = others.slice(1)
  const inSmall = holes.filter((hole) => holds(small, hole[0]?.p0))
  return [
    { contours: [outer, ...holes.filter((hole) => !inSmall.includes(hole)), large], isWhole: false },
    { contours: [small, ...inSmall], isWhole: false },
  ]
}

/** Nothing when the line parts nothing. What it leaves alone comes first, as one path. */
export function knifeDividePath(path: DrawPath, cut: readonly DrawPoint[]): DrawPath[] | undefined {
  const { fillRule, subpaths } = path
  if (cut.length < 2 || !subpaths.length || subpaths.some(({ closed, nodes }) => !closed || nodes.length < 2)) return undefined
  const contours = subpaths.map((subpath) => real(subpathSegments(subpath))).filter((contour) => contour.length)
  const crossings = crossingsOf(contours, cut)
  if (crossings.length < 2) return undefined
  const rings = flattened(path)
  const largest = Math.max(1, ...contours.flatMap((contour) => contour.flatMap(({ p0 }) => [Math.abs(p0.x), Math.abs(p0.y)])))
  const reach = 100 * (1e-6 * largest + 1e-6)
  let regions: Region[] = nestContours(contours).map((own) => ({ contours: own, isWhole: true }))
  crossings.slice(1).forEach((to, at) => {
    const from = crossings[at] as Crossing
    const points = polylinePortion(cut, from.along, to.along)
    const probe = points.length > 2 ? points[points.length >> 1] : between(points[0] as DrawPoint, points[1] as DrawPoint, 0.5)
    if (!probe || !pointInPolygons(rings, probe, fillRule)) return
    const stretch = polylineSegments([from.point, ...points.slice(1, -1), to.point])
    for (const region of regions) {
      const pieces = cutRegion(region, from.point, to.point, stretch, reach)
      if (!pieces) continue
      regions = regions.flatMap((one) => (one === region ? pieces : [one]))
      return
    }
  })
  const cutOnes = regions.filter(({ isWhole }) => !isWhole)
  if (!cutOnes.length) return undefined
  const whole = regions.filter(({ isWhole }) => isWhole).flatMap((region) => region.contours)
  const pathOf = (own: readonly Contour[]): DrawPath => {
    const made = own.map((contour): DrawSubpath => ({ closed: true, nodes: segmentsToNodes(contour, true) }))
    return { subpaths: made.filter(({ nodes }) => nodes.length >= 2), ...(fillRule && { fillRule }) }
  }
  return [...(whole.length ? [pathOf(whole)] : []), ...cutOnes.map((region) => pathOf(region.contours))].filter(
    (made) => made.subpaths.length,
  )
}
