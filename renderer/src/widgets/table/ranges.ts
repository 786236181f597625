// Cells by their place in the grid: ranges, and what a paste or a drag of the fill handle writes where.

import { cellDisplayText, readCellText } from '../../../../shared/cells/cellText.ts'
import { isReference } from '../../../../shared/cells/references.ts'
import { withWrittenNumbers } from '../../../../shared/cellValues.ts'
import { defaultFieldConfig, takesText } from '../../../../shared/fieldTypes.ts'
import { guessColumn } from '../../../../shared/grids.ts'
import { newId } from '../../../../shared/newId.ts'
import type { Cells, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { type Region, regionsOfRows } from '../../../../shared/sheets/region.ts'
import { extendFillSeries } from '../../../../shared/sheets/series.ts'

export interface Cell {
  r: number
  c: number
}
export interface Range {
  r0: number
  c0: number
  r1: number
  c1: number
}

export const rangeOf = (a: Cell, b: Cell): Range => ({
  r0: Math.min(a.r, b.r),
  c0: Math.min(a.c, b.c),
  r1: Math.max(a.r, b.r),
  c1: Math.max(a.c, b.c),
})
export const isSingle = ({ r0, c0, r1, c1 }: Range) => r0 === r1 && c0 === c1
const upTo = (from: number, to: number) => Array.from({ length: Math.max(0, to - from + 1) }, (_, index) => from + index)

/** The texts of a range, row by row, for others who read them by the region too. `named`: the cells with names in place of ids. */
export function textsOf(
  rows: readonly TableRow[],
  columns: readonly TableColumn[],
  { r0, c0, r1, c1 }: Range,
  region?: Region,
  named = (cells: Cells) => cells,
): string[][] {
  const chosen = columns.slice(c0, c1 + 1)
  const texts = rows.slice(r0, r1 + 1).map((row) => {
    const cells = named(row.cells)
    return chosen.map((column) => cellDisplayText(column, cells[column.id]))
  })
  const written = region ? withWrittenNumbers(texts, chosen, region) : texts
  // Elsewhere a 10 without its sign would be a hundred times as much.
  return written.map((line) => line.map((text, at) => (text && isPercentage(chosen[at]) ? `${text}%` : text)))
}
const isPercentage = (column: TableColumn | undefined) => column?.type === 'number' && column.config.suffix?.trim() === '%'

export interface CellWrites {
  cells: { id: string; cells: Cells }[]
  create: Cells[]
  /** Cells written, in rows that were there and in new ones. */
  count: number
  selection: Range
  /** Texts that their columns cannot take: these cells keep what they have. */
  unread: string[]
}

/** For what is wider than the table, so that none of it is lost. */
export function columnsForRest(block: readonly (readonly string[])[], { c0 }: Range, columns: readonly TableColumn[]): TableColumn[] {
  const widest = Math.max(0, ...block.map((line) => line.length))
  return upTo(columns.length, c0 + widest - 1).map((c) => {
    const { type, config } = guessColumn(block.map((line) => line[c - c0] ?? ''))
    return { id: newId(), label: `Column ${c + 1}`, type, config: { ...defaultFieldConfig(type), ...config } }
  })
}

/**
 * A block is repeated over a range that is a whole multiple of it; else it lies with its corner on the range's, and what is longer than
 * the table makes new rows.
 */
export function planPaste(
  block: readonly (readonly string[])[],
  range: Range,
  rows: readonly TableRow[],
  columns: readonly TableColumn[],
  /** How whoever wrote the texts writes amounts and days; absent for those of programs. */
  region?: Region,
  /** What a cell that refers to something holds for the names in a text; null when it finds them not. */
  idsNamed: (column: TableColumn, text: string) => readonly string[] | null = () => null,
): CellWrites {
  const regions = region ? regionsOfRows(block, region) : []
  const height = block.length
  const widest = Math.max(1, ...block.map((line) => line.length))
  const isRepeated = (range.r1 - range.r0 + 1) % height === 0 && (range.c1 - range.c0 + 1) % widest === 0
  const selection = isRepeated
    ? range
    : { r0: range.r0, c0: range.c0, r1: range.r0 + height - 1, c1: Math.min(columns.length - 1, range.c0 + widest - 1) }
  const writes: CellWrites = { cells: [], create: [], count: 0, selection, unread: [] }
  for (const r of upTo(selection.r0, selection.r1)) {
    const line = block[(r - range.r0) % height] ?? []
    const cells: Cells = {}
    const across = isRepeated ? upTo(range.c0, range.c1).map((_, index) => line[index % widest]) : line
    across.forEach((text, index) => {
      const column = columns[range.c0 + index]
      // No text empties what refers to something.
      if (text === undefined || !column || (!takesText(column) && !text.trim())) return
      const ids = takesText(column) ? undefined : idsNamed(column, text)
      const { value, isWhole } =
        ids === undefined ? readCellText(column, text, regions[index % widest]) : { value: ids ?? undefined, isWhole: !!ids }
      if (!isWhole) writes.unread.push(text)
      if (value !== undefined) cells[column.id] = value
    })
    const count = Object.keys(cells).length
    const row = rows[r]
    if (!row) writes.create.push(cells)
    else if (count) writes.cells.push({ id: row.id, cells })
    writes.count += count
  }
  return writes
}

export type Direction = 'down' | 'up' | 'right' | 'left'

/** The source grown in one direction as far as the cell: the one in which the pointer has gone furthest. */
export function fillTarget(source: Range, cell: Cell): { target: Range; direction: Direction } | null {
  const ways: [Direction, number, Range][] = [
    ['down', cell.r - source.r1, { ...source, r1: cell.r }],
    ['up', source.r0 - cell.r, { ...source, r0: cell.r }],
    ['right', cell.c - source.c1, { ...source, c1: cell.c }],
    ['left', source.c0 - cell.c, { ...source, c0: cell.c }],
  ]
  const [direction, distance, target] = ways.reduce((best, way) => (way[1] > best[1] ? way : best))
  return distance > 0 ? { target, direction } : null
}

export function planFill(
  source: Range,
  { target, direction }: { target: Range; direction: Direction },
  rows: readonly TableRow[],
  columns: readonly TableColumn[],
): CellWrites {
  const isUpright = direction === 'down' || direction === 'up'
  const isBackward = direction === 'up' || direction === 'left'
  const changes = new Map<string, Cells>()
  let count = 0
  for (const line of isUpright ? upTo(source.c0, source.c1) : upTo(source.r0, source.r1)) {
    const [first, last] = isUpright ? [source.r0, source.r1] : [source.c0, source.c1]
    const [from, to] = isUpright ? [target.r0, target.r1] : [target.c0, target.c1]
    const sources = isBackward ? upTo(first, last).reverse() : upTo(first, last)
    const targets = isBackward ? upTo(from, first - 1).reverse() : upTo(last + 1, to)
    const cellAt = (at: number) => (isUpright ? { row: rows[at], column: columns[line] } : { row: rows[line], column: columns[at] })
    const given = sources.map(cellAt)
    const values = given.map(({ row, column }) => (row && column ? cellDisplayText(column, row.cells[column.id]) : ''))
    const next = extendFillSeries(values, targets.length, (value) => value)
    // Records and files are no series, and no text brings them back: they are taken along as they are.
    const held = given.map(({ row, column }) => (row && column && row.cells[column.id]) ?? [])
    targets.forEach((at, index) => {
      const { row, column } = cellAt(at)
      if (!row || !column) return
      const isKept = isUpright && isReference(column)
      if (!isKept && !takesText(column)) return
      const value = isKept ? held[index % held.length] : readCellText(column, next[index] ?? '').value
      if (value === undefined) return
      changes.set(row.id, { ...changes.get(row.id), [column.id]: value })
      count++
    })
  }
  return { cells: [...changes].map(([id, cells]) => ({ id, cells })), create: [], count, selection: target, unread: [] }
}
