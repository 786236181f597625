// Which rows a table shows: what can be asked of each type of column, and the answer of one cell.

import { cellDay } from '../../../../../shared/cells/cellDates.ts'
import { newId } from '../../../../../shared/newId.ts'
import type { FieldType, TableColumn, TableRow } from '../../../../../shared/records/table.ts'
import type { FilterRule, TableFilter } from '../types.ts'

export const OPERATORS = {
  contains: 'contains',
  'not-contains': 'does not contain',
  is: 'is',
  'is-not': 'is not',
  gt: 'is more than',
  lt: 'is less than',
  gte: 'is at least',
  lte: 'is at most',
  before: 'is before',
  after: 'is after',
  'on-or-before': 'is on or before',
  'on-or-after': 'is on or after',
  'is-any-of': 'is any of',
  'has-all-of': 'has all of',
  'has-none-of': 'has none of',
  'is-checked': 'is ticked',
  'is-unchecked': 'is not ticked',
  'is-empty': 'is empty',
  'is-not-empty': 'is not empty',
} as const
export type Operator = keyof typeof OPERATORS

const TEXT: readonly Operator[] = ['contains', 'not-contains', 'is', 'is-not', 'is-empty', 'is-not-empty']
const REFERENCES: readonly Operator[] = ['is-not-empty', 'is-empty']
/** The first one is that of a new rule: without a value it must leave every row where it is. */
const OFFERED: Record<FieldType, readonly Operator[]> = {
  'text-short': TEXT,
  'text-long': TEXT,
  'text-rich': TEXT,
  number: ['is', 'is-not', 'gt', 'lt', 'gte', 'lte', 'is-empty', 'is-not-empty'],
  checkbox: ['is-checked', 'is-unchecked'],
  'single-select': ['is', 'is-not', 'is-any-of', 'is-empty', 'is-not-empty'],
  'multi-select': ['has-all-of', 'is-any-of', 'has-none-of', 'is-empty', 'is-not-empty'],
  date: ['is', 'before', 'after', 'on-or-before', 'on-or-after', 'is-empty', 'is-not-empty'],
  attachment: REFERENCES,
  relation: REFERENCES,
  'doc-ref': REFERENCES,
  button: [],
}

export const operatorsOf = ({ type }: Pick<TableColumn, 'type'>): readonly Operator[] => OFFERED[type] ?? []
export const isFilterable = (column: Pick<TableColumn, 'type'>): boolean => operatorsOf(column).length > 0
export const takesList = (operator: string): boolean => operator === 'is-any-of' || operator === 'has-all-of' || operator === 'has-none-of'
const NO_VALUE: ReadonlySet<string> = new Set(['is-empty', 'is-not-empty', 'is-checked', 'is-unchecked'])
export const takesValue = (operator: string): boolean => !NO_VALUE.has(operator)

export const newRule = (column: TableColumn): FilterRule => ({
  id: newId(),
  columnId: column.id,
  operator: operatorsOf(column)[0] ?? 'is-not-empty',
})

/** The value stays where the new operator reads it in the same way. */
export function withOperator({ value, ...rule }: FilterRule, operator: string): FilterRule {
  const isKept = value !== undefined && takesValue(operator) && takesList(operator) === takesList(rule.operator)
  return { ...rule, operator, ...(isKept && { value }) }
}

const listOf = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : [])
const textOf = (value: unknown): string => (value == null ? '' : String(value))
function numberOf(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}

/** A box that is not ticked says something too: it is never empty. */
export function isEmptyCell({ type }: Pick<TableColumn, 'type'>, value: unknown): boolean {
  if (type === 'checkbox') return false
  return value == null || (typeof value === 'string' && !value.trim()) || (Array.isArray(value) && !value.length)
}

function compare(operator: string, a: number, b: number): boolean {
  switch (operator) {
    case 'is':
      return a === b
    case 'is-not':
      return a !== b
    case 'gt':
    case 'after':
      return a > b
    case 'lt':
    case 'before':
      return a < b
    case 'gte':
    case 'on-or-after':
      return a >= b
    case 'lte':
    case 'on-or-before':
      return a <= b
    default:
      return true
  }
}

function compareTexts(operator: string, cell: string, wanted: string): boolean {
  switch (operator) {
    case 'contains':
      return cell.includes(wanted)
    case 'not-contains':
      return !cell.includes(wanted)
    case 'is':
      return cell === wanted
    case 'is-not':
      return cell !== wanted
    default:
      return true
  }
}

function compareLists(operator: string, cell: readonly string[], wanted: readonly string[]): boolean {
  const isHeld = (id: string) => cell.includes(id)
  if (operator === 'is-any-of') return wanted.some(isHeld)
  if (operator === 'has-all-of') return wanted.every(isHeld)
  return operator !== 'has-none-of' || !wanted.some(isHeld)
}

export function evaluateFilterRule(
  { operator, value }: Pick<FilterRule, 'operator' | 'value'>,
  column: TableColumn,
  cell: unknown,
): boolean {
  if (operator === 'is-empty') return isEmptyCell(column, cell)
  if (operator === 'is-not-empty') return !isEmptyCell(column, cell)
  if (operator === 'is-checked') return cell === true
  if (operator === 'is-unchecked') return cell !== true
  if (!takesList(operator) && (value == null || value === '')) return true
  // Left from another type: its value is no number, which would hide every row.
  if ((column.type === 'number' || column.type === 'date') && !operatorsOf(column).some((offered) => offered === operator)) return true
  switch (column.type) {
    case 'text-short':
    case 'text-long':
    case 'text-rich':
      return compareTexts(operator, textOf(cell).toLowerCase(), textOf(value).toLowerCase())
    case 'number': {
      const [own, wanted] = [numberOf(cell), numberOf(value)]
      return own !== null && wanted !== null && compare(operator, own, wanted)
    }
    case 'date': {
      const [day, wanted] = [cellDay(column, cell), numberOf(value)]
      return day !== null && wanted !== null && compare(operator, day, cellDay({ config: {} }, wanted) ?? wanted)
    }
    case 'single-select':
      return operator === 'is-any-of' ? listOf(value).includes(textOf(cell)) : compareTexts(operator, textOf(cell), textOf(value))
    case 'multi-select':
    case 'relation':
    case 'attachment':
      return compareLists(operator, listOf(cell), listOf(value))
    default:
      return true
  }
}

/** Rules about columns that are gone are left aside. */
export function filterRows(
  columns: readonly TableColumn[],
  rows: readonly TableRow[],
  filter: TableFilter | undefined,
): readonly TableRow[] {
  const rules = (filter?.rules ?? []).flatMap((rule) => {
    const column = columns.find(({ id }) => id === rule.columnId)
    return column ? [(row: TableRow) => evaluateFilterRule(rule, column, row.cells[column.id])] : []
  })
  if (!rules.length) return rows
  return rows.filter(
    filter?.conjunction === 'or' ? (row) => rules.some((holds) => holds(row)) : (row) => rules.every((holds) => holds(row)),
  )
}
