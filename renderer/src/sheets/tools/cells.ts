// Writing into the cells of a tab. Only rows that change are copied: all others stay the same arrays, by which the calculator knows
// what to compute again.
import { cellKey, MAX_COLUMNS, MAX_ROWS } from '../../../../shared/sheets/address.ts'
import type { CellFormat, Merge, Sheet } from '../../../../shared/sheets/body.ts'
import { currencyOf } from '../../../../shared/sheets/currencies.ts'
import { formatAt } from '../../../../shared/sheets/formats.ts'
import { growSheet } from '../../../../shared/sheets/structure.ts'
import type { Cell, Selection } from '../grid/types.ts'

export type CellWriter = (r: number, c: number, before: string) => string | undefined

const touches = (merge: Merge, { r0, c0, r1, c1 }: Selection) => merge.r1 <= r1 && merge.r2 >= r0 && merge.c1 <= c1 && merge.c2 >= c0
/** Part of a merge, but not the cell that shows. */
const isCovered = ({ r1, c1, r2, c2 }: Merge, r: number, c: number) => r >= r1 && r <= r2 && c >= c1 && c <= c2 && (r !== r1 || c !== c1)

/**
 * Sets each cell of an area to what the writer gives; undefined leaves it. The sheet must reach that far. Cells that a merge covers
 * can only be emptied: nobody would see what stands there, but formulas would count it.
 */
export function writeArea(sheet: Sheet, { r0, c0, r1, c1 }: Selection, write: CellWriter): Sheet {
  const merges = (sheet.merges ?? []).filter((merge) => touches(merge, { r0, c0, r1, c1 }))
  let rows: string[][] | undefined
  for (let r = r0; r <= Math.min(r1, sheet.rows.length - 1); r++) {
    const before = sheet.rows[r] ?? []
    let row: string[] | undefined
    for (let c = c0; c <= Math.min(c1, sheet.columns.length - 1); c++) {
      const text = write(r, c, before[c] ?? '')
      if (text === undefined || text === (before[c] ?? '')) continue
      if (text !== '' && merges.length && merges.some((merge) => isCovered(merge, r, c))) continue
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

/** An amount in euros stays one where the cells show dollars. `meant` is the currency of one that has no sign of its own. */
export function inOwnCurrency(sheet: Sheet, { r0, c0, r1, c1 }: Selection, meant?: (r: number, c: number) => string | undefined): Sheet {
  const changed: Record<string, CellFormat> = {}
  for (let r = r0; r <= Math.min(r1, sheet.rows.length - 1); r++) {
    for (let c = c0; c <= Math.min(c1, sheet.columns.length - 1); c++) {
      const format = formatAt(sheet, r, c)
      if (format?.numFmt?.kind !== 'currency') continue
      const symbol = currencyOf(sheet.rows[r]?.[c] ?? '') ?? meant?.(r, c)
      if (!symbol || format.numFmt.symbol?.includes(symbol.trim())) continue
      changed[cellKey(r, c)] = { ...format, numFmt: { ...format.numFmt, symbol } }
    }
  }
  return Object.keys(changed).length ? { ...sheet, formats: { ...sheet.formats, ...changed } } : sheet
}

export const longestRow = (block: readonly (readonly string[])[]): number =>
  block.reduce((longest, row) => Math.max(longest, row.length), 0)

/** What is written in a place; undefined leaves what is there. */
export type BlockTransform = (text: string, r: number, c: number, blockRow: number, blockColumn: number) => string | undefined
const asItIs: BlockTransform = (text) => text

/** Merges come apart where a block has texts for the cells that they cover. */
function makeRoomFor(sheet: Sheet, area: Selection, textAt: (r: number, c: number) => string | undefined): Sheet {
  const isInTheWay = (merge: Merge) => {
    if (!touches(merge, area)) return false
    for (let r = Math.max(merge.r1, area.r0); r <= Math.min(merge.r2, area.r1); r++)
      for (let c = Math.max(merge.c1, area.c0); c <= Math.min(merge.c2, area.c1); c++)
        if (isCovered(merge, r, c) && textAt(r, c)) return true
    return false
  }
  const merges = sheet.merges?.filter((merge) => !isInTheWay(merge))
  return merges && merges.length !== sheet.merges?.length ? { ...sheet, merges } : sheet
}

export function writeBlockAt(sheet: Sheet, row: number, column: number, block: readonly (readonly string[])[], transform = asItIs): Sheet {
  const width = longestRow(block)
  if (!width) return sheet
  const grown = growSheet(sheet, row + block.length, column + width)
  const area = { r0: row, c0: column, r1: Math.min(row + block.length, MAX_ROWS) - 1, c1: Math.min(column + width, MAX_COLUMNS) - 1 }
  const textAt = (r: number, c: number) => block[r - row]?.[c - column]
  return writeArea(makeRoomFor(grown, area, textAt), area, (r, c) => {
    const text = textAt(r, c)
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
  const placeIn = (r: number, c: number) => [(r - range.r0) % height, (c - range.c0) % width] as const
  const textAt = (r: number, c: number) => {
    const [i, j] = placeIn(r, c)
    return block[i]?.[j] ?? ''
  }
  const grown = growSheet(sheet, range.r1 + 1, range.c1 + 1)
  return writeArea(makeRoomFor(grown, range, textAt), range, (r, c) => transform(textAt(r, c), r, c, ...placeIn(r, c)))
}

const isAll = (from: number, to: number, count: number) => count > 1 && from === 0 && to >= count - 1
export const areWholeLines = ({ rows, columns }: Sheet, { r0, c0, r1, c1 }: Selection): boolean =>
  isAll(r0, r1, rows.length) || isAll(c0, c1, columns.length)

/**
 * Until every merge that the range touches lies inside it; one may lead to the next. Whole rows and columns stay as they are: a title
 * merged over a table must not bring all columns along with one.
 */
export function growRangeToMerges(sheet: Sheet, range: Selection): Selection {
  const { merges } = sheet
  if (areWholeLines(sheet, range)) return range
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

/** The cell itself, or the one that shows where a merge covers it. */
export function shownCell({ merges }: Sheet, cell: Cell): Cell {
  const merge = merges?.find((one) => isCovered(one, cell.r, cell.c))
  return merge ? { r: merge.r1, c: merge.c1 } : cell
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
