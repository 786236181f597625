// The operators between values: arithmetic, joining, comparing, and days added to dates.
import type { InfixOperator } from '../language/parse.ts'
import { compareValues, DAY, dateText, fail, NO_RESULT, readDay, readTime, timeText, toNumber, toText, type Value } from '../values.ts'
import { Operand, type Run } from './run.ts'

export class SignOperand extends Operand {
  readonly #minus: boolean
  readonly #operand: Operand
  constructor(op: '+' | '-', operand: Operand) {
    super()
    this.#minus = op === '-'
    this.#operand = operand
  }
  value(run: Run): Value {
    const number = toNumber(this.#operand.value(run))
    return this.#minus ? -number : number
  }
}

/** Times are texts too: "17:30" less "9:00" is "8:30". */
function withTimes(op: '+' | '-', a: Value, b: Value): Value | undefined {
  if (typeof a !== 'string' || typeof b !== 'string') return undefined
  const [one, other] = [readTime(a), readTime(b)]
  return one === undefined || other === undefined ? undefined : timeText(op === '-' ? one - other : one + other)
}

/** Dates are texts: between two, "-" gives days; with a number, "+" and "-" give the date so many days away. */
function withDates(op: '+' | '-', a: Value, b: Value): Value | undefined {
  const [one, other] = [readDay(a), readDay(b)]
  if (one === undefined && other === undefined) return withTimes(op, a, b)
  if (one !== undefined && other !== undefined) return op === '-' ? (one - other) / DAY : undefined
  if (one !== undefined) return dateText(one + (op === '-' ? -1 : 1) * toNumber(b) * DAY)
  return other !== undefined && op === '+' ? dateText(other + toNumber(a) * DAY) : undefined
}

function compute(op: '+' | '-' | '*' | '/' | '^', a: number, b: number): number {
  switch (op) {
    case '+':
      return a + b
    case '-':
      return a - b
    case '*':
      return a * b
    case '/':
      return b === 0 ? fail('#DIV/0!') : a / b
    case '^':
      return a ** b
  }
}

export class InfixOperand extends Operand {
  readonly #op: InfixOperator
  readonly #left: Operand
  readonly #right: Operand
  constructor(op: InfixOperator, left: Operand, right: Operand) {
    super()
    this.#op = op
    this.#left = left
    this.#right = right
  }
  value(run: Run): Value {
    const a = this.#left.value(run)
    const b = this.#right.value(run)
    const op = this.#op
    switch (op) {
      case '&':
        return joined(toText(a), toText(b))
      case '+':
      case '-':
      case '*':
      case '/':
      case '^': {
        if ((op === '+' || op === '-') && (typeof a === 'string' || typeof b === 'string')) {
          const dated = withDates(op, a, b)
          if (dated !== undefined) return dated
        }
        const result = compute(op, toNumber(a), toNumber(b))
        if (!Number.isFinite(result)) throw NO_RESULT
        return result
      }
      default:
        if (typeof a === 'string' && typeof b === 'string') run.spend((a.length + b.length) >> 5)
        return compareValues(op, a, b)
    }
  }
}

const LONGEST_TEXT = 1_000_000

/** A text that formulas made; beyond a million characters it would fill the memory with each copy. */
export function joined(...parts: string[]): string {
  let length = 0
  for (const part of parts) length += part.length
  if (length > LONGEST_TEXT) throw NO_RESULT
  return parts.length === 2 ? `${parts[0]}${parts[1]}` : parts.join('')
}
