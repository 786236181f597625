// Cells as text and text as cells: for copying, pasting and filling.
import { coerceCellValue } from '../cellValues.ts'
import type { ColumnConfig, FieldType, TableColumn } from '../records/table.ts'
import { dateCellText, formatDateCell, readDateCell } from './cellDates.ts'

/** The chosen options; an id whose option is gone stays as it is. */
function optionTexts(column: TableColumn, value: unknown): string {
  const labels = new Map(column.config.options?.map(({ id, label }) => [id, label]))
  return [value]
    .flat()
    .map((id) => labels.get(String(id)) ?? String(id))
    .join(', ')
}

export function cellDisplayText(column: TableColumn, value: unknown): string {
  if (value == null) return ''
  if (column.type === 'date' && typeof value === 'number') return dateCellText(column, value)
  if (column.type === 'single-select' || column.type === 'multi-select') return value === '' ? '' : optionTexts(column, value)
  if (Array.isArray(value)) return value.join(', ')
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** What a cell of the column holds for a text. */
export const readCellText = (column: TableColumn, text: string): unknown =>
  column.type === 'date' ? readDateCell(column, text) : coerceCellValue(column.type, text, column.config)

const MONEY = /^(?:\p{Sc}|[A-Z]{3})$/u
export const isMoney = ({ prefix, suffix }: ColumnConfig) => [prefix, suffix].some((sign) => MONEY.test(sign?.trim() ?? ''))

/** With what stands before and after it. Money that is no round sum keeps both its decimals. */
export function numberInWords(value: unknown, config: ColumnConfig): string {
  const hasPence = typeof value === 'number' && !Number.isInteger(value) && isMoney(config)
  const text = hasPence ? value.toFixed(2) : String(value)
  return [config.prefix, text, config.suffix].filter(Boolean).join(' ')
}

const COUNTED: Partial<Record<FieldType, string>> = { attachment: 'file', relation: 'record', 'doc-ref': 'office file' }

/** A value in words, where nothing can be looked up. */
export function valueInWords(column: TableColumn, value: unknown): string {
  const { type, config } = column
  const counted = COUNTED[type]
  if (counted) {
    const count = Array.isArray(value) ? value.length : 0
    return count ? `${count} ${counted}${count === 1 ? '' : 's'}` : ''
  }
  if (type === 'checkbox') return value ? 'Yes' : 'No'
  if (type === 'button') return config.label || 'Run'
  if (type === 'date') return formatDateCell(column, value)
  const text = cellDisplayText(column, value)
  return type === 'number' && text ? numberInWords(value, config) : text
}
