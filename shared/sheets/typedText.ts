// Dates and amounts as people type them, written so that every reader of the sheet takes them for the same: "1/5/2026" and "1.200"
// mean one thing in one region and another in the next.
import { parseFormula } from './language/parse.ts'
import { formulaFromWorkbook } from './language/workbookFormulas.ts'
import { readAmount } from './numbers.ts'
import { type Region, settleAmount } from './region.ts'
import { isoMoment } from './values.ts'

export { type Region, regionOf } from './region.ts'

const MONTHS = 'january february march april may june july august september october november december'.split(' ')
const TIME = '(?:,? +(\\d{1,2}):(\\d{2}))?'
const YEAR_FIRST = new RegExp(`^(\\d{4})([/.-])(\\d{1,2})\\2(\\d{1,2})${TIME}$`)
// Two digits for the year only after slashes: 12-34-56 is an account, 1.2.10 a version.
const YEAR_LAST = new RegExp(`^(\\d{1,2})(?:([/.-])(\\d{1,2})\\2(\\d{4})|/(\\d{1,2})/(\\d{2}))${TIME}$`)
const NAMED = /^(\d{1,2})(?:st|nd|rd|th|\.)?[ -]([a-z]{3,9})\.?(?:,?[ -](\d{4}))?$/i

interface Day {
  year: number
  month: number
  day: number
  hour?: string | undefined
  minute?: string | undefined
}

function write({ year, month, day, hour = '0', minute = '0' }: Day): string | undefined {
  const date = new Date(Date.UTC(year, month - 1, day, Number(hour), Number(minute)))
  const isSame = date.getUTCMonth() === month - 1 && date.getUTCDate() === day && Number(hour) < 24 && Number(minute) < 60
  return isSame && year >= 1000 ? isoMoment(date.getTime()) : undefined
}

function dateFrom(text: string, region: Region, now: Date): string | undefined {
  const yearFirst = YEAR_FIRST.exec(text)
  if (yearFirst) {
    const [, year, , month, day, hour, minute] = yearFirst
    return write({ year: Number(year), month: Number(month), day: Number(day), hour, minute })
  }
  const yearLast = YEAR_LAST.exec(text)
  if (yearLast) {
    const [, one, mark = '/', second, fullYear, shortSecond, shortYear, hour, minute] = yearLast
    const [first, other] = [Number(one), Number(second ?? shortSecond)]
    const year = fullYear ? Number(fullYear) : Number(shortYear) + (Number(shortYear) < 50 ? 2000 : 1900)
    const monthFirst = { year, month: first, day: other, hour, minute }
    const dayFirst = { year, month: other, day: first, hour, minute }
    // Between full stops the day is always first.
    const isMonthFirst = region.monthFirst && mark !== '.'
    return isMonthFirst ? (write(monthFirst) ?? write(dayFirst)) : (write(dayFirst) ?? write(monthFirst))
  }
  const [, day, name = '', year] = NAMED.exec(text) ?? []
  const month = MONTHS.findIndex((month) => month === name.toLowerCase() || month.slice(0, 3) === name.toLowerCase()) + 1
  return day && month ? write({ year: year ? Number(year) : now.getFullYear(), month, day: Number(day) }) : undefined
}

/** Brackets that were left open at the end; none inside a text that does not end either. */
function closeBrackets(formula: string): string {
  const signs = formula.replace(/"[^"]*"|'[^']*'/g, '')
  const open = signs.split('(').length - signs.split(')').length
  return open > 0 && !/["']/.test(signs) ? formula + ')'.repeat(open) : formula
}

/** Much of Europe parts arguments by semicolons, and writes 1,5 for one and a half. */
const withCommas = (formula: string): string =>
  formula.replace(/"[^"]*"|'[^']*'|\{[^}]*\}|;|(\d),(?=\d)/g, (part, digit?: string) => {
    if (part === ';') return ','
    return digit === undefined ? part : `${digit}.`
  })

/** A formula as other programs take it: with "10%", whole columns, arguments left out, or without its last bracket. */
function settleFormula(text: string): string {
  const formula = text.trimStart().slice(1)
  if (parseFormula(formula)) return text
  const closed = closeBrackets(formula.includes(';') ? withCommas(formula) : formula)
  const ours = parseFormula(closed) ? closed : formulaFromWorkbook(closed)
  return parseFormula(ours) ? `=${ours}` : text
}

/** "5 Jan" is the shortest date, and most cells hold less or begin with a letter. */
const mayBeDate = (text: string) => text.length > 4 && text.charCodeAt(0) > 47 && text.charCodeAt(0) < 58

/** What the cell keeps for a typed text: nearly always the same. */
export function settleTyped(text: string, region: Region, now = new Date()): string {
  const trimmed = text.trim()
  if (trimmed.startsWith('=')) return settleFormula(text)
  if (!/\d/.test(trimmed) || trimmed.length > 40) return text
  const date = mayBeDate(trimmed) ? dateFrom(trimmed, region, now) : undefined
  if (date) return date
  const amount = settleAmount(trimmed, region)
  return amount === trimmed || readAmount(trimmed) === undefined ? text : amount
}

const COMMA_DECIMALS = /^[^\d.,]*\d[\d.]*,\d{1,2}[^\d.,]*$/
const POINT_DECIMALS = /^[^\d.,]*(?:0|\d[\d,]*(?=\.(?:\d{1,2}|\d{4,})\D*$))\.\d+[^\d.,]*$/

/** One amount that can only be read one way tells how all are meant. */
function hasDecimalComma(rows: readonly (readonly string[])[]): boolean | undefined {
  for (const row of rows)
    for (const text of row) {
      if (text.includes(',') && COMMA_DECIMALS.test(text)) return true
      if (text.includes('.') && POINT_DECIMALS.test(text)) return false
    }
  return undefined
}

/** The same for rows from elsewhere. */
export function settleBlock(rows: readonly (readonly string[])[], own: Region): string[][] {
  const region = { ...own, decimalComma: hasDecimalComma(rows) ?? own.decimalComma }
  const width = rows.reduce((longest, row) => Math.max(longest, row.length), 0)
  const columns = Array.from({ length: width }, (_, c) =>
    settleColumn(
      rows.map((row) => row[c] ?? ''),
      region,
    ),
  )
  return rows.map((row, r) => row.map((text, c) => columns[c]?.[r] ?? text))
}

/** One date of a column that can only be read one way tells how the others are meant. */
export function settleColumn(texts: readonly string[], region: Region, now = new Date()): string[] {
  let monthFirst: boolean | undefined
  for (const text of texts) {
    const [, one, , second, , shortSecond] = (mayBeDate(text) && YEAR_LAST.exec(text)) || []
    if (one && Number(one) > 12) monthFirst ??= false
    if (one && Number(second ?? shortSecond) > 12) monthFirst ??= true
  }
  const own = { ...region, monthFirst: monthFirst ?? region.monthFirst }
  return texts.map((text) => settleTyped(text, own, now))
}
