// How a function is written down: its arguments as the user reads them, what it does, and its code.
import type { Block } from '../engine/blocks.ts'
import type { Operand, Run } from '../engine/run.ts'
import { readAmount, readWrittenAmount } from '../numbers.ts'
import { type Content, FormulaError, fail, readTime, toBoolean, toNumber, toText, type Value } from '../values.ts'

export type Arguments = readonly Operand[]
export type ValueCode = (args: Arguments, run: Run) => Value
export type ArrayCode = (args: Arguments, run: Run) => Block

export interface SheetFunction {
  /** The arguments by name; those in brackets may be left out, and "…" repeats. */
  readonly args: string
  readonly about: string
  /** The least and the most arguments. */
  readonly takes: readonly [number, number]
  readonly value?: ValueCode
  /** For functions that give more than one value. */
  readonly array?: ArrayCode
}
export type FunctionTable = Readonly<Record<string, SheetFunction>>

function countArguments(args: string): readonly [number, number] {
  const names = args ? args.split(', ') : []
  const repeats = names.at(-1) === '…'
  const needed = names.filter((name) => name !== '…' && !name.startsWith('[')).length
  return [needed, repeats ? 255 : names.length]
}

/** A function of one value. */
export const define = (args: string, about: string, value: ValueCode): SheetFunction => ({
  args,
  about,
  takes: countArguments(args),
  value,
})

/** A function that gives an array, or one of its arguments whole. */
export const defineArray = (args: string, about: string, array: ArrayCode, value?: ValueCode): SheetFunction => ({
  args,
  about,
  takes: countArguments(args),
  array,
  ...(value ? { value } : {}),
})

/** A number for a function that needs one: a text that is none is an error, not 0. */
export function numberFrom(given: Content): number {
  if (given instanceof FormulaError) throw given
  return typeof given === 'string' ? (readAmount(given) ?? readTime(given) ?? fail('#VALUE!')) : toNumber(given ?? 0)
}

/** The argument at a place, or what stands for it when it is left out. */
export const number = (args: Arguments, run: Run, at: number, absent = 0): number => {
  const operand = args[at]
  return operand ? numberFrom(operand.content(run)) : absent
}
/** A count: cut off towards zero. */
export const count = (args: Arguments, run: Run, at: number, absent = 0): number => Math.trunc(number(args, run, at, absent))
export const text = (args: Arguments, run: Run, at: number, absent = ''): string => {
  const operand = args[at]
  if (!operand) return absent
  const read = toText(operand.value(run))
  run.spend(read.length >> 5)
  return read
}
export const truth = (args: Arguments, run: Run, at: number, absent = false): boolean => {
  const operand = args[at]
  return operand ? toBoolean(operand.value(run)) : absent
}
export const content = (args: Arguments, run: Run, at: number): Content => args[at]?.content(run) ?? null
/** The same without a price, for functions that ask an index instead of walking the cells. */
export const cellsOf = (args: Arguments, run: Run, at: number): Block => (args[at] ?? fail('#VALUE!')).block(run)
export const block = (args: Arguments, run: Run, at: number): Block => {
  const read = cellsOf(args, run, at)
  run.spend(read.height * read.width)
  return read
}

/** Whether an argument stands for cells or an array: then only what is a number there counts as one. */
export const isMany = (operand: Operand, run: Run): boolean => operand.many || operand.area(run) !== undefined

/** What an element of cells or an array adds to a sum: a number, or an amount as people write it. Errors are raised. */
export function numberIn(element: Content | undefined): number | undefined {
  if (typeof element === 'number') return element
  if (element instanceof FormulaError) throw element
  return typeof element === 'string' ? readWrittenAmount(element) : undefined
}

/** Every number in ranges and arrays, and every other argument read as a number. */
export function eachNumber(args: Arguments, run: Run, visit: (value: number) => void): void {
  for (const operand of args) {
    if (!isMany(operand, run)) {
      visit(toNumber(operand.value(run)))
      continue
    }
    const read = operand.block(run)
    run.spend(read.height * read.width)
    read.each((element) => {
      const value = numberIn(element)
      if (value !== undefined) visit(value)
    })
  }
}

export function collectNumbers(args: Arguments, run: Run): number[] {
  const numbers: number[] = []
  eachNumber(args, run, (value) => void numbers.push(value))
  return numbers
}
