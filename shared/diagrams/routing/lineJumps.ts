// Where two lines cross, the later one hops over the earlier.
import { dist } from '../boxes.ts'
import type { MapPoint, Routing } from '../types.ts'
import { buildLinePath, segmentCrossing } from './lines.ts'

export interface JumpingLine {
  points: readonly MapPoint[]
  routing: Routing
  cornerRadius: number
}

interface Segment {
  line: number
  at: number
  a: MapPoint
  b: MapPoint
  left: number
  right: number
  top: number
  bottom: number
}

/** The new paths of the lines that hop, by their place in the list. Curves neither hop nor are hopped over. */
export function jumpLines(lines: readonly JumpingLine[], radius: number): Map<number, string> {
  const segments = lines.flatMap((line, k) => (line.routing === 'curved' ? [] : segmentsOf(line.points, k)))
  segments.sort((p, q) => p.left - q.left)
  const hops = new Map<number, Map<number, number[]>>()
  // Sweep from left to right: only segments whose spans overlap can cross.
  let open: Segment[] = []
  for (const segment of segments) {
    open = open.filter((other) => other.right >= segment.left)
    for (const other of open) {
      if (other.line === segment.line || other.bottom < segment.top || other.top > segment.bottom) continue
      const [later, earlier] = other.line > segment.line ? [other, segment] : [segment, other]
      const crossing = segmentCrossing(later.a, later.b, earlier.a, earlier.b)
      if (!crossing) continue
      const ofLine = hops.get(later.line) ?? new Map<number, number[]>()
      hops.set(later.line, ofLine)
      ofLine.set(later.at, [...(ofLine.get(later.at) ?? []), dist(later.a, crossing)])
    }
    open.push(segment)
  }
  const paths = new Map<number, string>()
  for (const [k, found] of hops) {
    const { points, routing, cornerRadius } = lines[k] as JumpingLine
    const corner = routing === 'orthogonal' ? cornerRadius : 0
    const kept = new Map<number, number[]>()
    for (const [at, distances] of found) {
      const length = dist(points[at] as MapPoint, points[at + 1] as MapPoint)
      const places = roomFor(distances, length, radius, corner)
      if (places.length) kept.set(at, places)
    }
    if (kept.size) paths.set(k, buildLinePath(points, corner, kept, radius))
  }
  return paths
}

/** Hops too near to a corner or to each other would make the path run backwards. */
function roomFor(distances: number[], length: number, radius: number, corner: number): number[] {
  const places: number[] = []
  const end = radius + corner
  for (const s of distances.sort((p, q) => p - q)) {
    const before = places.at(-1)
    if (s >= end && s <= length - end && (before === undefined || s - before >= 2 * radius)) places.push(s)
  }
  return places
}

function segmentsOf(points: readonly MapPoint[], line: number): Segment[] {
  return points.slice(1).map((b, at) => {
    const a = points[at] as MapPoint
    return {
      line,
      at,
      a,
      b,
      left: Math.min(a.x, b.x),
      right: Math.max(a.x, b.x),
      top: Math.min(a.y, b.y),
      bottom: Math.max(a.y, b.y),
    }
  })
}
