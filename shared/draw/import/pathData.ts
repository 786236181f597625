// The path data of SVG as anchors with their handles.
import type { DrawAnchor, DrawPath, DrawPoint, DrawSubpath } from '../doc/types.ts'
import type { Draft } from '../doc/values.ts'
import { isInRange, SvgNumberScanner } from './lengths.ts'

export type CubicSegment = readonly [x1: number, y1: number, x2: number, y2: number, x: number, y: number]
const SAME = 1e-9
const FLAT = 1e-9

/** The signed angle from one direction to another. */
const turnBetween = (ux: number, uy: number, vx: number, vy: number): number => Math.atan2(ux * vy - uy * vx, ux * vx + uy * vy)

export function arcToCubics(
  x1: number,
  y1: number,
  givenRx: number,
  givenRy: number,
  rotation: number,
  large: 0 | 1,
  sweep: 0 | 1,
  x2: number,
  y2: number,
): CubicSegment[] {
  if (Math.abs(x1 - x2) < SAME && Math.abs(y1 - y2) < SAME) return []
  let rx = Math.abs(givenRx)
  let ry = Math.abs(givenRy)
  if (rx < FLAT || ry < FLAT) return [[x1, y1, x2, y2, x2, y2]]
  const phi = ((rotation % 360) * Math.PI) / 180
  const cos = Math.cos(phi)
  const sin = Math.sin(phi)
  const dx = (x1 - x2) / 2
  const dy = (y1 - y2) / 2
  const px = cos * dx + sin * dy
  const py = -sin * dx + cos * dy
  const reach = (px * px) / (rx * rx) + (py * py) / (ry * ry)
  if (reach > 1) {
    rx *= Math.sqrt(reach)
    ry *= Math.sqrt(reach)
  }
  const under = rx * rx * py * py + ry * ry * px * px
  const root = under > 0 ? Math.sqrt(Math.max(0, (rx * rx * ry * ry - under) / under)) : 0
  const factor = large === sweep ? -root : root
  const cxp = (factor * rx * py) / ry
  const cyp = (-factor * ry * px) / rx
  const cx = cos * cxp - sin * cyp + (x1 + x2) / 2
  const cy = sin * cxp + cos * cyp + (y1 + y2) / 2
  const ux = (px - cxp) / rx
  const uy = (py - cyp) / ry
  const start = turnBetween(1, 0, ux, uy)
  let turn = turnBetween(ux, uy, (-px - cxp) / rx, (-py - cyp) / ry)
  if (!sweep && turn > 0) turn -= 2 * Math.PI
  if (sweep && turn < 0) turn += 2 * Math.PI
  const count = Math.max(1, Math.ceil(Math.abs(turn) / (Math.PI / 2) - 1e-9))
  const step = turn / count
  const handle = (4 / 3) * Math.tan(step / 4)
  /** On the ellipse, moved along its tangent. */
  const at = (angle: number, along: number): [number, number] => {
    const ex = rx * (Math.cos(angle) - along * Math.sin(angle))
    const ey = ry * (Math.sin(angle) + along * Math.cos(angle))
    return [cos * ex - sin * ey + cx, sin * ex + cos * ey + cy]
  }
  return Array.from({ length: count }, (_, piece): CubicSegment => {
    const from = start + piece * step
    const to = piece === count - 1 ? ([x2, y2] as const) : at(from + step, 0)
    return [...at(from, handle), ...at(from + step, -handle), ...to]
  })
}

/** Anchors between the pieces that one arc is made of: the path as it was written has none there. */
export const arcJoints = new WeakSet<DrawAnchor>()

const COMMANDS = 'MmLlHhVvCcSsQqTtAaZz'
export const MOST_POINTS = 1_000_000
type Node = Draft<DrawAnchor>

class PathReader {
  readonly subpaths: DrawSubpath[] = []
  made = 0
  x = 0
  y = 0
  #startX = 0
  #startY = 0
  #nodes: Node[] | null = null
  /** The last control point, when the command before was a curve of the same family. */
  cubic: DrawPoint | null = null
  quadratic: DrawPoint | null = null

  #finish(closed: boolean): void {
    const nodes = this.#nodes
    this.#nodes = null
    if (!nodes) return
    const [first] = nodes
    const last = nodes.at(-1)
    // Two anchors in one place stay: with round ends they are a dot.
    if (closed && first && last && nodes.length > 2 && Math.abs(first.x - last.x) < 1e-6 && Math.abs(first.y - last.y) < 1e-6) {
      nodes.pop()
      const { inX, inY, ...rest } = first
      nodes[0] = last.inX === undefined ? rest : { ...rest, inX: last.inX, inY: last.inY }
    }
    if (nodes.length > 1) this.subpaths.push({ closed, nodes })
  }
  #add(node: Node): void {
    if (!this.#nodes) {
      this.#nodes = [{ x: this.#startX, y: this.#startY }]
      this.made++
    }
    this.#nodes.push(node)
    this.made++
    this.x = node.x
    this.y = node.y
  }
  move(x: number, y: number): void {
    this.#finish(false)
    this.#nodes = [{ x, y }]
    this.made++
    this.x = x
    this.y = y
    this.#startX = x
    this.#startY = y
  }
  line(x: number, y: number): void {
    this.#add({ x, y })
  }
  curve([x1, y1, x2, y2, x, y]: CubicSegment, isJoint = false): void {
    if (!this.#nodes) {
      this.#nodes = [{ x: this.#startX, y: this.#startY }]
      this.made++
    }
    const last = this.#nodes.at(-1) as Node
    last.outX = x1
    last.outY = y1
    const node = { x, y, inX: x2, inY: y2 }
    if (isJoint) arcJoints.add(node)
    this.#add(node)
  }
  close(): void {
    this.#finish(true)
    this.x = this.#startX
    this.y = this.#startY
  }
  end(): void {
    this.#finish(false)
  }
  drop(): void {
    this.#nodes = null
  }
}

const COUNTS: Readonly<Record<string, number>> = { M: 2, L: 2, H: 1, V: 1, C: 6, S: 4, Q: 4, T: 2 }

function readNumbers(scanner: SvgNumberScanner, kind: string): number[] | undefined {
  const numbers: number[] = []
  for (let at = 0; at < (kind === 'A' ? 7 : (COUNTS[kind] ?? 0)); at++) {
    const value = kind === 'A' && (at === 3 || at === 4) ? scanner.flag() : scanner.number()
    if (value === undefined) return undefined
    numbers.push(value)
  }
  return numbers
}
const mirrored = (control: DrawPoint | null, { x, y }: DrawPoint): DrawPoint =>
  control ? { x: 2 * x - control.x, y: 2 * y - control.y } : { x, y }

function draw(reader: PathReader, kind: string, given: readonly number[], isRelative: boolean) {
  const { x: px, y: py } = reader
  const [dx, dy] = isRelative ? [px, py] : [0, 0]
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0] = given
  const quadratic = (qx: number, qy: number, x: number, y: number) => {
    reader.curve([px + (2 / 3) * (qx - px), py + (2 / 3) * (qy - py), x + (2 / 3) * (qx - x), y + (2 / 3) * (qy - y), x, y])
    reader.cubic = null
    reader.quadratic = { x: qx, y: qy }
  }
  const cubic = (x1: number, y1: number, x2: number, y2: number, x: number, y: number) => {
    reader.curve([x1, y1, x2, y2, x, y])
    reader.cubic = { x: x2, y: y2 }
    reader.quadratic = null
  }
  if (kind === 'C') return cubic(a + dx, b + dy, c + dx, d + dy, e + dx, f + dy)
  if (kind === 'S') {
    const first = mirrored(reader.cubic, reader)
    return cubic(first.x, first.y, a + dx, b + dy, c + dx, d + dy)
  }
  if (kind === 'Q') return quadratic(a + dx, b + dy, c + dx, d + dy)
  if (kind === 'T') {
    const control = mirrored(reader.quadratic, reader)
    return quadratic(control.x, control.y, a + dx, b + dy)
  }
  reader.cubic = null
  reader.quadratic = null
  if (kind === 'M') return reader.move(a + dx, b + dy)
  if (kind === 'L') return reader.line(a + dx, b + dy)
  if (kind === 'H') return reader.line(a + dx, py)
  if (kind === 'V') return reader.line(px, a + dy)
  const pieces = arcToCubics(px, py, a, b, c, d as 0 | 1, e as 0 | 1, f + dx, g + dy)
  for (const piece of pieces) {
    const [x1, y1, x2, y2, x, y] = piece
    const isStraight = x1 === reader.x && y1 === reader.y && x2 === x && y2 === y
    if (isStraight) reader.line(x, y)
    else reader.curve(piece, piece !== pieces.at(-1))
  }
}

export interface PathData {
  path: DrawPath
  /** Why reading stopped; what came before is kept. */
  error?: string
}

export function parseSvgPathData(text: string, mostPoints = MOST_POINTS): PathData {
  const scanner = new SvgNumberScanner(text)
  const reader = new PathReader()
  let command = ''
  let isFirst = true
  let error: string | undefined
  while (!error && !scanner.done()) {
    const { next } = scanner
    if (reader.made > mostPoints) {
      error = 'too many points'
      break
    }
    if (COMMANDS.includes(next)) {
      command = next
      scanner.at++
    } else if (!command) {
      error = isFirst ? `path data must start with a move (found "${next}")` : 'numbers after a close'
      break
    }
    const kind = command.toUpperCase()
    if (isFirst && kind !== 'M') {
      error = 'path data must start with a move'
      break
    }
    isFirst = false
    if (kind === 'Z') {
      reader.close()
      reader.cubic = null
      reader.quadratic = null
      command = ''
      continue
    }
    const numbers = readNumbers(scanner, kind)
    if (!numbers) {
      error = `bad numbers for "${command}"`
      break
    }
    draw(reader, kind, numbers, command !== kind)
    if (kind === 'M') command = command === 'M' ? 'L' : 'l'
    else if (!isInRange(reader.x, reader.y)) {
      error = 'a coordinate is out of range'
      reader.drop()
    }
  }
  reader.end()
  return { path: { subpaths: reader.subpaths }, ...(error !== undefined && { error }) }
}
