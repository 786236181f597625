// The path of a shape as points of PowerPoint, which draws no arcs from end to end: they become curves.
import { outlinePath, stepsOf } from '../../../shared/slides/outline.ts'
import type { Outline } from '../../../shared/slides/types.ts'

type Point = readonly [x: number, y: number]
export type PathPoint =
  | { x: number; y: number; moveTo?: boolean }
  | { x: number; y: number; curve: { type: 'cubic'; x1: number; y1: number; x2: number; y2: number } }
  | { x: number; y: number; curve: { type: 'quadratic'; x1: number; y1: number } }
  | { close: true }

interface Arc {
  rx: number
  ry: number
  isLarge: boolean
  isClockwise: boolean
  to: Point
}
/** Through the middle of the ellipse; its axes lie as those of the page do. */
function curvesOf([x, y]: Point, { rx: wide, ry: high, isLarge, isClockwise, to }: Arc): (readonly [Point, Point, Point])[] {
  const half: Point = [(x - to[0]) / 2, (y - to[1]) / 2]
  const reach = Math.max(1, Math.hypot(half[0] / (wide || 1), half[1] / (high || 1)))
  const [rx, ry] = [(wide || 1) * reach, (high || 1) * reach]
  const [u, v] = [half[0] / rx, half[1] / ry]
  const length = u * u + v * v
  if (!length) return []
  const aside = Math.sqrt(Math.max(0, (1 - length) / length)) * (isLarge === isClockwise ? -1 : 1)
  const middle: Point = [aside * v, -aside * u]
  const from = Math.atan2(v - middle[1], u - middle[0])
  let swing = Math.atan2(-v - middle[1], -u - middle[0]) - from
  if (isClockwise && swing < 0) swing += 2 * Math.PI
  if (!isClockwise && swing > 0) swing -= 2 * Math.PI
  const count = Math.max(1, Math.ceil(Math.abs(swing) / (Math.PI / 2) - 1e-6))
  const handle = (4 / 3) * Math.tan(swing / count / 4)
  const centre: Point = [(x + to[0]) / 2 + middle[0] * rx, (y + to[1]) / 2 + middle[1] * ry]
  const at = (angle: number, along = 0): Point => [
    centre[0] + rx * (Math.cos(angle) - along * Math.sin(angle)),
    centre[1] + ry * (Math.sin(angle) + along * Math.cos(angle)),
  ]
  return Array.from({ length: count }, (_, index) => {
    const [start, end] = [from + (swing * index) / count, from + (swing * (index + 1)) / count]
    return [at(start, handle), at(end, -handle), at(end)] as const
  })
}

/** `across` and `down`: lengths of the slide in those of the file. */
export function outlinePoints(
  outline: Outline,
  size: { w: number; h: number },
  { across, down }: { across: (length: number) => number; down: (length: number) => number },
): PathPoint[] {
  let last: Point = [0, 0]
  const place = ([x, y]: Point) => ({ x: across(x), y: down(y) })
  const cubic = ([a, b, end]: readonly [Point, Point, Point]): PathPoint => {
    last = end
    return { ...place(end), curve: { type: 'cubic', x1: across(a[0]), y1: down(a[1]), x2: across(b[0]), y2: down(b[1]) } }
  }
  return stepsOf(outlinePath(outline, size)).flatMap(({ kind, values }): PathPoint[] => {
    if (kind === 'Z') return [{ close: true }]
    if (kind === 'A') {
      const [rx = 0, ry = 0, , isLarge, sweep, x = 0, y = 0] = values
      return curvesOf(last, { rx, ry, isLarge: !!isLarge, isClockwise: !!sweep, to: [x, y] }).map(cubic)
    }
    const points: Point[] = []
    for (let at = 0; at + 1 < values.length; at += 2) points.push([values[at] ?? 0, values[at + 1] ?? 0])
    const step = { C: 3, Q: 2 }[kind] ?? 1
    const made: PathPoint[] = []
    for (let at = 0; at + step <= points.length; at += step) {
      const [a = last, b = last, c = last] = points.slice(at, at + step)
      if (kind === 'C') made.push(cubic([a, b, c]))
      else if (kind === 'Q') made.push({ ...place(b), curve: { type: 'quadratic', x1: across(a[0]), y1: down(a[1]) } })
      else made.push({ ...place(a), ...(kind === 'M' && at === 0 && { moveTo: true }) })
      last = { C: c, Q: b }[kind] ?? a
    }
    return made
  })
}
