// Sorts a table by one of its columns. Headings, totals and whatever stands beside the table keep their places.
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { moveSortedFormula, rangesOfRows, readsManyRows } from '../../../../shared/sheets/language/rewrite.ts'
import { readAmount } from '../../../../shared/sheets/numbers.ts'
import { arrangeSheet, rearrangement } from '../../../../shared/sheets/structure.ts'
import { readDay, readTime } from '../../../../shared/sheets/values.ts'
import type { Selection } from '../grid/types.ts'
import { hasHeadings, isTitle } from './headings.ts'
import { dataRegion } from './region.ts'

const collator = new Intl.Collator(undefined, { numeric: true })

/** Numbers before texts; the order of a sheet wherever values are sorted. */
export function compareValues(one: string, other: string): number {
  const [a, b] = [readAmount(one), readAmount(other)]
  if (a !== undefined && b !== undefined) return a - b
  if (a !== undefined || b !== undefined) return a === undefined ? 1 : -1
  for (const read of [readDay, readTime]) {
    const [first, second] = [read(one), read(other)]
    if (first !== undefined && second !== undefined) return first - second
  }
  return collator.compare(one, other)
}

type Shown = (r: number, c: number) => string

/** Where the totals begin: with a formula over all records above it, or in the last row over many, below cells that hold none. */
function firstTotal(sheet: Sheet, { r0, c0, r1, c1 }: Selection): number {
  const ranges = (r: number, c: number) => rangesOfRows(sheet.rows[r]?.[c] ?? '')
  const isTotal = (r: number, c: number) =>
    ranges(r, c).some(([first, last]) => r === r1 || (first <= r0 && last === r - 1)) &&
    // Of a column that adds up as it goes, each row has one.
    !ranges(r - 1, c).length &&
    !ranges(r + 1, c).some(([, last]) => last === r)
  for (let r = r0 + 2; r <= r1; r++) for (let c = c0; c <= c1; c++) if (isTotal(r, c)) return r
  return r1 + 1
}

export interface SortOrder {
  column: number
  direction: 'asc' | 'desc'
  /** Several rows of it are sorted alone; else the table is, in which it lies. */
  selection: Selection
}

/** The rows that change places, and the columns of their table. */
function tableOf(sheet: Sheet, { column, selection }: SortOrder, shown: Shown): Selection {
  const { r0, r1 } = selection
  const isWhole = r0 === 0 && r1 >= sheet.rows.length - 1
  const isBlank = r0 === r1 && shown(r0, column) === ''
  const firstFilled = isBlank || isWhole ? sheet.rows.findIndex((_, r) => shown(r, column) !== '') : r0
  const at = Math.max(0, firstFilled)
  const block = dataRegion(sheet, { r0: at, c0: column, r1: at, c1: column }, shown)
  const table = r0 === r1 || isWhole ? block : { ...block, r0, r1 }
  const frozen = sheet.freeze?.rows ?? 0
  const below = { ...table, r0: table.r0 + 1 }
  const hasTitle = isTitle(sheet, table.r0) && hasHeadings(sheet, below, shown)
  const headings = hasTitle ? 2 : hasHeadings(sheet, table, shown) ? 1 : 0
  const records = { ...table, r0: table.r0 < frozen ? frozen : table.r0 + headings }
  return { ...records, r1: firstTotal(sheet, records) - 1 }
}

/** Columns beside the table that add it up. All others go along with their rows: a gap does not part a record. */
function columnsThatStay(sheet: Sheet, { r0, c0, r1, c1 }: Selection): Set<number> {
  const staying = new Set<number>()
  let group: number[] = []
  let hasTotal = false
  for (let c = 0; c <= sheet.columns.length; c++) {
    const texts = c < c0 || c > c1 ? sheet.rows.slice(r0, r1 + 1).flatMap((row) => row[c] || []) : []
    if (texts.length) {
      group.push(c)
      const sums = texts.filter(readsManyRows).length
      hasTotal ||= sums > 0 && sums <= r1 - r0
      continue
    }
    if (hasTotal) for (const one of group) staying.add(one)
    group = []
    hasTotal = false
  }
  return staying
}

function keepColumns(moved: Sheet, before: Sheet, staying: ReadonlySet<number>): Sheet {
  if (!staying.size) return moved
  const rows = moved.rows.map((row, r) => {
    const old = before.rows[r] ?? []
    if (row === old) return row
    // Rows from a file end with their own last cell, and what stays may lie beyond it.
    return Array.from({ length: Math.max(row.length, old.length) }, (_, c) => (staying.has(c) ? old : row)[c] ?? '')
  })
  const isStaying = ([key]: [string, unknown]) => staying.has(Number(key.slice(key.indexOf(',') + 1)))
  const others = Object.entries(moved.formats ?? {}).filter((entry) => !isStaying(entry))
  const formats = Object.fromEntries([...others, ...Object.entries(before.formats ?? {}).filter(isStaying)])
  return { ...moved, rows, ...(before.formats && { formats }) }
}

/** Blanks come last in either direction. */
export function sortSheet(sheet: Sheet, by: SortOrder, shown: Shown): { sheet: Sheet } | { refused: string } {
  const table = tableOf(sheet, by, shown)
  if (sheet.merges?.some(({ r1, r2 }) => r1 !== r2 && r1 <= table.r1 && r2 >= table.r0))
    return { refused: 'Merged cells that span several rows cannot be sorted. Unmerge them first.' }
  const keys = sheet.rows.map((_, r) => shown(r, by.column).trim())
  const sign = by.direction === 'asc' ? 1 : -1
  const order = sheet.rows.map((_, r) => r)
  const sorted = order.slice(table.r0, table.r1 + 1).sort((one, other) => {
    const [a = '', b = ''] = [keys[one], keys[other]]
    if (a === '' || b === '') return a === b ? one - other : a === '' ? 1 : -1
    return sign * compareValues(a, b) || one - other
  })
  const places = [...order.slice(0, table.r0), ...sorted, ...order.slice(table.r1 + 1)]
  if (places.every((old, index) => old === index)) return { sheet }
  // Outline groups and rules belong to places, formats and heights to their rows.
  const { rowGroups, condRules, validations, charts, pivots, printArea, repeatRows } = sheet
  const kept = { rowGroups, condRules, validations, charts, pivots, printArea, repeatRows }
  const moved = {
    ...arrangeSheet(sheet, 'row', rearrangement(places)),
    ...Object.fromEntries(Object.entries(kept).filter(([, value]) => value)),
  }
  const rows = moved.rows.map((row, index) => {
    const distance = index - (places[index] ?? index)
    const hasFormula = distance !== 0 && row.some((text) => text.trimStart().startsWith('='))
    return hasFormula ? row.map((text) => (text.trimStart().startsWith('=') ? moveSortedFormula(text, distance, table) : text)) : row
  })
  return { sheet: keepColumns({ ...moved, rows }, sheet, columnsThatStay(sheet, table)) }
}
