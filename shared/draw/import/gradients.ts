// Gradients of SVG, brought into the unit square of the object that they paint.
import type { DrawBox, DrawMatrix, DrawPaint, DrawPoint, DrawStop } from '../doc/types.ts'
import { cornersOf, mapBox } from '../geometry/boxes.ts'
import { IDENTITY, invertMatrix, mapPoint, multiplyMatrix, translation } from '../geometry/matrix.ts'
import { parseCssColor, rgbHex } from './colours.ts'
import { type LengthAxis, type LengthContext, parseNumberOrPercent, parseShare, parseSvgLength } from './lengths.ts'
import { decomposeMatrix, parseOrigin, parseSvgTransform } from './transforms.ts'
import type { SvgElement } from './tree.ts'
import type { SvgWalk } from './walk.ts'

interface SpecStop {
  offset: number
  hex: string
  alpha: number
}
export interface SvgGradientSpec {
  kind: 'linear' | 'radial'
  x1: number
  y1: number
  x2: number
  y2: number
  cx: number
  cy: number
  r: number
  fx: number
  fy: number
  /** Of the circle that the first stop fills. */
  fr: number
  /** The numbers are fractions of the object's box. */
  objectBox: boolean
  transform: DrawMatrix
  spread: 'pad' | 'reflect' | 'repeat'
  stops: readonly SpecStop[]
}

const LONGEST_CHAIN = 32
const MOST_STOPS = 256
export const isGradient = ({ isSvg, name }: SvgElement): boolean => isSvg && (name === 'linearGradient' || name === 'radialGradient')
const round = (value: number, digits: number): number => Math.round(value * 10 ** digits) / 10 ** digits || 0

function stopsOf(importer: SvgWalk, holder: SvgElement | undefined): SpecStop[] {
  let least = 0
  const stops = holder?.elements.filter(({ isSvg, name }) => isSvg && name === 'stop') ?? []
  return stops.slice(0, MOST_STOPS).map((stop) => {
    const style = importer.styleOf(stop)
    least = Math.max(least, round(parseShare(stop.get('offset'), 0), 6))
    const given = style.get('stop-color') ?? 'black'
    const colour = parseCssColor(/^currentcolor$/i.test(given) ? (style.get('color') ?? 'black') : given) ?? { hex: '#000000', alpha: 1 }
    return { offset: least, hex: colour.hex, alpha: colour.alpha * parseShare(style.get('stop-opacity'), 1) }
  })
}

/** Shares are of the viewport, also where the gradient counts in shares of its object. */
function aboutOrigin(matrix: DrawMatrix, text: string | undefined, { fontSize, vh, vw }: LengthContext): DrawMatrix {
  const origin = matrix === IDENTITY ? undefined : parseOrigin(text, { vw, vh }, fontSize)
  if (!origin) return matrix
  return multiplyMatrix(multiplyMatrix(translation(origin.x, origin.y), matrix), translation(-origin.x, -origin.y))
}

export function gradientSpec(importer: SvgWalk, gradient: SvgElement): SvgGradientSpec {
  const chain = [gradient]
  while (chain.length < LONGEST_CHAIN) {
    const next = importer.hrefTarget(chain.at(-1)?.link, 'gradient')
    if (!next || next === 'external' || !isGradient(next) || chain.includes(next)) break
    chain.push(next)
  }
  /** Places come only from gradients of the same kind. */
  const given = (name: string, isPlace = false): string | undefined => {
    for (const one of chain) {
      const value = isPlace && one.name !== gradient.name ? undefined : one.get(name)
      if (value !== undefined) return value
    }
    return undefined
  }
  const objectBox = given('gradientUnits') !== 'userSpaceOnUse'
  const viewport = { vw: importer.rootW, vh: importer.rootH, fontSize: 16 }
  const place = (name: string, axis: LengthAxis, otherwise: string): number => {
    const read = (text: string | undefined) => (objectBox ? parseNumberOrPercent(text) : parseSvgLength(text, axis, viewport))
    return read(given(name, true)) ?? read(otherwise) ?? 0
  }
  const cx = place('cx', 'x', '50%')
  const cy = place('cy', 'y', '50%')
  const spread = given('spreadMethod')
  return {
    kind: gradient.name === 'linearGradient' ? 'linear' : 'radial',
    x1: place('x1', 'x', '0%'),
    y1: place('y1', 'y', '0%'),
    x2: place('x2', 'x', '100%'),
    y2: place('y2', 'y', '0%'),
    cx,
    cy,
    r: place('r', 'other', '50%'),
    fx: given('fx', true) === undefined ? cx : place('fx', 'x', '50%'),
    fy: given('fy', true) === undefined ? cy : place('fy', 'y', '50%'),
    fr: place('fr', 'other', '0%'),
    objectBox,
    transform: aboutOrigin(
      parseSvgTransform(given('gradientTransform')) ?? IDENTITY,
      importer.styleOf(gradient).get('transform-origin'),
      viewport,
    ),
    spread: spread === 'reflect' || spread === 'repeat' ? spread : 'pad',
    stops: stopsOf(
      importer,
      chain.find((one) => one.elements.some(({ isSvg, name }) => isSvg && name === 'stop')),
    ),
  }
}

const channels = (hex: string): number[] => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) || 0)
export function colorAtOffset(stops: readonly DrawStop[], at: number): { color: string; opacity: number } {
  const first = stops[0]
  const last = stops.at(-1)
  if (!first || !last) return { color: '#000000', opacity: 0 }
  const plain = ({ color, opacity = 1 }: DrawStop) => ({ color, opacity })
  if (at <= first.offset) return plain(first)
  if (at >= last.offset) return plain(last)
  const next = stops.findIndex(({ offset }) => offset >= at)
  const after = stops[next] as DrawStop
  const before = stops[next - 1] as DrawStop
  const part = after.offset === before.offset ? 1 : (at - before.offset) / (after.offset - before.offset)
  const to = channels(after.color)
  const color = rgbHex(channels(before.color).map((value, channel) => value + ((to[channel] ?? 0) - value) * part))
  return { color, opacity: (before.opacity ?? 1) + ((after.opacity ?? 1) - (before.opacity ?? 1)) * part }
}

const withOpacity = (color: string, opacity: number): DrawPaint => ({
  type: 'solid',
  color,
  ...(opacity < 1 && { opacity: round(opacity, 4) }),
})
const middle = (stops: readonly DrawStop[]): DrawPaint => {
  const { color, opacity } = colorAtOffset(stops, 0.5)
  return withOpacity(color, opacity)
}

const MOST_REPEATS = 64
/** Drawings know no repeating gradients, so the stops are written out as often as the object shows them. */
function repeated(stops: readonly DrawStop[], spread: 'reflect' | 'repeat', from: number, to: number): DrawStop[] {
  const whole = [{ ...(stops[0] as DrawStop), offset: 0 }, ...stops, { ...(stops.at(-1) as DrawStop), offset: 1 }]
  const count = to - from
  return Array.from({ length: count }, (_, turn) => {
    const isBack = spread === 'reflect' && (from + turn) % 2 !== 0
    const own = isBack ? whole.toReversed().map((stop) => ({ ...stop, offset: 1 - stop.offset })) : whole
    return own.map((stop) => ({ ...stop, offset: (turn + stop.offset) / count }))
  }).flat()
}

/** A gradient whose circles are ellipses in the object's box, in a space of its own. */
export interface OwnSpaceGradient {
  /** From there into the drawing. */
  matrix: DrawMatrix
  center: DrawPoint
  focal: DrawPoint
  radius: number
  stops: readonly DrawStop[]
}
export interface MappedGradient {
  paint: DrawPaint
  /** The paint only comes near to it. */
  exact?: OwnSpaceGradient
}

/** How many times its radius a circle has to be to reach the point. */
function timesToReach(point: DrawPoint, { focal, center, radius }: Pick<OwnSpaceGradient, 'center' | 'focal' | 'radius'>): number {
  const q = { x: point.x - focal.x, y: point.y - focal.y }
  const d = { x: center.x - focal.x, y: center.y - focal.y }
  const square = radius * radius - d.x * d.x - d.y * d.y
  const along = q.x * d.x + q.y * d.y
  return square > 0 ? (Math.sqrt(along * along + square * (q.x * q.x + q.y * q.y)) - along) / square : 1
}

export function mapGradientToBox(
  importer: Pick<SvgWalk, 'note'>,
  spec: SvgGradientSpec,
  objectBox: DrawBox,
  ctm: DrawMatrix,
  target: DrawBox,
  opacity: number,
): MappedGradient {
  let stops: readonly DrawStop[] = spec.stops.map(({ alpha, hex, offset }) => {
    const seen = alpha * opacity
    return { offset, color: hex, ...(seen < 1 && { opacity: round(seen, 4) }) }
  })
  const [first] = stops
  const last = stops.at(-1)
  if (!first || !last) return { paint: { type: 'none' } }
  const only = ({ color, opacity: own = 1 }: DrawStop) => ({ paint: withOpacity(color, own) })
  if (stops.length === 1) return only(first)
  if (spec.objectBox && !(objectBox.w > 0 && objectBox.h > 0)) return { paint: { type: 'none' } }
  if (target.w <= 1e-9 || target.h <= 1e-9) {
    importer.note(
      'gradientline',
      '1 gradient on a straight line was imported as its middle colour.',
      '{n} gradients on straight lines were imported as their middle colours.',
    )
    return { paint: middle(stops) }
  }
  const { h, w, x, y } = objectBox
  const own = spec.objectBox ? multiplyMatrix([w, 0, 0, h, x, y], spec.transform) : spec.transform
  const toDrawing = multiplyMatrix(ctm, own)
  const toUnit: DrawMatrix = [1 / target.w, 0, 0, 1 / target.h, -target.x / target.w, -target.y / target.h]
  const matrix = multiplyMatrix(toUnit, toDrawing)
  const inverse = invertMatrix(matrix)
  const corners = inverse && cornersOf({ x: -0.25, y: -0.25, w: 1.5, h: 1.5 }).map((corner) => mapPoint(inverse, corner))
  const tooOften = () =>
    importer.note(
      'gradientspread',
      '1 gradient repeats very often; it was imported without its repeats.',
      '{n} gradients repeat very often; they were imported without their repeats.',
    )

  if (spec.kind === 'linear') {
    const d = { x: spec.x2 - spec.x1, y: spec.y2 - spec.y1 }
    const square = d.x * d.x + d.y * d.y
    if (square < 1e-18) return only(last)
    if (!inverse || !corners) {
      importer.note(
        'gradientflat',
        '1 gradient has a transform that leaves nothing of it; it was imported as its middle colour.',
        '{n} gradients have transforms that leave nothing of them; they were imported as their middle colours.',
      )
      return { paint: middle(stops) }
    }
    const along = ({ x: px, y: py }: DrawPoint) => ((px - spec.x1) * d.x + (py - spec.y1) * d.y) / square
    const start = along(mapPoint(inverse, { x: 0, y: 0 }))
    const gx = along(mapPoint(inverse, { x: 1, y: 0 })) - start
    const gy = along(mapPoint(inverse, { x: 0, y: 1 })) - start
    const g = gx * gx + gy * gy
    if (g < 1e-18) return { paint: middle(stops) }
    let [least, most] = [0, 1]
    if (spec.spread !== 'pad') {
      const seen = corners.map(along)
      const [from, to] = [Math.floor(Math.min(...seen)), Math.ceil(Math.max(...seen))]
      if (to - from <= MOST_REPEATS) {
        ;[least, most] = [from, Math.max(from + 1, to)]
        stops = repeated(stops, spec.spread, least, most)
      } else tooOften()
    }
    const at = (value: number): DrawPoint => ({ x: round((gx * (value - start)) / g, 6), y: round((gy * (value - start)) / g, 6) })
    return { paint: { type: 'linear', stops, from: at(least), to: at(most) } }
  }

  if (!(spec.r > 0)) return only(last)
  let circle = { center: { x: spec.cx, y: spec.cy }, focal: { x: spec.fx, y: spec.fy }, radius: spec.r }
  if (spec.fr > 0 && spec.fr < spec.r) {
    // Drawings begin a gradient in a point: the one that the circles would come from.
    const start = -spec.fr / (spec.r - spec.fr)
    const back = (from: number, to: number) => from + start * (to - from)
    circle = { ...circle, focal: { x: back(spec.fx, spec.cx), y: back(spec.fy, spec.cy) } }
    stops = stops.map((stop) => ({ ...stop, offset: (stop.offset - start) / (1 - start) }))
  }
  if (spec.fr >= spec.r) {
    // The last stop lies inside, and the first fills what is outside.
    const inner = spec.r / spec.fr
    circle = { ...circle, focal: circle.center, radius: spec.fr }
    stops = stops.toReversed().map((stop) => ({ ...stop, offset: 1 - stop.offset * (1 - inner) }))
    if (inner === 1)
      stops = [
        { ...first, offset: 1 },
        { ...last, offset: 1 },
      ]
    if (spec.fx !== spec.cx || spec.fy !== spec.cy)
      importer.note(
        'gradientfocus',
        '1 radial gradient begins in a circle beside its middle; it was imported as one around it.',
        '{n} radial gradients begin in circles beside their middles; they were imported as ones around them.',
      )
  } else if (spec.spread !== 'pad' && corners) {
    const times = Math.ceil(Math.max(1, ...corners.map((corner) => timesToReach(corner, circle))))
    const { center, focal, radius } = circle
    if (times <= MOST_REPEATS) {
      stops = repeated(stops, spec.spread, 0, times)
      const outward = { x: focal.x + times * (center.x - focal.x), y: focal.y + times * (center.y - focal.y) }
      circle = { center: outward, focal, radius: radius * times }
    } else tooOften()
  }
  const { shear, sx, sy } = decomposeMatrix(matrix)
  const [wide, high] = [Math.abs(sx), Math.abs(sy)]
  const isEven = Math.abs(shear) < 0.01 && Math.abs(wide - high) / Math.max(wide, high, 1e-12) < 0.01
  const scale = isEven ? (wide + high) / 2 : Math.sqrt(wide * high)
  const point = (from: DrawPoint): DrawPoint => {
    const { x: px, y: py } = mapPoint(matrix, from)
    return { x: round(px, 6), y: round(py, 6) }
  }
  const center = point(circle.center)
  const focal = point(circle.focal)
  const isAside = Math.abs(focal.x - center.x) >= 1e-9 || Math.abs(focal.y - center.y) >= 1e-9
  const paint: DrawPaint = {
    type: 'radial',
    stops,
    center,
    radius: Math.max(0, round(circle.radius * scale, 6)),
    ...(isAside && { focal }),
  }
  return isEven || !inverse ? { paint } : { paint, exact: { ...circle, matrix: toDrawing, stops } }
}

/** Where the gradient is painted in its own space: a square, so that its circles are circles there. */
export function ownSpaceSquare({ matrix }: OwnSpaceGradient, target: DrawBox): DrawBox | undefined {
  const back = invertMatrix(matrix)
  if (!back) return undefined
  const { h, w, x, y } = mapBox(back, target)
  const side = Math.max(w, h)
  return { x: x + (w - side) / 2, y: y + (h - side) / 2, w: side, h: side }
}
