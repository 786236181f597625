// What is kept of ranges once they were read: their sums, and where a value stands.
import type { FormulaError } from '../values.ts'

/** Everything that sums and counts ask of a range, gathered in one pass. */
export interface RangeTotals {
  sum: number
  /** What the sum has lost so far to rounding. */
  rest: number
  numbers: number
  least: number
  greatest: number
  /** Of texts such as "8:30", in days, and how many there are. */
  time: number
  times: number
  days: number
  /** The first error in reading order. */
  error: FormulaError | undefined
  filled: number
}

export type LookupKey = number | string

export interface ColumnLookup {
  version: number
  from: number
  to: number
  /** Undefined until the column is searched a second time without a change. */
  places: Map<LookupKey, number | number[]> | undefined
}
