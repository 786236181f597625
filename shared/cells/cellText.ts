// Cells as text and text as cells: for copying, pasting and filling.
import { optionLabels, type ReadCell, readableCellValue, readCell } from '../cellValues.ts'
import type { ColumnConfig, FieldType, TableColumn } from '../records/table.ts'
import type { Region } from '../sheets/region.ts'
import { dateCellText, formatDateCell, readDateCell } from './cellDates.ts'

export function cellDisplayText(column: TableColumn, value: unknown): string {
  if (value == null) return ''
  if (column.type === 'date' && typeof value === 'number') return dateCellText(column, value)
  if (column.type === 'single-select' || column.type === 'multi-select') return optionLabels(column.config.options, value).join(', ')
  if (Array.isArray(value)) return value.join(', ')
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** What a cell of the column holds for a text that is pasted or filled into it. */
export function readCellText(column: TableColumn, text: string, region?: Region): ReadCell {
  if (column.type !== 'date' || !text.trim()) return readCell(column, text, region)
  const value = readDateCell(column, text, region)
  return value === null ? { isWhole: false } : { value, isWhole: true }
}

const MONEY = /^(?:\p{Sc}|[A-Z]{3})$/u
export const isMoney = ({ prefix, suffix }: ColumnConfig) => [prefix, suffix].some((sign) => MONEY.test(sign?.trim() ?? ''))

/** As the reader's region writes it. Money that is no round sum has at least two decimals. */
export function numberText(value: unknown, config: ColumnConfig, region?: Region): string {
  const isTenth = typeof value === 'number' && /\.\d$/.test(String(value))
  const written = isTenth && isMoney(config) ? `${value}0` : String(value)
  return region?.decimalComma && typeof value === 'number' ? written.replace('.', ',') : written
}

/** The same with what stands before and after it. */
export const numberInWords = (value: unknown, config: ColumnConfig, region?: Region): string =>
  [config.prefix, numberText(value, config, region), config.suffix].filter(Boolean).join(' ')

const COUNTED: Partial<Record<FieldType, string>> = { attachment: 'file', relation: 'record', 'doc-ref': 'office file' }

/** A value in words, where nothing can be looked up. */
export function valueInWords(column: TableColumn, value: unknown, region?: Region): string {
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
  return type === 'number' && text ? numberInWords(value, config, region) : text
}

/** A cell on a page for others, who may read days in another way. Names stand in place of what it refers to. */
export function cellOnPage(column: { type?: string; config?: ColumnConfig }, value: unknown): string {
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (column.type === 'number' && typeof value === 'number') return numberInWords(value, column.config ?? {})
  const parts = [readableCellValue(column, value)].flat()
  return parts.map((part) => (typeof part === 'object' && part ? JSON.stringify(part) : String(part ?? ''))).join(', ')
}
