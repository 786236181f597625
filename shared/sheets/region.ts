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

/** "1.000.000" tells no less, but only of its own column, and where something is in doubt there: "612.345.678" may be a telephone. */
const SEVERAL_GROUPS = /^[^\d.,]*[1-9]\d{0,2}([.,])\d{3}(?:\1\d{3})+[^\d.,]*$/
function pointedGroupsOf(text: string): boolean | undefined {
  const [, mark] = SEVERAL_GROUPS.exec(text) ?? []
  return mark && readAmount(text) !== undefined ? mark === '.' : undefined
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
    decimalComma: commas[c] ?? (texts.some((text) => IN_TWO_WAYS.test(text)) ? firstOf(texts, pointedGroupsOf) : undefined) ?? decimalComma,
    monthFirst: firstOf(texts, monthFirstOf) ?? own.monthFirst,
  }))
}

const IN_TWO_WAYS = /^([^\d.,]*[1-9]\d{0,2})([.,])(\d{3})([^\d.,]*)$/
/** An amount that is read by the region, in the way that everybody reads: "1.125" as "1.1250", and "1,234" as "1234". */
export function inOneWay(text: string): string {
  if (!IN_TWO_WAYS.test(text) || readAmount(text) === undefined) return text
  return text.replace(IN_TWO_WAYS, (_, whole, mark, rest, after) => `${whole}${mark === '.' ? `.${rest}0` : rest}${after}`)
}

/** "13.625", "$1,234.50". */
const POINTED = /^[^\d.,]*(?:\d+|[1-9]\d{0,2}(?:,\d{3})+)(?:\.\d+)?[^\d.,]*$/

/** An amount as it is written where the comma parts decimals; all else stays. */
export function withDecimalComma(text: string): string {
  const amount = /[.,]/.test(text) && POINTED.test(text) ? readAmount(text) : undefined
  if (amount === undefined) return text
  const other = text.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.'))
  return readAmount(settleAmount(other, { decimalComma: true })) === amount ? other : text
}

/** "14.30" and "3.0" may be a time and a version: no result of a formula ends so. */
const MAY_BE_TEXT = /^\d+\.\d?0$/

/**
 * Cells that leave a sheet for places where the region tells what an amount is: "1.125" would be read as 1125 there, and goes as "1,125"
 * with the other figures of its column. All else stays as it is: where something beside it would turn it, it is written as "1,1250".
 */
export function writeRows(rows: readonly (readonly string[])[], region: Region): string[][] {
  const isMisread = (text: string) => inOneWay(text) !== text
  const misread = regionsOfRows(rows, region).map(
    ({ decimalComma }, c) => (decimalComma || region.decimalComma) && rows.some((row) => isMisread(row[c] ?? '')),
  )
  if (!misread.includes(true)) return rows.map((row) => [...row])
  const ofFigures = misread.map((is, c) => is && region.decimalComma && !rows.some((row) => MAY_BE_TEXT.test(row[c] ?? '')))
  const written = rows.map((row) => row.map((text, c) => (ofFigures[c] ? withDecimalComma(text) : text)))
  const isRead = regionsOfRows(written, region).map(({ decimalComma }, c) => !misread[c] || (ofFigures[c] && decimalComma))
  const inOwnWay = (text: string) => (region.decimalComma ? withDecimalComma(inOneWay(text)) : inOneWay(text))
  return rows.map((row, r) => row.map((text, c) => (isRead[c] || !isMisread(text) ? (written[r]?.[c] ?? text) : inOwnWay(text))))
}
