// Sorts a table by one of its columns. Headings, totals and whatever stands beside the table keep their places.
import { isFormula } from '../../../../shared/liveDocuments/sharedFormulas.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import {
  moveSortedFormula,
  pinsRows,
  rangesOfRows,
  readAllSorted,
  readsManyRows,
  readsRow,
  shiftFormulaRefs,
} from '../../../../shared/sheets/language/rewrite.ts'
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

/**
 * The records without their totals: down to the first formula over all of them, or in the last row over many, below cells that hold none.
 * Where several groups have subtotals, each is sorted for itself, and their headings stay.
 */
function groupsOf(sheet: Sheet, records: Selection): Selection[] {
  const { r0, c0, r1, c1 } = records
  const textAt = (r: number, c: number) => sheet.rows[r]?.[c] ?? ''
  const ranges = (r: number, c: number) => rangesOfRows(textAt(r, c))
  // Of a column that adds up as it goes, each row has one. A total over all groups may follow that of the last.
  const isRunning = (r: number, c: number, first = r0) =>
    ranges(r - 1, c).length > 0 || ranges(r + 1, c).some(([next, last]) => last === r && next >= first)
  const isHeading = (r: number, c: number) => textAt(r, c) === '' && (sheet.rows[r] ?? []).filter((text) => text !== '').length < 2
  /** The formula may leave out records at the top that have no amount. */
  const startOf = (first: number, from: number, c: number) => {
    let start = first
    while (start > from && textAt(start - 1, c) === '' && !isHeading(start - 1, c)) start -= 1
    return Math.max(start, from)
  }
  const groups: Selection[] = []
  let isOverAll = false
  let from = r0
  for (let r = r0 + 2; r <= r1; r++)
    for (let c = c0; c <= c1; c++) {
      const [first] = ranges(r, c).find(([, last]) => last === r - 1) ?? []
      if (first === undefined || (first < from && groups.length) || isRunning(r, c, first)) continue
      const start = startOf(first, from, c)
      if (!groups.length) {
        if (start > r0 && !isHeading(start - 1, c)) continue
        isOverAll = first <= r0
      }
      groups.push({ ...records, r0: start, r1: r - 1 })
      from = r + 1
      break
    }
  if (isOverAll || groups.length > 1) return groups
  // Behind a gap it stands below what it adds up; a summary beside the table does not.
  const isTotal = (c: number) =>
    c >= c0 && c <= c1
      ? ranges(r1, c).length > 0 && !isRunning(r1, c)
      : rangesOfRows(textAt(r1, c), c).some(([first, last]) => first <= r0 && last === r1 - 1)
  const hasTotal = r1 >= r0 + 2 && sheet.columns.some((_, c) => isTotal(c))
  return [{ ...records, r1: hasTotal ? r1 - 1 : r1 }]
}

/** A block without the totals below its records, which would count everything twice. Subtotals among them stay. */
export function withoutTotals(sheet: Sheet, block: Selection, shown: Shown): Selection {
  const [records, another] = groupsOf(sheet, hasHeadings(sheet, block, shown) ? { ...block, r0: block.r0 + 1 } : block)
  if (!records || another) return block
  // A sum in the middle of a list ends nothing.
  const below = sheet.rows.slice(records.r1 + 1, block.r1 + 1)
  return below.every((row) => row.some((text) => text.startsWith('='))) ? { ...block, r1: records.r1 } : block
}

export interface SortOrder {
  column: number
  direction: 'asc' | 'desc'
  /** Several rows of it are sorted alone; else the table is, in which it lies. */
  selection: Selection
}

/** The rows that change places among each other, and the columns of their table. */
function groupsToSort(sheet: Sheet, { column, selection }: SortOrder, shown: Shown): Selection[] {
  const { r0, r1 } = selection
  const isWhole = r0 === 0 && r1 >= sheet.rows.length - 1
  const isBlank = r0 === r1 && shown(r0, column) === ''
  const firstFilled = isBlank || isWhole ? sheet.rows.findIndex((_, r) => shown(r, column) !== '') : r0
  const at = Math.max(0, firstFilled)
  const block = dataRegion(sheet, { r0: at, c0: column, r1: at, c1: column }, shown)
  const table = r0 === r1 || isWhole ? block : { ...block, r0, r1 }
  const frozen = sheet.freeze?.rows ?? 0
  // All cells of a row go along, so that names behind a gap tell headings as well.
  const areHeadings = (r0: number) =>
    hasHeadings(sheet, { ...table, r0 }, shown) ||
    hasHeadings(sheet, { r0, c0: 0, r1: sheet.rows.length - 1, c1: sheet.columns.length - 1 }, shown) ||
    groupsBeside(sheet, { ...table, r0 }).some(
      (group) =>
        isInEachRow(sheet, { ...table, r0 }, group) &&
        hasHeadings(sheet, { r0, c0: group[0] ?? 0, r1: table.r1, c1: group.at(-1) ?? 0 }, shown),
    )
  const hasTitle = isTitle(sheet, table.r0, table) && areHeadings(table.r0 + 1)
  const headings = hasTitle ? 2 : areHeadings(table.r0) ? 1 : 0
  return groupsOf(sheet, { ...table, r0: table.r0 < frozen ? frozen : table.r0 + headings })
}

/** The columns beside the table that hold something in its rows, in groups that gaps part. */
function groupsBeside(sheet: Sheet, { r0, c0, r1, c1 }: Selection): number[][] {
  const rows = sheet.rows.slice(r0, r1 + 1)
  const groups: number[][] = [[]]
  for (const c of sheet.columns.keys()) {
    if ((c < c0 || c > c1) && rows.some((row) => row[c])) groups.at(-1)?.push(c)
    else groups.push([])
  }
  return groups.filter((group) => group.length)
}

/** Then it belongs to the records: a gap does not part them. */
const isInEachRow = ({ rows }: Sheet, { r0, r1 }: Selection, group: readonly number[]): boolean =>
  rows.slice(r0, r1 + 1).every((row) => group.some((c) => row[c]))

/** What adds the table up, or is looked up by its place. All other columns go along with their rows. */
function columnsThatStay(sheet: Sheet, table: Selection): Set<number> {
  const records = sheet.rows.slice(table.r0, table.r1 + 1)
  const staying = groupsBeside(sheet, table).filter(
    (group) =>
      !isInEachRow(sheet, table, group) &&
      (records.some((row) => group.some((c) => readsManyRows(row[c] ?? ''))) ||
        sheet.rows.some((row) => row.some((text) => pinsRows(text, table, group)))),
  )
  return new Set(staying.flat())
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

export function sortSheet(sheet: Sheet, by: SortOrder, shown: Shown): { sheet: Sheet } | { refused: string } {
  if (!sheet.rows.some((_, r) => shown(r, by.column) !== ''))
    return { refused: 'This column is empty. Choose a cell in the column to sort by.' }
  const groups = groupsToSort(sheet, by, shown).filter(({ r0, r1 }) => r0 <= r1)
  if (!groups.length) return { refused: 'Frozen rows are not sorted, and there is nothing below them.' }
  if (sheet.merges?.some(({ r1, r2 }) => r1 !== r2 && groups.some((group) => r1 <= group.r1 && r2 >= group.r0)))
    return { refused: 'Merged cells that span several rows cannot be sorted. Unmerge them first.' }
  return { sheet: groups.reduce((sorted, group) => sortGroup(sorted, group, by, shown), sheet) }
}

function withWholeTotals(sheet: Sheet, table: Selection): Sheet {
  const isEmpty = (r: number, c: number) => !sheet.rows[r]?.[c]
  const isOutside = (r: number) => r < table.r0 || r > table.r1
  const rows = sheet.rows.map((row, r) =>
    isOutside(r) && row.some(readsManyRows) ? row.map((text) => (readsManyRows(text) ? readAllSorted(text, table, isEmpty) : text)) : row,
  )
  return { ...sheet, rows }
}

/** Blanks come last in either direction. */
function sortGroup(sheet: Sheet, table: Selection, by: SortOrder, shown: Shown): Sheet {
  const keys = sheet.rows.map((_, r) => shown(r, by.column).trim())
  const sign = by.direction === 'asc' ? 1 : -1
  const order = sheet.rows.map((_, r) => r)
  const sorted = order.slice(table.r0, table.r1 + 1).sort((one, other) => {
    const [a = '', b = ''] = [keys[one], keys[other]]
    if (a === '' || b === '') return a === b ? one - other : a === '' ? 1 : -1
    return sign * compareValues(a, b) || one - other
  })
  const places = [...order.slice(0, table.r0), ...sorted, ...order.slice(table.r1 + 1)]
  if (places.every((old, index) => old === index)) return sheet
  // Outline groups and rules belong to places, formats and heights to their rows.
  const { rowGroups, condRules, validations, charts, pivots, printArea, repeatRows } = sheet
  const kept = { rowGroups, condRules, validations, charts, pivots, printArea, repeatRows }
  const moved = {
    ...arrangeSheet(withWholeTotals(sheet, table), 'row', rearrangement(places)),
    ...Object.fromEntries(Object.entries(kept).filter(([, value]) => value)),
  }
  const textAt = (r: number, c: number) => sheet.rows[r]?.[c] ?? ''
  // Both are moved, since that writes them in one way.
  const areAlike = (from: number, to: number, c: number) =>
    shiftFormulaRefs(textAt(from, c), to - from + 2, 0) === shiftFormulaRefs(textAt(to, c), 2, 0)
  /** Formulas that go on from row to row, as a balance does, belong to their places. The first one may begin it in its own way. */
  const goesOn = (c: number) => {
    const [first, next] = [table.r0, table.r0 + 1]
    if ((textAt(first, c) && !isFormula(textAt(first, c))) || !isFormula(textAt(next, c))) return false
    if (!areAlike(next, first, c) && !readsRow(textAt(next, c), first)) return false
    for (let r = next + 1; r <= table.r1; r++) if (!areAlike(next, r, c)) return false
    return true
  }
  const placed = sheet.columns.map((_, c) => goesOn(c))
  const rows = moved.rows.map((row, index) => {
    const old = places[index] ?? index
    const distance = index - old
    if (!distance || !(placed.includes(true) || row.some(isFormula))) return row
    return row.map((text, c) => {
      if (placed[c]) return textAt(index, c)
      return isFormula(text) ? moveSortedFormula(text, distance, table) : text
    })
  })
  return keepColumns({ ...moved, rows }, sheet, columnsThatStay(sheet, table))
}
