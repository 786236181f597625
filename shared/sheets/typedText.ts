// Dates and amounts as people type them, written so that every reader of the sheet takes them for the same: "1/5/2026" and "1.200"
// mean one thing in one region and another in the next.
import { readDate } from '../readDate.ts'
import { parseFormula } from './language/parse.ts'
import { formulaFromWorkbook } from './language/workbookFormulas.ts'
import { readAmount } from './numbers.ts'
import { type Region, regionsOfRows, settleAmount } from './region.ts'
import { isoMoment } from './values.ts'

export { type Region, regionOf } from './region.ts'

const TIME = '(?:,? +\\d{1,2}:\\d{2})?'
/** What is meant as a day. Two digits for the year only after slashes: 12-34-56 is an account, 1.2.10 a version. */
const DAYS = [
  new RegExp(`^\\d{4}([/.-])\\d{1,2}\\1\\d{1,2}${TIME}$`),
  new RegExp(`^\\d{1,2}(?:([/.-])\\d{1,2}\\1\\d{4}|/\\d{1,2}/\\d{2})${TIME}$`),
  /^\d{1,2}(?:st|nd|rd|th|\.)?[ -]\p{L}{3,9}\.?,?[ -]\d{4}$/u,
]
const DAY_WITHOUT_YEAR = /^\d{1,2}(?:st|nd|rd|th|\.)?[ -]\p{L}{3,9}\.?$/u

function dateFrom(text: string, region: Region, now: Date): string | undefined {
  const isWhole = DAYS.some((form) => form.test(text))
  if (!isWhole && !DAY_WITHOUT_YEAR.test(text)) return undefined
  const time = readDate(isWhole ? text : `${text} ${now.getFullYear()}`, region.monthFirst)
  return time === null || new Date(time).getUTCFullYear() < 1000 ? undefined : isoMoment(time)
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

/** "=B2*1,19": between the arguments of a function a comma parts them. */
function withDecimals(formula: string): string {
  const open: boolean[] = []
  return formula.replace(/"[^"]*"|'[^']*'|\{[^}]*\}|([\w.]?)\(|\)|(\d),(?=\d)/g, (part, name?: string, digit?: string) => {
    if (digit !== undefined) return open.includes(true) ? part : `${digit}.`
    if (name !== undefined) open.push(name !== '')
    else if (part === ')') open.pop()
    return part
  })
}

const SLASHED_DAY = /^\d{1,2}\/\d{1,2}\/(?:\d{4}|\d{2})$/

/** What a formula looks for is written as its cells are kept: ">3/1/2026", ">1.200". Other texts are words of their own. */
const settleWanted = (text: string, region: Region, now: Date): string =>
  text.replace(/"([<>=]*)(\d[^"]*)"/g, (quoted, operator: string, wanted: string) => {
    const day = region.monthFirst && SLASHED_DAY.test(wanted) ? dateFrom(wanted, region, now) : undefined
    const settled = day ?? (operator ? settleAmount(wanted, region) : wanted)
    return settled === wanted ? quoted : `"${operator}${settled}"`
  })

/** A formula as other programs take it: with "10%", whole columns, arguments left out, or without its last bracket. */
function settleFormula(typed: string, region: Region, now: Date): string {
  const text = settleWanted(typed, region, now)
  const formula = text.trimStart().slice(1)
  if (parseFormula(formula)) return text
  const closed = closeBrackets(formula.includes(';') ? withCommas(formula) : formula)
  for (const attempt of [closed, formulaFromWorkbook(closed), withDecimals(closed)]) if (parseFormula(attempt)) return `=${attempt}`
  return text
}

/** "5 Jan" is the shortest date, and most cells hold less or begin with a letter. */
const mayBeDate = (text: string) => text.length > 4 && text.charCodeAt(0) > 47 && text.charCodeAt(0) < 58

/** What the cell keeps for a typed text: nearly always the same. */
export function settleTyped(text: string, region: Region, now = new Date()): string {
  const trimmed = text.trim()
  if (trimmed.startsWith('=')) return settleFormula(text, region, now)
  if (!/\d/.test(trimmed) || trimmed.length > 40) return text
  const date = mayBeDate(trimmed) ? dateFrom(trimmed, region, now) : undefined
  if (date) return date
  const amount = settleAmount(trimmed, region)
  return amount === trimmed || readAmount(trimmed) === undefined ? text : amount
}

/** The same for rows from elsewhere. */
export function settleBlock(rows: readonly (readonly string[])[], own: Region, now = new Date()): string[][] {
  const regions = regionsOfRows(rows, own)
  return rows.map((row) => row.map((text, c) => settleTyped(text, regions[c] ?? own, now)))
}
