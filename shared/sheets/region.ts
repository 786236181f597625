// How the user's region writes days and amounts: "1/5/2026" and "1.200" mean one thing here and another there.
import { readAmount } from './numbers.ts'

export interface Region {
  /** 1/5/2026 is 5 January. */
  monthFirst: boolean
  /** 1.200 is twelve hundred, and 1,200 little more than one. */
  decimalComma: boolean
}

const partsOf = (locale: string | undefined) => ({
  day: new Intl.DateTimeFormat(locale).formatToParts(0).map(({ type }) => type),
  decimal: new Intl.NumberFormat(locale).formatToParts(0.5).find(({ type }) => type === 'decimal')?.value,
})

/** How the user's region writes; another one for tests. */
export function regionOf(locale?: string): Region {
  const { day, decimal } = partsOf(locale)
  return { monthFirst: day.indexOf('month') < day.indexOf('day') && day[0] !== 'year', decimalComma: decimal === ',' }
}

const SINGLE_GROUP = /^([^\d.,]*)([1-9]\d{0,2})((?:\.\d{3})+|,\d{3})([^\d.,]*)$/

/** An amount that only the region tells, written so that everybody reads the same: "1.200" and "1,200" are "1200" and "1.200" there. */
export function settleAmount(text: string, { decimalComma }: Pick<Region, 'decimalComma'>): string {
  const group = decimalComma ? SINGLE_GROUP.exec(text) : null
  if (!group) return text
  const [, before, whole, rest = '', after] = group
  return `${before}${whole}${rest.startsWith(',') ? rest.replace(',', '.') : rest.replaceAll('.', '')}${after}`
}

const COMMA_DECIMALS = /^[^\d.,]*\d[\d.]*,\d{1,2}[^\d.,]*$/
const POINT_DECIMALS = /^[^\d.,]*(?:0|\d[\d,]*(?=\.(?:\d{1,2}|\d{4,})\D*$))\.\d+[^\d.,]*$/

/** Whether a text tells how amounts are meant beside it. "USB 3.0" is no amount. */
function decimalCommaOf(text: string): boolean | undefined {
  const isComma = text.includes(',') && COMMA_DECIMALS.test(text)
  if (!isComma && !(text.includes('.') && POINT_DECIMALS.test(text))) return undefined
  return readAmount(text) === undefined ? undefined : isComma
}

// Two digits for the year only after slashes: 12-34-56 is an account.
const NUMBERED_DAY = /^\s*(\d{1,2})(?:([/.-])(\d{1,2})\2\d{4}|\/(\d{1,2})\/\d{2})(?!\d)/

function monthFirstOf(text: string): boolean | undefined {
  const [, first, , second, shortSecond] = NUMBERED_DAY.exec(text) ?? []
  if (Number(first) > 12) return false
  return Number(second ?? shortSecond) > 12 || undefined
}

const firstOf = <T>(texts: Iterable<string>, read: (text: string) => T | undefined): T | undefined => {
  for (const text of texts) {
    const found = read(text)
    if (found !== undefined) return found
  }
  return undefined
}

/**
 * For rows from elsewhere: how each of their columns writes amounts and days. One that can only be read one way tells how the others are
 * meant, first those of its own column.
 */
export function regionsOfRows(rows: readonly (readonly string[])[], own: Region): Region[] {
  const width = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
  const columns = Array.from({ length: width }, (_, c) => rows.map((row) => row[c] ?? ''))
  const commas = columns.map((texts) => firstOf(texts, decimalCommaOf))
  const decimalComma = commas.find((found) => found !== undefined) ?? own.decimalComma
  return columns.map((texts, c) => ({
    decimalComma: commas[c] ?? decimalComma,
    monthFirst: firstOf(texts, monthFirstOf) ?? own.monthFirst,
  }))
}
