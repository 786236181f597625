// What is typed about artboards, as the numbers that they take.
import { artboardSide } from '../../../../shared/draw/doc/layers.ts'

export const LEAST_SIDE = 16
export const MOST_SIDE = 12_000

/** 0 for what is no number. */
export const wholeNumber = (text: string): number => Math.round(Number(text.replace(',', '.'))) || 0
export const sideOf = (text: string): number => artboardSide(wholeNumber(text), LEAST_SIDE)
