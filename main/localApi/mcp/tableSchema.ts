// Columns and cells as agents write them.
import { coerceCellValue, mapRowSpecToCells, readCell } from '../../../shared/cellValues.ts'
import { defaultFieldConfig, takesText } from '../../../shared/fieldTypes.ts'
import type { Cells, SelectOption, Table, TableColumn, TableSchema } from '../../../shared/records/table.ts'
import { fieldsOf, listOf, str } from './arguments.ts'

export const MCP_COLUMN_TYPES = ['text-short', 'text-long', 'number', 'checkbox', 'single-select', 'multi-select', 'date'] as const
type McpColumnType = (typeof MCP_COLUMN_TYPES)[number]
const SELECT_PALETTE = ['#6366f1', '#ec4899', '#f59e0b', '#10b981', '#06b6d4', '#8b5cf6', '#ef4444', '#84cc16'] as const

export const isSelect = (type: string): boolean => type === 'single-select' || type === 'multi-select'

let lastStamp = 0
/** Never the same twice: two columns of one id would share their values. */
export function newStamp(): string {
  lastStamp = Math.max(lastStamp + 1, Date.now())
  return lastStamp.toString(36)
}

/** A choice that keeps its words keeps its id, and the rows keep their values. */
export function selectOptions(labels: unknown, prefix: string, before: readonly SelectOption[] = []): SelectOption[] {
  return listOf(labels).map((entry, at) => {
    const label = String(entry ?? '')
    const known = before.find((option) => option.label.trim() === label.trim())
    return known ? { ...known, label } : { id: `${prefix}-${at}`, label, color: SELECT_PALETTE[at % SELECT_PALETTE.length] }
  })
}

export function schemaFromColumns(columns: unknown): { schema: TableSchema } | { error: string } {
  const given = listOf(columns)
  if (!given.length) return { error: 'columns must be a non-empty array.' }
  const stamp = newStamp()
  const built: TableColumn[] = []
  for (const [at, entry] of given.entries()) {
    const { label: name, type: kind, options } = fieldsOf(entry)
    const label = str(name)
    if (!label) return { error: `Column ${at + 1} has no label.` }
    const asked = str(kind) || 'text-short'
    const type = MCP_COLUMN_TYPES.find((known): known is McpColumnType => known === asked)
    if (!type) return { error: `Column "${label}" has type "${asked}". Use one of ${MCP_COLUMN_TYPES.join(', ')}.` }
    const hasOptions = isSelect(type) && listOf(options).length > 0
    const config = hasOptions ? { options: selectOptions(options, `o-${stamp}-${at}`) } : defaultFieldConfig(type)
    built.push({ id: `c-${stamp}-${at}`, type, label, config })
  }
  return { schema: { columns: built } }
}

export const columnLabels = ({ schema }: Table): string => schema.columns.map(({ label }) => label).join(', ')

export interface ResolvedCells {
  cells: Cells
  /** Keys that name no column. */
  unknown: string[]
  /** Columns whose value could not be taken, wholly or in part. */
  unread: string[]
}

const isEmpty = (value: unknown): boolean =>
  value === null || value === undefined || value === '' || (Array.isArray(value) && !value.length)

/** What cannot be read stays out: it would otherwise empty the cell it was meant for. */
export function resolveCells({ schema }: Table, given: Readonly<Record<string, unknown>>): ResolvedCells {
  const unread: string[] = []
  const unknown: string[] = []
  const kept: Cells = {}
  for (const [key, value] of Object.entries(given)) {
    const { cells, unrecognised } = mapRowSpecToCells(schema.columns, { [key]: value })
    unknown.push(...unrecognised)
    const column = schema.columns.find(({ id }) => Object.hasOwn(cells, id))
    if (!column) continue
    const stored = cells[column.id]
    const isLost = !takesText(column) || (isEmpty(stored) && !isEmpty(value))
    const isPart = column.type === 'multi-select' && !readCell(column, value).isWhole
    if (isLost || isPart) unread.push(column.label)
    if (!isLost) kept[column.id] = stored
  }
  return { cells: kept, unknown, unread }
}

/** What of the row was not written, for the end of an answer. */
export function leftOut({ unknown, unread }: Pick<ResolvedCells, 'unknown' | 'unread'>): string {
  const parts = [
    unknown.length ? ` (ignored unknown columns: ${unknown.join(', ')})` : '',
    unread.length ? ` (values that do not fit their column: ${unread.join(', ')})` : '',
  ]
  return parts.join('')
}

/** Why nothing of a row can be written; null when something can. */
export function refusalOf(table: Table, { cells, unread }: ResolvedCells): string | null {
  if (Object.keys(cells).length) return null
  if (unread.length) return `The values do not fit their columns: ${unread.join(', ')}.`
  return `None of the keys match a column. Columns: ${columnLabels(table)}.`
}

/** A value given by position, as the column stores it. */
export const coerceForColumn = ({ type, config }: TableColumn, value: string): unknown => coerceCellValue(type, value, config)
