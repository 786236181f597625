// Reading the further fills, strokes and effects of an object.
import { isObject } from '../../records/common.ts'
import { normDrawBlend, safeCssColor } from './colours.ts'
import { safeId } from './ids.ts'
import { NO_PAINT, normPaint, normStroke } from './paints.ts'
import type { DrawAppearance, DrawBlend, DrawEffect, DrawMatrix } from './types.ts'
import { clampNumber, isNumber, type Stored, storedList, unit01 } from './values.ts'

export const DRAW_EFFECT_KINDS = [
  'dropShadow',
  'innerGlow',
  'outerGlow',
  'blur',
  'feather',
  'offsetPath',
  'roundCorners',
  'roughen',
  'zigzag',
  'transform',
] as const
export const isKnownEffect = (kind: string): boolean => DRAW_EFFECT_KINDS.some((known) => known === kind)

const MOST = 1_000_000
export const EFFECT_NUM_RANGES: Readonly<Record<string, readonly [least: number, most: number]>> = {
  dx: [-10_000, 10_000],
  dy: [-10_000, 10_000],
  blur: [0, 1000],
  spread: [-1000, 1000],
  opacity: [0, 1],
  radius: [0, 1000],
  offset: [-1000, 1000],
  miter: [1, 100],
  size: [0, 1000],
  detail: [0, 1000],
  ridges: [0, 1000],
  copies: [0, 500],
  seed: [0, 2 ** 31],
}

export function clampNum(value: unknown, parameter: string, otherwise: number): number {
  if (!isNumber(value)) return otherwise
  const [least, most] = EFFECT_NUM_RANGES[parameter] ?? [-MOST, MOST]
  return clampNumber(value, least, most)
}

export function matrix(value: unknown): DrawMatrix | undefined {
  if (!Array.isArray(value) || value.length !== 6 || !value.every(isNumber)) return undefined
  const [a, b, c, d, e, f] = value as unknown as DrawMatrix
  return [a, b, c, d, e, f]
}

/** Present for whatever was stored, also for a word that is none of the modes. */
export const blendOf = (value: unknown): { blend?: DrawBlend } => (value ? { blend: normDrawBlend(value) } : {})

export function normEffect(raw: unknown): DrawEffect | undefined {
  if (!isObject(raw) || typeof raw.kind !== 'string') return undefined
  const { kind } = raw
  // Of a newer release: kept exactly as it came.
  if (!isKnownEffect(kind)) return raw as unknown as DrawEffect
  const number = (name: string, otherwise: number) => clampNum(raw[name], name, otherwise)
  const color = safeCssColor(raw.color, '#000000')
  const common = { id: safeId(raw.id, 'fx'), ...(raw.enabled === false && { enabled: false as const }), kind }
  switch (kind) {
    case 'dropShadow': {
      const spread = isNumber(raw.spread) ? { spread: number('spread', 0) } : undefined
      return {
        ...common,
        dx: number('dx', 0),
        dy: number('dy', 4),
        blur: number('blur', 4),
        color,
        opacity: number('opacity', 0.5),
        ...spread,
      }
    }
    case 'innerGlow':
    case 'outerGlow':
      return { ...common, blur: number('blur', 4), color, opacity: number('opacity', 0.75) }
    case 'offsetPath': {
      const join = raw.join === 'round' || raw.join === 'bevel' ? raw.join : 'miter'
      return { ...common, offset: number('offset', 4), join, miter: number('miter', 4) }
    }
    case 'roughen': {
      const seed = isNumber(raw.seed) ? { seed: Math.round(number('seed', 0)) } : undefined
      return { ...common, size: number('size', 5), detail: number('detail', 10), smooth: raw.smooth === true, ...seed }
    }
    case 'zigzag':
      return { ...common, size: number('size', 5), ridges: Math.round(number('ridges', 4)), smooth: raw.smooth === true }
    case 'transform': {
      const m = matrix(raw.m)
      return m && { ...common, m, copies: Math.round(number('copies', 0)) }
    }
    default:
      return { ...common, radius: number('radius', 4) }
  }
}

function entryOf(entry: Stored) {
  return {
    ...(isNumber(entry.opacity) && { opacity: unit01(entry.opacity, 1) }),
    ...blendOf(entry.blend),
    ...(entry.enabled === false && { enabled: false as const }),
  }
}

export function normAppearance(raw: unknown): DrawAppearance | undefined {
  if (!isObject(raw)) return undefined
  const fills = storedList(raw.fills).filter(isObject)
  const strokes = storedList(raw.strokes).filter(isObject)
  return {
    fills: fills.map((entry) => ({ id: safeId(entry.id, 'fill'), paint: normPaint(entry.paint, NO_PAINT), ...entryOf(entry) })),
    strokes: strokes.flatMap((entry) => {
      const stroke = normStroke(entry.stroke)
      return stroke ? [{ id: safeId(entry.id, 'stroke'), stroke, ...entryOf(entry) }] : []
    }),
    effects: storedList(raw.effects)
      .map(normEffect)
      .filter((effect) => effect !== undefined),
  }
}
