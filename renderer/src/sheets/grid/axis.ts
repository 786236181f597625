// Where the rows or columns of a sheet lie: running sums of their sizes, so that any place is found without counting.

export const COLUMN_WIDTH = 100
export const ROW_HEIGHT = 24
/** The column of row numbers, and the row of column headers. */
export const ROW_HEADER = 44
export const COLUMN_HEADER = 44

const NONE: ReadonlySet<number> = new Set()

export class Axis {
  readonly count: number
  readonly hidden: ReadonlySet<number>
  /** Where each begins; one more than there are, for the end of the last. */
  readonly #starts: Float64Array

  constructor(count: number, usual: number, sizes: Readonly<Record<number, number>> = {}, hidden: ReadonlySet<number> = NONE) {
    this.count = count
    this.hidden = hidden
    const own = new Map(Object.entries(sizes).map(([index, size]) => [Number(index), size]))
    const starts = new Float64Array(count + 1)
    let at = 0
    for (let index = 0; index < count; index++) {
      starts[index] = at
      if (hidden.size && hidden.has(index)) continue
      const size = own.size ? own.get(index) : undefined
      at += size !== undefined && size > 0 ? size : usual
    }
    starts[count] = at
    this.#starts = starts
  }

  get total(): number {
    return this.#starts[this.count] ?? 0
  }
  start(index: number): number {
    return this.#starts[Math.min(Math.max(index, 0), this.count)] ?? 0
  }
  /** Nothing for what is hidden. */
  size(index: number): number {
    return this.start(index + 1) - this.start(index)
  }

  /** The one that is drawn at a place; the first or last beyond the ends. */
  at(place: number): number {
    let [low, high] = [0, this.count - 1]
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if ((this.#starts[middle] ?? 0) <= place) low = middle
      else high = middle - 1
    }
    while (low > 0 && this.size(low) === 0) low -= 1
    return low
  }

  /** The next one that is drawn in a direction; the same when there is none. */
  next(index: number, step: number): number {
    for (let to = index + step; to >= 0 && to < this.count; to += step) if (!this.hidden.has(to)) return to
    return index
  }
}
