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

/** "13.625", "$1,234.50". */
const POINTED = /^[^\d.,]*(?:\d+|\d{1,3}(?:,\d{3})+)(?:\.\d+)?[^\d.,]*$/
const withOtherMarks = (text: string) => text.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.'))

/** An amount with the marks of the region; all else stays. */
function withMarksOf(region: Region, text: string): string {
  const other = /[.,]/.test(text) ? withOtherMarks(text) : text
  if (other === text) return text
  const amount = POINTED.test(region.decimalComma ? text : other) ? readAmount(text) : undefined
  return amount !== undefined && readAmount(settleAmount(other, region)) === amount ? other : text
}

/**
 * Cells that leave a sheet for places where the region tells what an amount is: "1.125" would be read as 1125 there, and goes as "1,125".
 * With it go all amounts by which its column is read; where none has to change, the texts stay as they are.
 */
export function writeRows(rows: readonly (readonly string[])[], region: Region): string[][] {
  const mayBeMisread = regionsOfRows(rows, region).map(({ decimalComma }) => decimalComma || region.decimalComma)
  const isMisread = (text: string) => {
    const settled = settleAmount(text, { decimalComma: true })
    const amount = settled === text ? undefined : readAmount(text)
    return amount !== undefined && amount !== readAmount(settled)
  }
  const misread = new Set(mayBeMisread.flatMap((may, c) => (may && rows.some((row) => isMisread(row[c] ?? '')) ? [c] : [])))
  const written = (isMeant: (c: number) => boolean) =>
    rows.map((row) => row.map((text, c) => (isMeant(c) ? withMarksOf(region, text) : text)))
  const own = written((c) => misread.has(c))
  const regions = misread.size ? regionsOfRows(own, region) : []
  return [...misread].every((c) => regions[c]?.decimalComma === region.decimalComma) ? own : written(() => true)
}
