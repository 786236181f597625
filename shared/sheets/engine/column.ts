// One column of computed values in flat arrays, with the formulas that stand in it and those that read from it.
import { type Content, FormulaError } from '../values.ts'
import { RangeIndex } from './rangeIndex.ts'
import type { ColumnLookup } from './ranges.ts'

export const UNREAD = 0
export const BLANK = 1
export const NUMBER = 2
/** Texts, booleans and errors. */
export const OTHER = 3
/** Added to the tag of a formula whose value is no longer true; what it showed stays readable. */
export const PENDING = 8

export class Column {
  tags: Uint8Array
  numbers: Float64Array
  others: Content[] = []
  /** For each row the formula's number plus 1, or 0. */
  formulas: Int32Array | undefined
  /** For each row the first entry in the list of its readers, or 0. */
  readers: Int32Array | undefined
  /** The same for rows beyond the sheet's end. */
  farReaders: Map<number, number> | undefined
  ranges: RangeIndex | undefined
  pending = 0
  /** Cells on a circle, or stopped: every range that holds one fails. */
  broken = 0
  /** Between these rows nothing is pending; forgotten when something becomes so. */
  settledFrom = 0
  settledTo = -1
  /** Rises with every value that changes. */
  version = 0
  lookup: ColumnLookup | undefined

  constructor(capacity: number) {
    this.tags = new Uint8Array(capacity)
    this.numbers = new Float64Array(capacity)
  }

  grow(capacity: number): void {
    this.tags = enlarge(this.tags, new Uint8Array(capacity))
    this.numbers = enlarge(this.numbers, new Float64Array(capacity))
    if (this.formulas) this.formulas = enlarge(this.formulas, new Int32Array(capacity))
    if (!this.readers) return
    this.readers = enlarge(this.readers, new Int32Array(capacity))
    for (const [row, first] of this.farReaders ?? []) {
      if (row >= capacity) continue
      this.readers[row] = first
      this.farReaders?.delete(row)
    }
  }

  formulaAt(row: number): number {
    return (this.formulas?.[row] ?? 0) - 1
  }

  setFormula(row: number, formula: number): void {
    this.formulas ??= new Int32Array(this.tags.length)
    this.formulas[row] = formula + 1
  }

  firstReader(row: number): number {
    return row < this.tags.length ? (this.readers?.[row] ?? 0) : (this.farReaders?.get(row) ?? 0)
  }

  setFirstReader(row: number, first: number): void {
    this.readers ??= new Int32Array(this.tags.length)
    if (row < this.readers.length) this.readers[row] = first
    else {
      this.farReaders ??= new Map()
      this.farReaders.set(row, first)
    }
  }

  store(row: number, content: Content): void {
    if (typeof content === 'number') {
      this.tags[row] = NUMBER
      this.numbers[row] = content
    } else if (content === null) this.tags[row] = BLANK
    else {
      this.tags[row] = OTHER
      this.others[row] = content
      if (isBroken(content)) this.broken += 1
    }
  }

  /** To be called before the value of a row is no longer true. */
  forget(row: number): void {
    if (this.broken && this.tags[row] === OTHER && isBroken(this.others[row])) this.broken -= 1
  }

  firstBroken(from: number, to: number): FormulaError | undefined {
    if (!this.broken) return undefined
    for (let row = from; row <= to; row++) {
      const content = this.tags[row] === OTHER ? this.others[row] : undefined
      if (content instanceof FormulaError && content.final) return content
    }
    return undefined
  }

  watchRanges(): RangeIndex {
    this.ranges ??= new RangeIndex()
    return this.ranges
  }

  /** Calls for every pending row between two; true when there was none. */
  settled(from: number, to: number, visit: (formula: number) => void): boolean {
    if (!this.pending) return true
    const { tags } = this
    const last = Math.min(to, tags.length - 1)
    let none = true
    for (let row = from; row <= last; row++) {
      if (row === this.settledFrom && this.settledTo >= row) row = this.settledTo + 1
      if (row > last) break
      if ((tags[row] ?? 0) < PENDING) continue
      none = false
      visit(this.formulaAt(row))
    }
    if (none && last >= from) this.#remember(from, last)
    return none
  }

  #remember(from: number, to: number): void {
    if (from > this.settledTo + 1 || to < this.settledFrom - 1) {
      if (to - from < this.settledTo - this.settledFrom) return
      this.settledFrom = from
      this.settledTo = to
    } else {
      this.settledFrom = Math.min(this.settledFrom, from)
      this.settledTo = Math.max(this.settledTo, to)
    }
  }
}

const isBroken = (content: Content | undefined) => content instanceof FormulaError && content.final

function enlarge<Numbers extends Uint8Array | Int32Array | Float64Array>(from: Numbers, into: Numbers): Numbers {
  into.set(from)
  return into
}
