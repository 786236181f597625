// Sorts all rows of a tab by one column.
import { headerDisplayName } from '../../../../shared/sheets/address.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { shiftFormulaRefs } from '../../../../shared/sheets/language/rewrite.ts'
import { readAmount } from '../../../../shared/sheets/numbers.ts'
import { arrangeSheet, rearrangement } from './structure.ts'

const collator = new Intl.Collator(undefined, { numeric: true })

/** Numbers before texts; the order of a sheet wherever values are sorted. */
export function compareValues(one: string, other: string): number {
  const [a, b] = [readAmount(one), readAmount(other)]
  if (a !== undefined && b !== undefined) return a - b
  if (a !== undefined || b !== undefined) return a === undefined ? 1 : -1
  return collator.compare(one, other)
}

const SAMPLE = 100
/** Names over figures in the first row: people write headings there without freezing them. */
function hasHeadings({ rows, columns }: Sheet, shown: (r: number, c: number) => string): boolean {
  // Columns with names of their own need no others.
  if (columns.some(headerDisplayName)) return false
  const names = columns.map((_, c) => shown(0, c).trim())
  const filled = names.filter((name) => name !== '')
  if (filled.length < 2 || filled.some((name) => /^[\d.,+-]/.test(name)) || new Set(filled).size < filled.length) return false
  return names.some((name, c) => {
    const below = rows.slice(1, SAMPLE).map((_, r) => shown(r + 1, c))
    const values = name ? below.filter((text) => text !== '') : []
    return values.length > 1 && values.every((text) => readAmount(text) !== undefined)
  })
}

/** Frozen rows are headings and stay. Blanks come last in either direction. */
export function sortSheet(
  sheet: Sheet,
  column: number,
  direction: 'asc' | 'desc',
  shown: (r: number, c: number) => string,
): { sheet: Sheet } | { refused: string } {
  if (sheet.merges?.some(({ r1, r2 }) => r1 !== r2))
    return { refused: 'Merged cells that span several rows cannot be sorted. Unmerge them first.' }
  const frozen = Math.min(sheet.freeze?.rows || (hasHeadings(sheet, shown) ? 1 : 0), sheet.rows.length)
  const keys = sheet.rows.map((_, r) => shown(r, column).trim())
  const sign = direction === 'asc' ? 1 : -1
  const order = sheet.rows.map((_, r) => r)
  const sorted = order.slice(frozen).sort((one, other) => {
    const [a = '', b = ''] = [keys[one], keys[other]]
    if (a === '' || b === '') return a === b ? one - other : a === '' ? 1 : -1
    return sign * compareValues(a, b) || one - other
  })
  const places = [...order.slice(0, frozen), ...sorted]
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
    return hasFormula ? row.map((text) => (text.trimStart().startsWith('=') ? shiftFormulaRefs(text, distance, 0) : text)) : row
  })
  return { sheet: { ...moved, rows } }
}
