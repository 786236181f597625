// Lengths and angles as people type them: "10mm*2", "50%", "1,5 in + 3".
import { drawDpi } from '../doc/olderBody.ts'
import type { DrawSettings } from '../doc/types.ts'

export type LengthUnit = NonNullable<DrawSettings['units']>
export type FieldUnit = LengthUnit | 'deg' | 'pct'
export interface UnitExpressionField {
  /** What the field holds now: percentages, and what begins with "*" or "/", go by it. */
  current?: number | undefined
  unit: FieldUnit
  dpi?: number | undefined
}

const PER_INCH: Readonly<Record<Exclude<LengthUnit, 'px'>, number>> = { in: 1, mm: 25.4, pt: 72, pc: 6 }
const inchesOf = (value: number, unit: LengthUnit, dpi: number): number => value / (unit === 'px' ? dpi : PER_INCH[unit])
export function convertLength(value: number, from: LengthUnit, to: LengthUnit, dpi?: number): number {
  if (from === to) return value
  const resolution = drawDpi({ dpi })
  return inchesOf(value, from, resolution) * (to === 'px' ? resolution : PER_INCH[to])
}

type UnitWord = LengthUnit | 'cm' | 'deg'
type Token = { kind: 'number'; value: number; unit?: UnitWord } | { kind: 'sign'; sign: string }

const WORDS: Readonly<Record<string, UnitWord>> = {
  ...{ px: 'px', pt: 'pt', pc: 'pc', p: 'pc', in: 'in', inch: 'in', inches: 'in', '"': 'in' },
  ...{ mm: 'mm', cm: 'cm', '°': 'deg', deg: 'deg' },
}
const NUMBER = /^(?:\d+(?:[.,]\d*)?|[.,]\d+)(?:e[+-]?\d+)?/i
const UNIT = /^\s*(?:(px|pt|pc|inches|inch|in|mm|cm|p(?![a-z])|deg)|(["°]))/i

export function tokenizeUnitExpression(text: string): Token[] | undefined {
  const tokens: Token[] = []
  let rest = text.trimStart()
  while (rest) {
    const number = NUMBER.exec(rest)?.[0]
    if (number !== undefined) {
      const value = Number(number.replace(',', '.'))
      if (!Number.isFinite(value)) return undefined
      rest = rest.slice(number.length)
      const unit = UNIT.exec(rest)
      rest = rest.slice(unit?.[0].length ?? 0)
      const word = (unit?.[1] ?? unit?.[2])?.toLowerCase()
      tokens.push({ kind: 'number', value, ...(word && { unit: WORDS[word] as UnitWord }) })
    } else if ('+-*/()%'.includes(rest.charAt(0))) {
      tokens.push({ kind: 'sign', sign: rest.charAt(0) })
      rest = rest.slice(1)
    } else return undefined
    rest = rest.trimStart()
  }
  return tokens
}

/** Brackets inside brackets go as deep as the text is long. */
const MOST_LETTERS = 200

class Reader {
  readonly #tokens: readonly Token[]
  readonly #field: UnitExpressionField
  #at = 0

  constructor(tokens: readonly Token[], field: UnitExpressionField) {
    this.#tokens = tokens
    this.#field = field
  }
  get isDone(): boolean {
    return this.#at === this.#tokens.length
  }
  /** The sign that comes next, if it is one of these. */
  take(signs: string): string | undefined {
    const next = this.#tokens[this.#at]
    if (next?.kind !== 'sign' || !signs.includes(next.sign)) return undefined
    this.#at++
    return next.sign
  }
  /** What cannot be read is not a number, and stays that through every sum. */
  sum(): number {
    let value = this.#product()
    for (let sign = this.take('+-'); sign; sign = this.take('+-')) value += sign === '+' ? this.#product() : -this.#product()
    return value
  }
  #product(): number {
    let value = this.#factor()
    for (let sign = this.take('*/'); sign; sign = this.take('*/')) {
      const by = this.#factor()
      if (sign === '/' && by === 0) return Number.NaN
      value = sign === '*' ? value * by : value / by
    }
    return value
  }
  #factor(): number {
    if (this.take('(')) {
      const value = this.sum()
      return this.take(')') ? value : Number.NaN
    }
    const sign = this.take('+-')
    if (sign) return sign === '-' ? -this.#factor() : this.#factor()
    const token = this.#tokens[this.#at]
    if (token?.kind !== 'number') return Number.NaN
    this.#at++
    const value = this.#valueOf(token)
    if (!this.take('%')) return value
    return (value / 100) * (this.#field.unit === 'pct' ? 100 : (this.#field.current ?? 0))
  }
  #valueOf({ unit, value }: Extract<Token, { kind: 'number' }>): number {
    const { dpi, unit: own } = this.#field
    if (!unit) return value
    const isLength = own !== 'deg' && own !== 'pct'
    if (unit === 'deg') return isLength ? Number.NaN : value
    if (!isLength) return Number.NaN
    return unit === 'cm' ? convertLength(value * 10, 'mm', own, dpi) : convertLength(value, unit, own, dpi)
  }
}

/** In the field's own unit; nothing for what cannot be read. */
export function evaluateUnitExpression(text: string, field: UnitExpressionField): number | undefined {
  const typed = text.trim()
  const tokens = typed.length > MOST_LETTERS ? undefined : tokenizeUnitExpression(typed.replaceAll('×', '*').replaceAll('÷', '/'))
  if (!tokens?.length) return undefined
  const reader = new Reader(tokens, field)
  const { current } = field
  const leading = current === undefined ? undefined : reader.take('*/')
  let value = reader.sum()
  if (leading && current !== undefined) {
    if (leading === '/' && value === 0) return undefined
    value = leading === '*' ? current * value : current / value
  }
  return reader.isDone && Number.isFinite(value) ? value : undefined
}
