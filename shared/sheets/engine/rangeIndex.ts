// Finds the ranges that hold a changed cell without looking at the others: each range stands at the smallest
// power-of-two block of rows that contains it, sorted there by its first and by its last row.
import type { Rect } from '../address.ts'

export interface WatchedRange extends Rect {
  /** The formulas that read it. */
  readonly readers: number[]
}

interface Bucket {
  ranges: WatchedRange[]
  /** Sorted when first asked after a change. */
  byStart: WatchedRange[] | undefined
  byEnd: WatchedRange[] | undefined
}

export class RangeIndex {
  readonly #levels: (Map<number, Bucket> | undefined)[] = []
  readonly #known = new Map<string, WatchedRange>()

  /** One record for all formulas that read the same range. */
  watch(rect: Rect, reader: number): WatchedRange | undefined {
    const key = `${rect.r1},${rect.r2},${rect.c1},${rect.c2}`
    const known = this.#known.get(key)
    if (known) {
      known.readers.push(reader)
      return undefined
    }
    const range = { r1: rect.r1, c1: rect.c1, r2: rect.r2, c2: rect.c2, readers: [reader] }
    this.#known.set(key, range)
    this.add(range)
    return range
  }

  add(range: WatchedRange): void {
    const level = 32 - Math.clz32(range.r1 ^ range.r2)
    let buckets = this.#levels[level]
    if (!buckets) {
      buckets = new Map()
      this.#levels[level] = buckets
    }
    const bucket = buckets.get(range.r2 >> level)
    if (bucket) {
      bucket.ranges.push(range)
      bucket.byStart = bucket.byEnd = undefined
    } else buckets.set(range.r2 >> level, { ranges: [range], byStart: undefined, byEnd: undefined })
  }

  /** Every range that holds the row. */
  at(row: number, visit: (range: WatchedRange) => void): void {
    for (let level = 0; level < this.#levels.length; level++) {
      const bucket = this.#levels[level]?.get(row >> level)
      if (!bucket) continue
      // All ranges here cross the middle of the block, so one end decides.
      const middle = level ? ((row >> level) << level) + (1 << (level - 1)) : row
      if (row < middle) {
        bucket.byStart ??= bucket.ranges.toSorted((a, b) => a.r1 - b.r1)
        for (const range of bucket.byStart) {
          if (range.r1 > row) break
          visit(range)
        }
      } else {
        bucket.byEnd ??= bucket.ranges.toSorted((a, b) => b.r2 - a.r2)
        for (const range of bucket.byEnd) {
          if (range.r2 < row) break
          visit(range)
        }
      }
    }
  }
}
