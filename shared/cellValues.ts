// Values of table cells: read from what people, models and files write, and carried over when a column changes its type.
import { emptyFieldValue } from './fieldTypes.ts'
import { readDate, readLocalDate } from './readDate.ts'
import type { Cells, ColumnConfig, TableColumn } from './records/table.ts'
import { readAmount } from './sheets/numbers.ts'
import { type Region, settleAmount } from './sheets/region.ts'

const TEXT_TYPES: ReadonlySet<string> = new Set(['text-short', 'text-long', 'text-rich'])
const TICKED: ReadonlySet<string> = new Set(['true', 'yes', 'y', '1', '✓', 'done', 'checked'])

/**
 * A whole text as a number, plain or as people write amounts: "1,200", "€89.50", "12,50". Null when it is none. With the region of whoever
 * typed it, "1.200" is what they mean by it.
 */
export function readNumber(text: string, region?: Region): number | null {
  const trimmed = text.trim()
  // It may be meant as 8 or as 0.08.
  if (trimmed.endsWith('%')) return null
  return readAmount(region ? settleAmount(trimmed, region) : trimmed) ?? null
}

const normal = (text: string) => text.trim().toLowerCase()

function optionId(config: ColumnConfig, text: string): string | null {
  const options = config.options ?? []
  const wanted = normal(text)
  return (options.find((option) => normal(option.label) === wanted) ?? options.find((option) => option.id === text.trim()))?.id ?? null
}

function asText(value: unknown): string {
  if (value == null) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** The value stored in a column of that type for what somebody wrote. */
export function coerceCellValue(type: string, value: unknown, config: ColumnConfig = {}): unknown {
  if (type === 'checkbox' && typeof value === 'boolean') return value
  if (type === 'number' && typeof value === 'number') return Number.isFinite(value) ? value : null
  if (type === 'date' && typeof value === 'number') return Number.isFinite(value) ? value : null
  const text = asText(value).trim()
  switch (type) {
    case 'text-short':
    case 'text-long':
    case 'text-rich':
      return text
    case 'number':
      return readNumber(text)
    case 'checkbox':
      return TICKED.has(text.toLowerCase())
    case 'single-select':
      return optionId(config, text)
    case 'multi-select': {
      const parts = Array.isArray(value) ? value.map(asText) : text.split(',')
      const ids = parts.filter((part) => part.trim()).map((part) => optionId(config, part))
      return [...new Set(ids.filter((id) => id !== null))]
    }
    case 'date':
      return config.withTime ? readLocalDate(text) : readDate(text)
    default:
      return emptyFieldValue(type)
  }
}

/** Cells by column id from a row written by column ids or labels; keys that name no column are given back. */
export function mapRowSpecToCells(
  columns: readonly TableColumn[],
  row: Readonly<Record<string, unknown>>,
): { cells: Cells; unrecognised: string[] } {
  const byId = new Map(columns.map((column) => [column.id, column]))
  const byLabel = new Map(columns.toReversed().map((column) => [normal(column.label), column]))
  const cells = new Map<string, unknown>()
  const unrecognised: string[] = []
  for (const [key, value] of Object.entries(row)) {
    const column = byId.get(key) ?? byLabel.get(normal(key))
    if (column) cells.set(column.id, coerceCellValue(column.type, value, column.config))
    else unrecognised.push(key)
  }
  return { cells: Object.fromEntries(cells), unrecognised }
}

const two = (value: number) => String(value).padStart(2, '0')

/** What a cell says to somebody who only reads: days and the names of options where numbers and ids are kept. Others stay as they are. */
export function readableCellValue({ type, config }: { type?: string; config?: ColumnConfig }, value: unknown): unknown {
  if (type === 'date' && typeof value === 'number' && isDay(value)) {
    const date = new Date(value)
    if (!config?.withTime) return date.toISOString().slice(0, 10)
    const day = `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
    return `${day} ${two(date.getHours())}:${two(date.getMinutes())}`
  }
  if (type !== 'single-select' && type !== 'multi-select') return value
  const labelOf = (id: unknown) => config?.options?.find((option) => option.id === id)?.label ?? id
  return Array.isArray(value) ? value.map(labelOf) : labelOf(value)
}

const isPlainText = (type: string) => type === 'text-short' || type === 'text-long'

/** A cell's value after its column changed from one type to another. The first rule that fits decides. */
export function convertCellValue(from: string, to: string, value: unknown, region?: Region): unknown {
  if (from === to) return value
  if (value == null) return emptyFieldValue(to)
  if (TEXT_TYPES.has(from) && TEXT_TYPES.has(to)) return value
  if (isPlainText(to)) return toPlainText(from, value)
  switch (to) {
    case 'number':
      if (isPlainText(from)) return leadingNumber(asText(value), region)
      if (from === 'date') return typeof value === 'number' ? value : null
      return from === 'checkbox' ? Number(value === true) : null
    case 'date':
      if (isPlainText(from)) return readDate(asText(value), region?.monthFirst)
      return from === 'number' && typeof value === 'number' ? value : null
    case 'checkbox':
      if (from === 'number') return value !== 0
      return isPlainText(from) && asText(value).trim() !== ''
    default:
      return emptyFieldValue(to)
  }
}

function toPlainText(from: string, value: unknown): string {
  if (from === 'number') return asText(value)
  if (from === 'checkbox') return value === true ? 'true' : ''
  if (from === 'date' && typeof value === 'number') return isDay(value) ? new Date(value).toISOString().slice(0, 10) : ''
  return ''
}

// Beyond this a Date holds no time and toISOString throws; years past 9999 are written in another form.
const isDay = (time: number) => time >= -62_167_219_200_000 && time < 253_402_300_800_000

function leadingNumber(text: string, region: Region | undefined): number | null {
  const value = Number.parseFloat(text)
  return readNumber(text, region) ?? (Number.isFinite(value) ? value : null)
}
