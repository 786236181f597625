// Colours and ways of blending as they may stand in a drawing. Colours end up in markup and in styles, so only what cannot be
// anything but a colour is let in.
import type { DrawBlend } from './types.ts'

const MAX_CSS_COLOR_LENGTH = 128
const HEX = /^#(?:[\da-f]{3}|[\da-f]{4}|[\da-f]{6}|[\da-f]{8})$/i
const WORD = /^[a-z]{3,32}$/i
const CALL = /^(?:rgba?|hsla?|hwb|lab|lch|oklab|oklch|color)\([\da-z\s\-+.,%/]{1,96}\)$/i

export const isSafeCssColor = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_CSS_COLOR_LENGTH && (HEX.test(value) || WORD.test(value) || CALL.test(value))

export function safeCssColor<Otherwise>(value: unknown, otherwise: Otherwise): string | Otherwise {
  const trimmed = typeof value === 'string' ? value.trim() : value
  return isSafeCssColor(trimmed) ? trimmed : otherwise
}

export const DRAW_BLEND_MODES: readonly DrawBlend[] = [
  'normal',
  'multiply',
  'screen',
  'overlay',
  'darken',
  'lighten',
  'color-dodge',
  'color-burn',
  'hard-light',
  'soft-light',
  'difference',
  'exclusion',
  'hue',
  'saturation',
  'color',
  'luminosity',
]
export const isDrawBlend = (value: unknown): value is DrawBlend => DRAW_BLEND_MODES.some((mode) => mode === value)
export const normDrawBlend = (value: unknown): DrawBlend => (isDrawBlend(value) ? value : 'normal')
