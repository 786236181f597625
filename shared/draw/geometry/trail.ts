// What a trail of the pointer does to a line: it rubs out what lies under it, or calms it.
import type { DrawAnchor, DrawPoint, DrawSubpath } from '../doc/types.ts'
import { getHandle, setHandle } from './anchors.ts'
import { cubicLength, cubicPoint, distance, dot, minus, plus } from './cubic.ts'
import { refitNodeRun } from './fit.ts'
import { type Segment, subpathSegments } from './path.ts'
import { extractSubpathRange } from './subpaths.ts'

function distanceToEdge(point: DrawPoint, from: DrawPoint, to: DrawPoint): number {
  const way = minus(to, from)
  const long = dot(way, way)
  if (long < 1e-18) return distance(point, from)
  return distance(point, plus(from, way, Math.max(0, Math.min(1, dot(minus(point, from), way) / long))))
}
export function distanceToPolyline(point: DrawPoint, points: readonly DrawPoint[]): number {
  const [first] = points
  if (!first) return Infinity
  let least = distance(point, first)
  for (let at = 1; at < points.length; at++)
    least = Math.min(least, distanceToEdge(point, points[at - 1] as DrawPoint, points[at] as DrawPoint))
  return least
}

/** Only the pieces of the trail that come near a curve are looked at: the trail grows with every move. */
function trailNear({ p0, p1, p2, p3 }: Segment, trail: readonly DrawPoint[], radius: number): readonly DrawPoint[][] {
  const left = Math.min(p0.x, p1.x, p2.x, p3.x) - radius
  const right = Math.max(p0.x, p1.x, p2.x, p3.x) + radius
  const top = Math.min(p0.y, p1.y, p2.y, p3.y) - radius
  const bottom = Math.max(p0.y, p1.y, p2.y, p3.y) + radius
  const near: DrawPoint[][] = []
  for (let at = 0; at < Math.max(1, trail.length - 1); at++) {
    const a = trail[at]
    const b = trail[at + 1] ?? a
    if (!a || !b) break
    const isBeside = Math.max(a.x, b.x) < left || Math.min(a.x, b.x) > right
    if (!isBeside && Math.max(a.y, b.y) >= top && Math.min(a.y, b.y) <= bottom) near.push([a, b])
  }
  return near
}
const isUnder = (point: DrawPoint, near: readonly DrawPoint[][], radius: number): boolean =>
  near.some(([a, b]) => distanceToEdge(point, a as DrawPoint, b as DrawPoint) <= radius)

const MOST_SAMPLES = 400
interface Sample {
  place: number
  under: boolean
}
/** The same subpath, alone, where the trail does not touch it. */
export function eraseUnderTrail(subpath: DrawSubpath, trail: readonly DrawPoint[], radius: number): DrawSubpath[] {
  const segments = subpathSegments(subpath)
  const nearby = segments.map((segment) => trailNear(segment, trail, radius))
  if (!segments.length || nearby.every((near) => !near.length)) return [subpath]
  const underAt = (place: number): boolean => {
    const seg = Math.min(segments.length - 1, Math.floor(place))
    return isUnder(cubicPoint(segments[seg] as Segment, place - seg), nearby[seg] as DrawPoint[][], radius)
  }
  const samples: Sample[] = []
  segments.forEach((segment, seg) => {
    const count = nearby[seg]?.length ? Math.max(8, Math.min(MOST_SAMPLES, Math.ceil((3 * cubicLength(segment)) / radius))) : 1
    for (let step = 0; step < count; step++) samples.push({ place: seg + step / count, under: underAt(seg + step / count) })
  })
  samples.push({ place: segments.length, under: underAt(segments.length) })
  if (!samples.some(({ under }) => under)) return [subpath]
  const borderBetween = (a: Sample, b: Sample): number => {
    let low = a.place
    let high = b.place
    for (let step = 0; step < 24; step++) {
      const middle = (low + high) / 2
      if (underAt(middle) === a.under) low = middle
      else high = middle
    }
    return (low + high) / 2
  }
  const kept: [from: number, to: number][] = []
  let from = samples[0]?.under ? undefined : 0
  for (let at = 1; at < samples.length; at++) {
    const before = samples[at - 1] as Sample
    const here = samples[at] as Sample
    if (before.under === here.under) continue
    const border = borderBetween(before, here)
    if (here.under && from !== undefined) kept.push([from, border])
    from = here.under ? undefined : border
  }
  if (from !== undefined) kept.push([from, segments.length])
  const first = kept[0]
  const last = kept.at(-1)
  // The start of a closed line is no end: what goes on past it stays in one piece.
  if (subpath.closed && first && last && first !== last && first[0] === 0 && last[1] === segments.length) {
    kept.shift()
    last[1] += first[1]
  }
  return kept.map(([start, end]) => extractSubpathRange(subpath, start, end)).filter((piece) => piece !== undefined)
}

const TOUCH_STEPS = 8
interface Strength {
  tolerance: number
  passes: number
}
export function smoothUnderTrail(
  subpath: DrawSubpath,
  trail: readonly DrawPoint[],
  radius: number,
  { passes, tolerance }: Strength,
): DrawSubpath {
  const { closed, nodes } = subpath
  const touched = subpathSegments(subpath).map((segment) => {
    const near = trailNear(segment, trail, radius)
    if (!near.length) return false
    return Array.from({ length: TOUCH_STEPS + 1 }, (_, at) => cubicPoint(segment, at / TOUCH_STEPS)).some((point) =>
      isUnder(point, near, radius),
    )
  })
  if (!touched.includes(true)) return subpath
  const range = (flags: readonly boolean[]) => ({ from: flags.indexOf(true), to: flags.lastIndexOf(true) + 1 })
  if (!closed) return { ...subpath, nodes: refitNodeRun(nodes, range(touched), tolerance, passes) }
  const start = (touched.indexOf(false) + 1) % nodes.length
  const turned = [...nodes.slice(start), ...nodes.slice(0, start)]
  const flags = [...touched.slice(start), ...touched.slice(0, start)]
  const made = [...refitNodeRun([...turned, turned[0] as DrawAnchor], range(flags), tolerance, passes)]
  const last = made.pop() as DrawAnchor
  const [first, ...rest] = made
  return first && rest.length ? { closed, nodes: [setHandle(first, 'in', getHandle(last, 'in')), ...rest] } : subpath
}
