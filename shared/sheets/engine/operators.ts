// The operators between values: arithmetic, joining, comparing, and days added to dates.
import type { InfixOperator } from '../language/parse.ts'
import {
  type Content,
  compareValues,
  contentValue,
  DAY,
  dateText,
  errorOf,
  FormulaError,
  fail,
  NO_RESULT,
  readDay,
  readTime,
  timeText,
  toNumber,
  toText,
  type Value,
} from '../values.ts'
import { type Block, buildBlock } from './blocks.ts'
import { Operand, type Run } from './run.ts'

const NOT_THERE = errorOf('#N/A')

/** What an operator gives for arrays: element by element, with a single row, column or value going along the other's. An error stays in its element. */
function eachElement(run: Run, blocks: readonly Block[], compute: (...values: Value[]) => Value): Block {
  const height = Math.max(...blocks.map((block) => block.height))
  const width = Math.max(...blocks.map((block) => block.width))
  run.spend(height * width)
  return buildBlock(height, width, (r, c): Content => {
    try {
      const values = blocks.map((block) => {
        const element = block.at(block.height === 1 ? 0 : r, block.width === 1 ? 0 : c)
        return contentValue(element === undefined ? NOT_THERE : element)
      })
      return compute(...values)
    } catch (fault) {
      if (!(fault instanceof FormulaError) || fault.final) throw fault
      return fault
    }
  })
}

export class SignOperand extends Operand {
  readonly #minus: boolean
  readonly #operand: Operand
  override readonly many: boolean
  constructor(op: '+' | '-', operand: Operand) {
    super()
    this.#minus = op === '-'
    this.#operand = operand
    this.many = operand.many
  }
  #signed(value: Value): Value {
    const time = typeof value === 'string' ? readTime(value) : undefined
    if (!this.#minus && (time !== undefined || readDay(value) !== undefined)) return value
    if (time !== undefined) return timeText(-time)
    const number = toNumber(value)
    return this.#minus ? -number : number
  }
  value(run: Run): Value {
    return this.#signed(this.#operand.value(run))
  }
  override block(run: Run): Block {
    return this.many ? eachElement(run, [this.#operand.block(run)], (value = '') => this.#signed(value)) : super.block(run)
  }
}

/** Times are texts too: "17:30" less "9:00" is "8:30". A number beside one counts days, as beside a date: "6:15" + 1 - "22:00" is a night. */
function withTimes(op: '+' | '-', a: Value, b: Value): Value | undefined {
  const [one, other] = [a, b].map((value) => (typeof value === 'string' ? readTime(value) : undefined))
  if (one === undefined && other === undefined) return undefined
  const [first, second] = [one ?? toNumber(a), other ?? toNumber(b)]
  return timeText(op === '-' ? first - second : first + second)
}

/** Dates are texts: between two, "-" gives days; with a number, "+" and "-" give the date so many days away. */
function withDates(op: '+' | '-', a: Value, b: Value): Value | undefined {
  const [one, other] = [readDay(a), readDay(b)]
  if (one === undefined && other === undefined) return withTimes(op, a, b)
  if (one !== undefined && other !== undefined) return op === '-' ? (one - other) / DAY : undefined
  if (one !== undefined) return dateText(one + (op === '-' ? -1 : 1) * toNumber(b) * DAY)
  return other !== undefined && op === '+' ? dateText(other + toNumber(a) * DAY) : undefined
}

/** A time parted among several is one again. Less than 1 turns it into hours: "8:30" / (1/24) is 8.5. */
const isShare = (a: Value, b: Value) => typeof a === 'string' && typeof b === 'number' && b >= 1 && readTime(a) !== undefined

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
  override readonly many: boolean
  constructor(op: InfixOperator, left: Operand, right: Operand) {
    super()
    this.#op = op
    this.#left = left
    this.#right = right
    this.many = left.many || right.many
  }
  value(run: Run): Value {
    const a = this.#left.value(run)
    const b = this.#right.value(run)
    if (a === '' && typeof b === 'number' && this.#countsBlank(run, this.#left)) return this.#result(run, 0, b)
    if (b === '' && typeof a === 'number' && this.#countsBlank(run, this.#right)) return this.#result(run, a, 0)
    return this.#result(run, a, b)
  }
  /** "=IF(B2=0, 0, A2/B2)" means an empty B2 too. An empty text is no 0. */
  #countsBlank(run: Run, operand: Operand): boolean {
    return (this.#op === '=' || this.#op === '<>') && operand.content(run) === null
  }
  override block(run: Run): Block {
    if (!this.many) return super.block(run)
    const [left, right] = [this.#left, this.#right].map((operand) => operand.block(run)) as [Block, Block]
    return eachElement(run, [left, right], (a = '', b = '') => this.#result(run, a, b))
  }
  #result(run: Run, a: Value, b: Value): Value {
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
        return op === '/' && isShare(a, b) ? timeText(result) : result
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
