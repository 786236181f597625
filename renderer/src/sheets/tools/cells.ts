// Writing into the cells of a tab. Only rows that change are copied: all others stay the same arrays, by which the calculator knows
// what to compute again.
import { MAX_COLUMNS, MAX_ROWS } from '../../../../shared/sheets/address.ts'
import type { Merge, Sheet } from '../../../../shared/sheets/body.ts'
import type { Selection } from '../grid/types.ts'
import { growSheet } from './structure.ts'

export type CellWriter = (r: number, c: number, before: string) => string | undefined

/** Sets each cell of an area to what the writer gives; undefined leaves it. The sheet must reach that far. */
export function writeArea(sheet: Sheet, { r0, c0, r1, c1 }: Selection, write: CellWriter): Sheet {
  let rows: string[][] | undefined
  for (let r = r0; r <= Math.min(r1, sheet.rows.length - 1); r++) {
    const before = sheet.rows[r] ?? []
    let row: string[] | undefined
    for (let c = c0; c <= Math.min(c1, sheet.columns.length - 1); c++) {
      const text = write(r, c, before[c] ?? '')
      if (text === undefined || text === (before[c] ?? '')) continue
      row ??= Array.from({ length: Math.max(before.length, sheet.columns.length) }, (_, index) => before[index] ?? '')
      row[c] = text
    }
    if (!row) continue
    rows ??= sheet.rows.slice()
    rows[r] = row
  }
  return rows ? { ...sheet, rows } : sheet
}

export const setCell = (sheet: Sheet, r: number, c: number, text: string): Sheet =>
  writeArea(growSheet(sheet, r + 1, c + 1), { r0: r, c0: c, r1: r, c1: c }, () => text)

export const longestRow = (block: readonly (readonly string[])[]): number =>
  block.reduce((longest, row) => Math.max(longest, row.length), 0)

export type BlockTransform = (text: string, r: number, c: number, blockRow: number, blockColumn: number) => string
const asItIs: BlockTransform = (text) => text

export function writeBlockAt(sheet: Sheet, row: number, column: number, block: readonly (readonly string[])[], transform = asItIs): Sheet {
  const width = longestRow(block)
  if (!width) return sheet
  const grown = growSheet(sheet, row + block.length, column + width)
  const area = { r0: row, c0: column, r1: Math.min(row + block.length, MAX_ROWS) - 1, c1: Math.min(column + width, MAX_COLUMNS) - 1 }
  return writeArea(grown, area, (r, c) => {
    const text = block[r - row]?.[c - column]
    return text === undefined ? undefined : transform(text, r, c, r - row, c - column)
  })
}

/** Every cell of the range gets the value, or what the transform makes of it there. */
export const fillRangeWith = (sheet: Sheet, range: Selection, value: string, transform = asItIs): Sheet =>
  writeArea(growSheet(sheet, range.r1 + 1, range.c1 + 1), range, (r, c) => transform(value, r, c, r - range.r0, c - range.c0))

/** Repeats the block over a range that is a whole multiple of it; else writes it once, from the range's corner. */
export function pasteBlockIntoRange(sheet: Sheet, range: Selection, block: readonly (readonly string[])[], transform = asItIs): Sheet {
  const [height, width] = [block.length, longestRow(block)]
  if (!width) return sheet
  const [rows, columns] = [range.r1 - range.r0 + 1, range.c1 - range.c0 + 1]
  const isTiled = rows % height === 0 && columns % width === 0 && (rows > height || columns > width)
  if (!isTiled) return writeBlockAt(sheet, range.r0, range.c0, block, transform)
  return writeArea(growSheet(sheet, range.r1 + 1, range.c1 + 1), range, (r, c) => {
    const [i, j] = [(r - range.r0) % height, (c - range.c0) % width]
    return transform(block[i]?.[j] ?? '', r, c, i, j)
  })
}

const touches = (merge: Merge, { r0, c0, r1, c1 }: Selection) => merge.r1 <= r1 && merge.r2 >= r0 && merge.c1 <= c1 && merge.c2 >= c0

/** Until every merge that the range touches lies inside it; one may lead to the next. */
export function growRangeToMerges({ merges }: Sheet, range: Selection): Selection {
  let grown = range
  for (let before: Selection | null = null; merges?.length && before !== grown; ) {
    before = grown
    for (const merge of merges) {
      const { r0, c0, r1, c1 } = grown
      if (!touches(merge, grown) || (merge.r1 >= r0 && merge.r2 <= r1 && merge.c1 >= c0 && merge.c2 <= c1)) continue
      grown = { r0: Math.min(r0, merge.r1), c0: Math.min(c0, merge.c1), r1: Math.max(r1, merge.r2), c1: Math.max(c1, merge.c2) }
    }
  }
  return grown
}

export const mergeOf = (sheet: Sheet, { r0, c0, r1, c1 }: Selection): Merge | undefined =>
  sheet.merges?.find((merge) => merge.r1 === r0 && merge.c1 === c0 && merge.r2 === r1 && merge.c2 === c1)

/** Joins the cells of a range, whose first one keeps its text; a range that is a merge comes apart again. */
export function toggleMerge(sheet: Sheet, range: Selection): Sheet {
  const own = mergeOf(sheet, range)
  if (own) return { ...sheet, merges: (sheet.merges ?? []).filter((merge) => merge !== own) }
  if (range.r0 === range.r1 && range.c0 === range.c1) return sheet
  const others = (sheet.merges ?? []).filter((merge) => !touches(merge, range))
  const emptied = writeArea(sheet, range, (r, c) => (r === range.r0 && c === range.c0 ? undefined : ''))
  return { ...emptied, merges: [...others, { r1: range.r0, c1: range.c0, r2: range.r1, c2: range.c1 }] }
}
