// The sizes that artboards have, and what is typed about them.
import { artboardSide } from '../../../../shared/draw/doc/layers.ts'
import { DRAW_SIZES } from '../../../../shared/draw/doc/olderBody.ts'

export const USUAL_SIZES = DRAW_SIZES.map(({ h, id, label, w }) => ({ value: id, label: `${label} — ${w}×${h}` }))

export const LEAST_SIDE = 16
export const MOST_SIDE = 12_000

/** 0 for what is no number. */
export const wholeNumber = (text: string): number => Math.round(Number(text.replace(',', '.'))) || 0
export const sideOf = (text: string): number => artboardSide(wholeNumber(text), LEAST_SIDE)
