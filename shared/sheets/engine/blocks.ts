// Blocks of values that functions take and give: computed arrays, and ranges, which are read in place and never copied.
import type { Rect } from '../address.ts'
import { type Content, contentValue, failWith, type Value } from '../values.ts'

export interface Area extends Rect {
  /** Index of the tab in the workbook. */
  tab: number
}

export abstract class Block {
  abstract readonly height: number
  abstract readonly width: number
  /** The cells it was read from; undefined when it was computed. */
  readonly area: Area | undefined = undefined
  /** Undefined past the end of a shorter row. */
  abstract at(r: number, c: number): Content | undefined

  /** Every element row by row, until `visit` gives true. */
  each(visit: (content: Content, r: number, c: number) => unknown): void {
    for (let r = 0; r < this.height; r++)
      for (let c = 0; c < this.width; c++) {
        const content = this.at(r, c)
        if (content !== undefined && visit(content, r, c) === true) return
      }
  }

  flat(): Content[] {
    const all: Content[] = []
    this.each((content) => void all.push(content))
    return all
  }

  row(r: number): Content[] {
    const row: Content[] = []
    for (let c = 0; c < this.width; c++) row.push(this.at(r, c) ?? null)
    return row
  }

  rows(): Content[][] {
    return Array.from({ length: this.height }, (_, r) => this.row(r))
  }

  /** Where one value is needed: the only element, or the first of a computed array. */
  single(): Value {
    if (this.area && this.height * this.width > 1) return failWith('A range stands where one value is needed.')
    return contentValue(this.at(0, 0))
  }
}

export const LARGEST_ARRAY = 1_000_000

export function checkArraySize(height: number, width: number): void {
  if (!(height * width <= LARGEST_ARRAY)) failWith('The array has more than 1,000,000 elements.')
}

export class ArrayBlock extends Block {
  readonly height: number
  readonly width: number
  readonly #rows: readonly (readonly Content[])[]

  constructor(rows: readonly (readonly Content[])[]) {
    super()
    this.#rows = rows
    this.height = rows.length
    this.width = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
    checkArraySize(this.height, this.width)
  }

  at(r: number, c: number): Content | undefined {
    return this.#rows[r]?.[c]
  }
}

/** An array made element by element. */
export function buildBlock(height: number, width: number, element: (r: number, c: number) => Content): Block {
  checkArraySize(height, width)
  const rows: Content[][] = []
  for (let r = 0; r < height; r++) {
    const row: Content[] = []
    for (let c = 0; c < width; c++) row.push(element(r, c))
    rows.push(row)
  }
  return new ArrayBlock(rows)
}
