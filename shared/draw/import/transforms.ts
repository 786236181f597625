// Transforms and viewports as SVG writes them, and questions about matrices that only the import asks.
import type { DrawBox, DrawMatrix, DrawPoint } from '../doc/types.ts'
import { IDENTITY, multiplyMatrix, rotationAbout, translation } from '../geometry/matrix.ts'
import { type LengthContext, parseNumberList, parseSvgLength, SvgNumberScanner } from './lengths.ts'

const ORIGIN = { x: 0, y: 0 }
const FUNCTION = /(?:\s*,)?\s*(matrix|translate|scale|rotate|skewX|skewY)\s*\(([^)]*)\)/y

function anglesIn(text: string): number {
  const unit = /deg|grad|rad|turn/i.exec(text)?.[0].toLowerCase()
  return unit ? (DEGREES[unit] as number) : 1
}
function argumentsOf(text: string): number[] | undefined {
  const scanner = new SvgNumberScanner(text.replace(/(\d\.?)(?:px|deg|grad|rad|turn)/gi, '$1'))
  const numbers: number[] = []
  while (!scanner.done()) {
    const value = scanner.number()
    if (value === undefined) return undefined
    numbers.push(value)
  }
  return numbers
}
function matrixOf(name: string, inner: string): DrawMatrix | undefined {
  const numbers = argumentsOf(inner)
  const [a = 0, b, c, d = 0, e = 0, f = 0] = numbers ?? []
  const degrees = a * anglesIn(inner)
  const count = numbers?.length
  const tan = Math.tan((degrees * Math.PI) / 180)
  switch (name) {
    case 'matrix':
      return count === 6 ? [a, b as number, c as number, d, e, f] : undefined
    case 'translate':
      return count === 1 || count === 2 ? translation(a, b ?? 0) : undefined
    case 'scale':
      return count === 1 || count === 2 ? [a, 0, 0, b ?? a, 0, 0] : undefined
    case 'rotate':
      if (count === 1) return rotationAbout(degrees, ORIGIN)
      return count === 3 ? rotationAbout(degrees, { x: b as number, y: c as number }) : undefined
    case 'skewX':
      return count === 1 ? [1, 0, tan, 1, 0, 0] : undefined
    default:
      return count === 1 ? [1, tan, 0, 1, 0, 0] : undefined
  }
}

const ANGLE = /^([+-]?(?:\d+(?:\.\d*)?|\.\d+))(deg|grad|rad|turn)?$/i
const DEGREES: Readonly<Record<string, number>> = { deg: 1, grad: 0.9, rad: 180 / Math.PI, turn: 360 }
/** In degrees. */
export function parseAngle(text: string): number | undefined {
  const match = ANGLE.exec(text.trim())
  return match ? Number(match[1]) * (DEGREES[match[2]?.toLowerCase() ?? 'deg'] as number) : undefined
}

/** Nothing for one that cannot be read. */
export function parseSvgTransform(text: string | undefined): DrawMatrix | undefined {
  const whole = text?.trim()
  if (!whole || whole === 'none') return IDENTITY
  let made: DrawMatrix = IDENTITY
  FUNCTION.lastIndex = 0
  while (FUNCTION.lastIndex < whole.length) {
    const match = FUNCTION.exec(whole)
    const matrix = match && matrixOf(match[1] as string, match[2] as string)
    if (!matrix) return undefined
    made = multiplyMatrix(made, matrix)
  }
  return made.every(Number.isFinite) ? made : undefined
}

const SIDES: Readonly<Record<string, number>> = { left: 0, top: 0, center: 0.5, right: 1, bottom: 1 }
/** What a transform turns about, where it says so; shares are of the viewport. */
export function parseOrigin(text: string | undefined, viewport: Omit<LengthContext, 'fontSize'>, fontSize: number): DrawPoint | undefined {
  const words = text?.trim().toLowerCase().split(/\s+/) ?? []
  const [first, second = 'center'] = words
  if (!first || words.length > 3) return undefined
  const isTurned = first === 'top' || first === 'bottom' || second === 'left' || second === 'right'
  const [across, down] = isTurned ? [second, first] : [first, second]
  const read = (word: string, axis: 'x' | 'y') => {
    const side = Object.hasOwn(SIDES, word) ? `${(SIDES[word] ?? 0) * 100}%` : word
    return parseSvgLength(side, axis, { ...viewport, fontSize })
  }
  const [x, y] = [read(across, 'x'), read(down, 'y')]
  return x === undefined || y === undefined ? undefined : { x, y }
}

export function parseViewBox(text: string | undefined): DrawBox | undefined {
  const [x, y, w, h, more] = text === undefined ? [] : parseNumberList(text)
  if (x === undefined || y === undefined || w === undefined || h === undefined || more !== undefined) return undefined
  return w > 0 && h > 0 ? { x, y, w, h } : undefined
}

/** From the content's own units into the place that shows it. */
export function viewBoxTransform(content: DrawBox, place: DrawBox, aspect: string | undefined): DrawMatrix {
  if (!(content.w > 0) || !(content.h > 0)) return translation(place.x, place.y)
  const words = (aspect ?? '').trim().split(/\s+/)
  if (words[0] === 'defer') words.shift()
  const align = words[0] || 'xMidYMid'
  let sx = place.w / content.w
  let sy = place.h / content.h
  if (align === 'none') return [sx, 0, 0, sy, place.x - content.x * sx, place.y - content.y * sy]
  sx = words[1] === 'slice' ? Math.max(sx, sy) : Math.min(sx, sy)
  sy = sx
  const part = (axis: 'x' | 'Y') => (align.includes(`${axis}Mid`) ? 0.5 : align.includes(`${axis}Max`) ? 1 : 0)
  return [
    sx,
    0,
    0,
    sy,
    place.x - content.x * sx + (place.w - content.w * sx) * part('x'),
    place.y - content.y * sy + (place.h - content.h * sy) * part('Y'),
  ]
}

export interface MatrixParts {
  /** Degrees. */
  theta: number
  sx: number
  sy: number
  shear: number
}
export function decomposeMatrix([a, b, c, d]: DrawMatrix): MatrixParts {
  const sx = Math.hypot(a, b)
  const sy = sx ? (a * d - b * c) / sx : 0
  return { theta: (Math.atan2(b, a) * 180) / Math.PI, sx, sy, shear: sx && sy ? (a * c + b * d) / (sx * sx) : 0 }
}
const NEAR = 0.001
/** Turns and scales without slant or mirror; with `even` by the same on both axes. */
export function keepsAngles(matrix: DrawMatrix, even: boolean): boolean {
  const { shear, sx, sy } = decomposeMatrix(matrix)
  return sx > 0 && sy > 0 && Math.abs(shear) <= NEAR && (!even || Math.abs(sx - sy) / Math.max(sx, sy) <= NEAR)
}
export function isAnisotropic([a, b, c, d]: DrawMatrix): boolean {
  const p = Math.hypot(a, b)
  const q = Math.hypot(c, d)
  return !p || !q || Math.abs(p - q) / Math.max(p, q) > 0.01 || Math.abs(a * c + b * d) / (p * q) > 0.01
}
