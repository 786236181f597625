// How a cell's value is shown under its number format: the same in the grid, in print and in every copy of cells.
import { readDate } from '../../readDate.ts'
import type { NumberFormat } from '../../sheets/body.ts'
import { fixedText, groupThousands, readAmount } from '../../sheets/numbers.ts'

const MONTH_ABBREVIATIONS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'] as const
const two = (value: number) => String(value).padStart(2, '0')
const TOKENS: Readonly<Record<string, (date: Date) => string>> = {
  YYYY: (date) => String(date.getUTCFullYear()).padStart(4, '0'),
  YY: (date) => two(date.getUTCFullYear() % 100),
  MMM: (date) => MONTH_ABBREVIATIONS[date.getUTCMonth()] ?? '',
  MM: (date) => two(date.getUTCMonth() + 1),
  M: (date) => String(date.getUTCMonth() + 1),
  DD: (date) => two(date.getUTCDate()),
  D: (date) => String(date.getUTCDate()),
  HH: (date) => two(date.getUTCHours()),
  mm: (date) => two(date.getUTCMinutes()),
  ss: (date) => two(date.getUTCSeconds()),
}

/** Fills in the tokens from left to right, the longer ones first; other characters stay. */
export const formatDatePattern = (date: Date, pattern: string): string =>
  pattern.replace(/YYYY|YY|MMM|MM|M|DD|D|HH|mm|ss/g, (token) => TOKENS[token]?.(date) ?? token)

const readDecimals = (decimals: unknown) => (typeof decimals === 'number' && decimals > 0 ? Math.min(Math.trunc(decimals), 100) : 0)

/** What is no number or date for its format stays as it is. A value is given in full, since texts are cut to 6 decimals. */
export function formatCellValue(value: string | number | undefined, format?: NumberFormat): string {
  const text = String(value ?? '')
  if (text === '' || !format || format.kind === 'general') return text
  if (format.kind === 'date') {
    // A year alone, or how many days lie between two, is no moment of 1970.
    const time = /^\s*[1-9]\d{0,3}\s*$/.test(text) ? null : readDate(text)
    return time === null ? text : formatDatePattern(new Date(time), format.pattern ?? '')
  }
  const number = typeof value === 'number' ? value : readAmount(text)
  if (number === undefined || !Number.isFinite(number)) return text
  const size = fixedText(number, readDecimals(format.decimals), format.kind === 'percent' ? 2 : 0)
  // The sign follows what is shown, so that no "-0.00" appears.
  const sign = number < 0 && /[1-9]/.test(size) ? '-' : ''
  switch (format.kind) {
    case 'number':
      return sign + (format.thousands ? groupThousands(size) : size)
    case 'currency':
      return `${sign}${format.symbol ?? ''}${groupThousands(size)}`
    case 'percent':
      return `${sign}${size}%`
    default:
      return text
  }
}
