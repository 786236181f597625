// Styles and rules of cells that come from outside: snippets, the clipboard, files.
import { isObject } from '../records/common.ts'
import type { CellFormat, NumberFormat, ValidationRule } from './body.ts'

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

export function sanitizeNumberFormat(value: unknown): NumberFormat | null {
  if (!isObject(value)) return null
  const { kind, decimals, thousands, symbol, pattern } = value
  if (kind === 'general') return { kind }
  if (kind === 'date') return typeof pattern === 'string' ? { kind, pattern } : null
  if (!isNumber(decimals)) return null
  if (kind === 'number') return { kind, decimals, ...(typeof thousands === 'boolean' && { thousands }) }
  if (kind === 'percent') return { kind, decimals }
  return kind === 'currency' && typeof symbol === 'string' ? { kind, decimals, symbol } : null
}

export function sanitizeCellFormat(value: unknown): CellFormat | null {
  if (!isObject(value)) return null
  const format: CellFormat = {}
  for (const key of ['bold', 'italic', 'underline'] as const) if (typeof value[key] === 'boolean') format[key] = value[key]
  for (const key of ['color', 'bg', 'fontFamily'] as const) if (isText(value[key])) format[key] = value[key]
  const { align } = value
  if (align === 'left' || align === 'center' || align === 'right') format.align = align
  const numFmt = sanitizeNumberFormat(value.numFmt)
  if (numFmt) format.numFmt = numFmt
  return Object.keys(format).length ? format : null
}

const COMPARISONS = ['gt', 'lt', 'ge', 'le', 'eq', 'between'] as const

export function sanitizeValidationRule(value: unknown): ValidationRule['rule'] | null {
  if (!isObject(value)) return null
  const { kind, values, op, value: first, value2 } = value
  if (kind === 'textNotEmpty') return { kind }
  if (kind === 'list') return Array.isArray(values) ? { kind, values: values.filter((one) => typeof one === 'string') } : null
  const comparison = COMPARISONS.find((one) => one === op)
  if (kind !== 'number' || !comparison || !isNumber(first)) return null
  return { kind, op: comparison, value: first, ...(isNumber(value2) && { value2 }) }
}
