// Reading paints and strokes. The base rules are those of the older, single-artboard body; version 2 adds swatches and the places of
// gradients.
import { isObject } from '../../records/common.ts'
import { safeCssColor } from './colours.ts'
import { isSafeDrawId } from './ids.ts'
import type { DrawPaint, DrawPoint, DrawStop, DrawStroke } from './types.ts'
import { type Draft, isNumber, type Stored, storedList, unit01 } from './values.ts'

export const NO_PAINT: DrawPaint = { type: 'none' }
export const solid = (color: string, opacity?: number): DrawPaint => ({
  type: 'solid',
  color,
  ...(opacity !== undefined && { opacity }),
})
export const INK = '#1c1917'
export const STROKE_CAPS = ['butt', 'round', 'square'] as const
export const STROKE_JOINS = ['miter', 'round', 'bevel'] as const

function readStop(raw: unknown): DrawStop {
  const stop = isObject(raw) ? raw : {}
  const { offset, color, opacity } = stop
  return {
    offset: unit01(offset, 0),
    color: safeCssColor(color, '#000000'),
    ...(typeof opacity === 'number' && { opacity: unit01(opacity, 1) }),
  }
}

/** The default is handed back as the very record that was given. */
export function normDrawPaint(raw: unknown, otherwise: DrawPaint): DrawPaint {
  if (!isObject(raw)) return otherwise
  if (raw.type === 'none') return NO_PAINT
  if (raw.type === 'solid') {
    const color = safeCssColor(raw.color, undefined)
    if (color === undefined) return otherwise
    return solid(color, typeof raw.opacity === 'number' ? unit01(raw.opacity, 1) : undefined)
  }
  if (raw.type !== 'linear' && raw.type !== 'radial') return otherwise
  const stops = storedList(raw.stops)
    .map(readStop)
    .sort((a, b) => a.offset - b.offset)
  if (stops.length < 2) return otherwise
  if (raw.type === 'radial') return { type: 'radial', stops }
  return { type: 'linear', stops, ...(isNumber(raw.angle) && { angle: raw.angle }) }
}

const readPoint = (raw: unknown): DrawPoint | undefined =>
  isObject(raw) && isNumber(raw.x) && isNumber(raw.y) ? { x: raw.x, y: raw.y } : undefined

export function normPaint(raw: unknown, otherwise: DrawPaint): DrawPaint {
  if (!isObject(raw)) return otherwise
  if (raw.type === 'swatch') {
    if (!isSafeDrawId(raw.id)) return otherwise
    return { type: 'swatch', id: raw.id, ...(isNumber(raw.tint) && { tint: unit01(raw.tint, 1) }) }
  }
  const paint = normDrawPaint(raw, otherwise)
  if (paint === otherwise) return paint
  if (paint.type === 'linear') {
    const from = readPoint(raw.from)
    const to = readPoint(raw.to)
    return from || to ? { ...paint, ...(from && { from }), ...(to && { to }) } : paint
  }
  if (paint.type !== 'radial') return paint
  const center = readPoint(raw.center)
  const focal = readPoint(raw.focal)
  const radius = isNumber(raw.radius) ? { radius: Math.max(0, raw.radius) } : undefined
  return center || focal || radius ? { ...paint, ...(center && { center }), ...radius, ...(focal && { focal }) } : paint
}

const oneOf = <Word extends string>(words: readonly Word[], value: unknown): Word | undefined => words.find((word) => word === value)

/** Nothing for a stroke that would paint nothing. */
export function normDrawStroke(raw: unknown): DrawStroke | undefined {
  if (!isObject(raw)) return undefined
  const width = isNumber(raw.width) ? Math.max(0, raw.width) : 1
  const paint = normDrawPaint(raw.paint, solid(INK))
  if (width === 0 || paint.type === 'none') return undefined
  const stroke: Draft<DrawStroke> = { paint, width }
  const cap = oneOf(STROKE_CAPS, raw.cap)
  if (cap) stroke.cap = cap
  const join = oneOf(STROKE_JOINS, raw.join)
  if (join) stroke.join = join
  const dash = storedList(raw.dash)
  if (dash.length) stroke.dash = dash.filter((length) => isNumber(length)).filter((length) => length >= 0)
  if (isNumber(raw.miterLimit)) stroke.miterLimit = raw.miterLimit
  return stroke
}

export function normStroke(raw: unknown): DrawStroke | undefined {
  if (!isObject(raw)) return undefined
  const paint: Stored = isObject(raw.paint) ? raw.paint : {}
  if (paint.type === 'swatch') {
    const stroke = normDrawStroke({ ...raw, paint: solid('#000000') })
    return stroke && { ...stroke, paint: normPaint(paint, NO_PAINT) }
  }
  const stroke = normDrawStroke(raw)
  if (!stroke) return undefined
  const own = normPaint(raw.paint, stroke.paint)
  return own === stroke.paint ? stroke : { ...stroke, paint: own }
}
