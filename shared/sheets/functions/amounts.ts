// Amounts, times or days, whichever the arguments hold. What is chosen among days is a day again, and the mean of times is a time.
import type { Run } from '../engine/run.ts'
import { readWrittenAmount } from '../numbers.ts'
import { type Content, DAY, dateText, readDay, readSureDay, readTime, timeText, toNumber, type Value } from '../values.ts'
import { type Arguments, isMany, numberIn } from './define.ts'

/** What counts as a number in a cell: days and times are such too, and "$45.20". */
export function isFigure(element: Content): boolean {
  if (typeof element !== 'string') return typeof element === 'number'
  return readWrittenAmount(element) !== undefined || readTime(element) !== undefined || readSureDay(element) !== undefined
}

export class Amounts {
  readonly #numbers: number[] = []
  readonly #times: number[] = []
  /** In milliseconds. */
  readonly #days: number[] = []
  /** Times among the arguments themselves, which count beside numbers too. */
  readonly #given: number[] = []
  /** How the times and days were written. */
  readonly #texts = new Map<number, string>()
  #kind: 'number' | 'time' | 'day' = 'number'

  /** An element of cells or an array; texts of other kinds are passed over. */
  add(element: Content | undefined): void {
    const number = numberIn(element)
    if (number !== undefined) this.#numbers.push(number)
    else if (typeof element === 'string') this.#addMoment(element)
  }

  /** An argument that stands for itself. */
  addValue(value: Value): void {
    if (typeof value === 'string' && this.#addMoment(value)) {
      if (readTime(value) !== undefined) this.#given.push(toNumber(value))
    } else this.#numbers.push(toNumber(value))
  }

  #addMoment(text: string): boolean {
    const time = readTime(text)
    const day = time === undefined ? readDay(text) : undefined
    if (time !== undefined) this.#times.push(time)
    else if (day !== undefined) this.#days.push(day)
    const moment = time ?? day
    if (moment !== undefined && !this.#texts.has(moment)) this.#texts.set(moment, text)
    return moment !== undefined
  }

  /** Numbers go first. Zeros alone do not: they stand where a row of times is not filled in yet. */
  values(): number[] {
    const areNumbers = this.#numbers.some((value) => value !== 0)
    if (this.#times.length && !areNumbers) {
      this.#kind = 'time'
      return [...this.#times, ...this.#numbers]
    }
    if (!this.#numbers.length) this.#kind = 'day'
    return this.#numbers.length ? [...this.#numbers, ...this.#given] : this.#days
  }

  /** 0 for days: they have no sum. */
  sum(): Value {
    const total = this.values().reduce((sum, value) => sum + value, 0)
    return this.#kind === 'time' ? timeText(total) : this.#kind === 'day' ? 0 : total
  }

  /** A result as the values it was made from are written. */
  written(result: number): Value {
    if (this.#kind === 'number' || (this.#kind === 'day' && !this.#days.length)) return result
    const chosen = this.#texts.get(result)
    if (chosen !== undefined) return chosen
    if (this.#kind === 'time') return timeText(result)
    const isWhole = this.#days.every((day) => day % DAY === 0)
    return dateText(isWhole ? Math.floor(result / DAY) * DAY : result)
  }
}

export function collectAmounts(args: Arguments, run: Run): Amounts {
  const amounts = new Amounts()
  for (const operand of args) {
    if (!isMany(operand, run)) {
      amounts.addValue(operand.value(run))
      continue
    }
    const read = operand.block(run)
    run.spend(read.height * read.width)
    read.each((element) => amounts.add(element))
  }
  return amounts
}

/** For functions whose result is of the kind of their arguments. */
export function overAmounts(args: Arguments, run: Run, compute: (values: number[]) => number): Value {
  const amounts = collectAmounts(args, run)
  return amounts.written(compute(amounts.values()))
}
