// Shapes with a form of their own, such as arrows and callouts: a path that was drawn for a box of some size, and goes along with it.
import { borderToCss } from './paint.ts'
import type { Outline, ShapeElement } from './types.ts'

/** Large letters only: places are counted from the corner of the box. */
const PATH = /^M[MLCQAZ\d\s.,-]*$/
export const isOutline = (value: unknown): value is Outline => {
  const { path, w, h } = (value ?? {}) as Partial<Outline>
  return typeof path === 'string' && PATH.test(path) && Number(w) > 0 && Number(h) > 0
}

export interface PathStep {
  kind: string
  values: number[]
}
export const stepsOf = (path: string): PathStep[] =>
  [...path.matchAll(/([MLCQAZ])([^MLCQAZ]*)/g)].map(([, kind = '', values = '']) => ({
    kind,
    values: (values.match(/-?[\d.]+/g) ?? []).map(Number),
  }))

const digits = (value: number) => Number(value.toFixed(2))

/** Negative lengths mirror it inside the same box. */
export function stretchPath(path: string, across: number, down: number, { w, h }: { w: number; h: number }): string {
  const x = (value: number) => digits(value * across + (across < 0 ? w * -across : 0))
  const y = (value: number) => digits(value * down + (down < 0 ? h * -down : 0))
  const stretched = ({ kind, values }: PathStep) => {
    if (kind !== 'A') return kind + values.map((value, at) => (at % 2 ? y(value) : x(value))).join(' ')
    const [rx = 0, ry = 0, turn = 0, isLarge = 0, sweep = 0, toX = 0, toY = 0] = values
    const side = across * down < 0 ? 1 - sweep : sweep
    return `A${digits(rx * Math.abs(across))} ${digits(ry * Math.abs(down))} ${turn} ${isLarge} ${side} ${x(toX)} ${y(toY)}`
  }
  return stepsOf(path).map(stretched).join('')
}

/** As large as the element is now. */
export const outlinePath = ({ path, w, h }: Outline, to: { w: number; h: number }): string =>
  stretchPath(path, to.w / w, to.h / h, { w, h })

export interface OutlineStroke {
  stroke?: string
  'stroke-width'?: number
  'stroke-dasharray'?: string
}
export function outlineStroke({ border }: Pick<ShapeElement, 'border'>): OutlineStroke {
  if (!border || !borderToCss(border)) return {}
  const { color, width, style } = border
  const dashes = { dashed: `${3 * width} ${2 * width}`, dotted: `${width} ${width}` }[style ?? ''] ?? ''
  return { stroke: color, 'stroke-width': width, ...(dashes && { 'stroke-dasharray': dashes }) }
}
