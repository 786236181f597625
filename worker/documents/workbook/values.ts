// What the text of a cell is to other spreadsheet programs.
import { readDate } from '../../../shared/readDate.ts'
import type { CellFormat, NumberFormat } from '../../../shared/sheets/body.ts'
import { formulaForWorkbook } from '../../../shared/sheets/language/workbookFormulas.ts'
import { DAY, readTime } from '../../../shared/sheets/values.ts'
import { xmlText } from '../ooxml.ts'

const zeros = (count: number | undefined): string => (count && count > 0 ? `.${'0'.repeat(Math.min(30, count))}` : '')

export function toExcelNumFmt(format: NumberFormat | undefined): string | undefined {
  if (!format) return undefined
  switch (format.kind) {
    case 'general':
      return undefined
    case 'percent':
      return `0${zeros(format.decimals)}%`
    case 'currency':
      return `"${format.symbol.replaceAll('"', '')}"#,##0${zeros(format.decimals)}`
    case 'date':
      return 'yyyy-mm-dd'
    default:
      return `${format.thousands ? '#,##0' : '0'}${zeros(format.decimals)}`
  }
}

export type CellContent =
  { formula: string } | { number: number; code?: string } | { date: Date; code?: string } | { flag: boolean } | { text: string } | null

const NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d{1,3})?$/i
/** A whole number with more is that of a card or an account, and would lose its last digits. A fraction may be as long as it likes. */
const MOST_WHOLE_DIGITS = 15

const EPOCH = 25_569
/** Days since the one that files count from. */
export const serialOf = (date: Date): number => date.getTime() / DAY + EPOCH

/** Files count a 29th of February 1900, which never was: days before it would become others, and those before 1900 none. */
const FIRST_SURE_DAY = Date.UTC(1900, 2, 1)

const ISO_DAY = /^\d{4}-\d{2}-\d{2}([ T]\d{2}:\d{2}(:\d{2})?)?$/
const LENGTH_OF_TIME = /^-?\d{1,7}:[0-5]\d(:[0-5]\d)?(?: ?([ap]m))?$/i

/** Dates and times are texts here, and other programs compute with numbers only. */
export function momentOf(text: string): CellContent {
  const [day, clock, seconds] = ISO_DAY.exec(text) ?? []
  const time = day ? readDate(day) : null
  if (time !== null && time < FIRST_SURE_DAY) return { text }
  if (time !== null) return { date: new Date(time), code: `yyyy-mm-dd${clock ? ` hh:mm${seconds && seconds !== ':00' ? ':ss' : ''}` : ''}` }
  const [length, withSeconds, half] = LENGTH_OF_TIME.exec(text) ?? []
  const days = length ? readTime(length) : undefined
  const hours = half ? 'h' : /^0\d/.test(text) ? '[hh]' : '[h]'
  return days === undefined ? null : { number: days, code: `${hours}:mm${withSeconds ? ':ss' : ''}${half ? ' AM/PM' : ''}` }
}

/** Most cells of long sheets are such numbers, and need no other look. */
const SIMPLE_NUMBER = /^-?(?:0|[1-9]\d{0,14})(?:\.\d{1,15})?$/

export function contentOf(cell: string, format?: CellFormat): CellContent {
  if (SIMPLE_NUMBER.test(cell) && format?.numFmt?.kind !== 'date') return { number: Number(cell) }
  if (!cell.trim()) return null
  const text = xmlText(cell)
  if (text.startsWith('=')) {
    const formula = formulaForWorkbook(text)
    return formula === undefined ? { text } : { formula: xmlText(formula) }
  }
  // Words about a formula: a file tells them from one by itself.
  if (text.startsWith("'=") && formulaForWorkbook(text.slice(1)) !== undefined) return { text: text.slice(1) }
  const plain = text.trim()
  if (format?.numFmt?.kind === 'date') {
    const time = /^\d+$/.test(plain) ? null : readDate(plain)
    if (time !== null) return time < FIRST_SURE_DAY ? { text } : { date: new Date(time) }
    // A year alone stays one, as a number of days does: both would be days soon after 1900.
    if (/^(?:0|[1-9]\d{0,3})(?:\.\d+)?$/.test(plain)) return { number: Number(plain), code: 'General' }
  }
  const moment = momentOf(plain)
  if (moment) return moment
  if (plain === 'TRUE' || plain === 'FALSE') return { flag: plain === 'TRUE' }
  if (!NUMBER.test(plain)) return { text }
  const whole = plain.replace(/^[+-]?0*|[.e].*$/gi, '')
  if (whole.length > MOST_WHOLE_DIGITS || !Number.isFinite(Number(plain))) return { text }
  // A number with zeros in front, such as 007, keeps them as its format.
  return { number: Number(plain), ...(/^0\d+$/.test(plain) && { code: '0'.repeat(plain.length) }) }
}

/** Six, three or eight digits; eight begin with how opaque it is. */
export function hexToArgb(color: string | undefined): string | undefined {
  const digits = color?.replace('#', '').trim() ?? ''
  if (!/^(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.test(digits)) return undefined
  if (digits.length === 8) return digits.toUpperCase()
  return `FF${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`.toUpperCase()
}

/** The tab with the values of long lists. */
export const CHOICES = 'Choices'

/** Names as workbooks take them: 31 characters, without some signs, each only once. */
export function tabNames(names: readonly string[]): string[] {
  const taken = new Set<string>()
  return names.map((name) => {
    const plain =
      xmlText(name)
        .replace(/[:\\/?*[\]]/g, '-')
        .replace(/^'+|'+$/g, '')
        .trim() || 'Sheet'
    let own = plain.slice(0, 31)
    for (let count = 2; taken.has(own.toLowerCase()); count++) {
      const end = ` (${count})`
      own = plain.slice(0, 31 - end.length) + end
    }
    taken.add(own.toLowerCase())
    return own
  })
}
