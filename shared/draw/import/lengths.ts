// Numbers and lengths of SVG attributes and styles.
import type { DrawAnchor } from '../doc/types.ts'

/** The largest coordinate that is taken: beyond it nothing can be drawn, and sums lose their meaning. */
export const SVG_COORD_LIMIT = 10_000_000
const isNear = (value: number): boolean => value <= SVG_COORD_LIMIT && value >= -SVG_COORD_LIMIT
export const isInRange = (...values: readonly number[]): boolean => values.every(isNear)
/** An anchor with its handles, where it has some. */
export const isAnchorInRange = ({ inX = 0, inY = 0, outX = 0, outY = 0, x, y }: DrawAnchor): boolean =>
  isNear(x) && isNear(y) && isNear(inX) && isNear(inY) && isNear(outX) && isNear(outY)

export interface LengthContext {
  /** Of the nearest viewport: what percentages are measured against. */
  vw: number
  vh: number
  fontSize: number
  /** Of the file itself. */
  rootFontSize?: number
  page?: { w: number; h: number }
}
export type LengthAxis = 'x' | 'y' | 'other'

// Every part of these can be read in one way only: a long text that is no number must not take long to refuse.
const NUMBER = String.raw`([+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?)`
const SHARE = new RegExp(`^${NUMBER}\\s*(%?)$`, 'i')
const LENGTH = new RegExp(`^${NUMBER}\\s*(px|pt|pc|mm|cm|q|in|em|ex|rem|vw|vh|vmin|vmax|%)?$`, 'i')

/** A percentage as its part of one. */
export function parseNumberOrPercent(text: string | undefined): number | undefined {
  const match = SHARE.exec(text?.trim() ?? '')
  const value = match && Number(match[1]) / (match[2] ? 100 : 1)
  return value !== null && Number.isFinite(value) ? value : undefined
}
export const parseShare = (text: string | undefined, otherwise: number): number =>
  Math.max(0, Math.min(1, parseNumberOrPercent(text) ?? otherwise))

const PIXELS: Readonly<Record<string, number>> = {
  px: 1,
  pt: 96 / 72,
  pc: 16,
  mm: 96 / 25.4,
  cm: 96 / 2.54,
  q: 96 / 101.6,
  in: 96,
}
const baseOf = (axis: LengthAxis, { vw, vh }: LengthContext): number =>
  axis === 'x' ? vw : axis === 'y' ? vh : Math.sqrt((vw * vw + vh * vh) / 2)

function relativeUnit(unit: string, axis: LengthAxis, context: LengthContext): number {
  const { fontSize, rootFontSize = 16, page = { w: context.vw, h: context.vh } } = context
  switch (unit) {
    case 'em':
      return fontSize
    case 'ex':
      return fontSize / 2
    case 'rem':
      return rootFontSize
    case 'vw':
      return page.w / 100
    case 'vh':
      return page.h / 100
    case 'vmin':
      return Math.min(page.w, page.h) / 100
    case 'vmax':
      return Math.max(page.w, page.h) / 100
    default:
      return baseOf(axis, context) / 100
  }
}

export function parseSvgLength(text: string | undefined, axis: LengthAxis, context: LengthContext): number | undefined {
  const match = text === undefined ? null : LENGTH.exec(text.trim())
  if (!match) return undefined
  const unit = (match[2] ?? 'px').toLowerCase()
  const number = Number(match[1])
  const value = number * (PIXELS[unit] ?? relativeUnit(unit, axis, context))
  return isInRange(value) ? value : undefined
}

/** Reads what attributes list: numbers with hardly anything between them. */
export class SvgNumberScanner {
  readonly #text: string
  at = 0
  static readonly #number = /[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?/y

  constructor(text: string) {
    this.#text = text
  }
  skipSeparators(): void {
    for (; this.at < this.#text.length; this.at++) {
      const code = this.#text.charCodeAt(this.at)
      if (code !== 32 && code !== 44 && (code < 9 || code > 13 || code === 11)) return
    }
  }
  /** The character that comes next. */
  get next(): string {
    return this.#text.charAt(this.at)
  }
  done(): boolean {
    this.skipSeparators()
    return this.at >= this.#text.length
  }
  number(): number | undefined {
    this.skipSeparators()
    const pattern = SvgNumberScanner.#number
    pattern.lastIndex = this.at
    // A match would be new memory for each of the many numbers of a drawing.
    if (!pattern.test(this.#text)) return undefined
    const value = Number(this.#text.slice(this.at, pattern.lastIndex))
    if (!Number.isFinite(value)) return undefined
    this.at = pattern.lastIndex
    return value
  }
  flag(): 0 | 1 | undefined {
    this.skipSeparators()
    const { next } = this
    if (next !== '0' && next !== '1') return undefined
    this.at++
    return next === '1' ? 1 : 0
  }
}

const MOST_NUMBERS = 100_000
export function parseNumberList(text: string): number[] {
  const scanner = new SvgNumberScanner(text)
  const numbers: number[] = []
  while (numbers.length <= MOST_NUMBERS) {
    const value = scanner.number()
    if (value === undefined) break
    numbers.push(value)
  }
  return numbers
}
