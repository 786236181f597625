/// <reference path="./clipper.d.ts" />
// Filled areas united, cut out of each other and overlapped. This is the only place that knows the library underneath; results are paths
// of straight segments.
import clipper from 'clipper-lib'
import type { DrawPath, DrawPoint } from '../doc/types.ts'
import { pathBounds, type Segment, subpathSegments } from '../geometry/path.ts'

export type BooleanPathOp = 'union' | 'intersect' | 'subtract' | 'exclude'
type Ring = { X: number; Y: number }[]

const { Clipper, ClipType, PolyFillType, PolyType } = clipper
/** The library counts in whole numbers. */
const UNITS = 1000
const DEFAULT_TOLERANCE = 0.25
const MOST_PIECES = 200

/** A quarter of a unit, and less on small shapes: an icon's circle would get visible corners. */
export function booleanTolerance(paths: readonly DrawPath[]): number {
  const sides = paths.flatMap((path) => {
    const box = pathBounds(path)
    return box ? [box.w, box.h] : []
  })
  return Math.max(1 / UNITS, Math.min(DEFAULT_TOLERANCE, Math.max(0, ...sides) / 2000))
}

/** The most that a curve in so many straight pieces lies off is its sharpest bend over the square of their number. */
function piecesOf({ p0, p1, p2, p3 }: Segment, tolerance: number): number {
  const bend = Math.max(
    Math.hypot(p0.x - 2 * p1.x + p2.x, p0.y - 2 * p1.y + p2.y),
    Math.hypot(p1.x - 2 * p2.x + p3.x, p1.y - 2 * p2.y + p3.y),
  )
  return Math.max(1, Math.min(MOST_PIECES, Math.ceil(Math.sqrt((0.75 * bend) / tolerance))))
}
/** A fill closes what is open. */
export function flattenPathToPolygons({ subpaths }: DrawPath, tolerance: number): DrawPoint[][] {
  return subpaths
    .map((subpath) => {
      const points: DrawPoint[] = []
      for (const segment of subpathSegments({ ...subpath, closed: true })) {
        const { p0, p1, p2, p3 } = segment
        const pieces = piecesOf(segment, tolerance)
        for (let piece = 0; piece < pieces; piece++) {
          const t = piece / pieces
          const s = 1 - t
          points.push({
            x: s * s * s * p0.x + 3 * s * s * t * p1.x + 3 * s * t * t * p2.x + t * t * t * p3.x,
            y: s * s * s * p0.y + 3 * s * s * t * p1.y + 3 * s * t * t * p2.y + t * t * t * p3.y,
          })
        }
      }
      return points
    })
    .filter((points) => points.length > 2)
}
const ringsOf = (path: DrawPath, tolerance: number): Ring[] =>
  flattenPathToPolygons(path, tolerance).map((points) => points.map(({ x, y }) => ({ X: Math.round(x * UNITS), Y: Math.round(y * UNITS) })))

interface Area {
  rings: readonly Ring[]
  isEvenOdd: boolean
}
const fillOf = ({ isEvenOdd }: Area): number => (isEvenOdd ? PolyFillType.pftEvenOdd : PolyFillType.pftNonZero)
function execute(operation: number, subjects: Area, clips?: Area): Ring[] {
  const engine = new Clipper()
  engine.AddPaths(subjects.rings, PolyType.ptSubject, true)
  if (clips) engine.AddPaths(clips.rings, PolyType.ptClip, true)
  const solution: Ring[] = []
  engine.Execute(operation, solution, fillOf(subjects), fillOf(clips ?? subjects))
  return solution
}
/** Without crossings, its holes winding against what is around them: from here on all follow one rule. */
const resolved = (path: DrawPath, tolerance: number): Ring[] =>
  execute(ClipType.ctUnion, { rings: ringsOf(path, tolerance), isEvenOdd: path.fillRule === 'evenodd' })
const plain = (rings: readonly Ring[]): Area => ({ rings, isEvenOdd: false })

function pathOf(rings: readonly Ring[], fillRule?: 'evenodd'): DrawPath {
  const subpaths = rings
    .filter((ring) => ring.length > 2)
    .map((ring) => ({ closed: true, nodes: ring.map(({ X, Y }) => ({ x: X / UNITS, y: Y / UNITS })) }))
  return fillRule ? { subpaths, fillRule } : { subpaths }
}

/** The first one is what the others are taken from. Without subpaths nothing is left. */
export function combineAllPaths(paths: readonly DrawPath[], operation: BooleanPathOp, tolerance = DEFAULT_TOLERANCE): DrawPath {
  const [first = [], ...others] = paths.map((path) => resolved(path, tolerance))
  switch (operation) {
    case 'union':
      return pathOf(execute(ClipType.ctUnion, plain([first, ...others].flat())))
    case 'subtract':
      return pathOf(execute(ClipType.ctDifference, plain(first), plain(others.flat())))
    case 'intersect':
      return pathOf(others.reduce((left, next) => execute(ClipType.ctIntersection, plain(left), plain(next)), first))
    case 'exclude':
      return pathOf(execute(ClipType.ctUnion, { rings: [first, ...others].flat(), isEvenOdd: true }), 'evenodd')
    default:
      return { subpaths: [] }
  }
}
export const combinePaths = (a: DrawPath, b: DrawPath, operation: BooleanPathOp, tolerance?: number): DrawPath =>
  combineAllPaths([a, b], operation, tolerance)
