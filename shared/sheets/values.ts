// What formulas compute with: values and their errors, how one kind is read as another, and how two compare.
import { readDate } from '../readDate.ts'
import { compareNumbers, plainNumber, readAmount, readWrittenAmount } from './numbers.ts'

export type Value = number | string | boolean

/** Why a formula has no value. The code is what the cell shows, the reason a sentence for its user. */
export class FormulaError {
  readonly code: string
  readonly reason: string
  /** A circle or a computation that took too long: no IFERROR may hide it. */
  readonly final: boolean
  constructor(code: string, reason: string, final = false) {
    this.code = code
    this.reason = reason
    this.final = final
  }
}

/** What a cell or an element of an array holds; null is a blank cell, which every reader takes for the empty text. */
export type Content = Value | null | FormulaError

const known = {
  '#DIV/0!': 'The formula divides by zero.',
  '#N/A': 'The value was not found.',
  '#NAME?': 'The formula uses a name that is not known here.',
  '#NUM!': 'The result is not a number that can be shown.',
  '#REF!': 'The formula points to a cell or sheet that no longer exists.',
  '#VALUE!': 'The formula was given a value of the wrong kind.',
  '#ERR': 'The formula could not be computed.',
} as const
export type ErrorCode = keyof typeof known

const errors = new Map<string, FormulaError>(Object.entries(known).map(([code, reason]) => [code, new FormulaError(code, reason)]))
const UNKNOWN = new FormulaError('#ERR', known['#ERR'])

export const errorOf = (code: string): FormulaError => errors.get(code) ?? UNKNOWN
export const fail = (code: ErrorCode): never => {
  throw errorOf(code)
}
/** Every other failure shows "#ERR", with its own reason. */
export const failWith = (reason: string): never => {
  throw new FormulaError('#ERR', reason)
}
export const NO_RESULT = new FormulaError('#ERR', 'The result is too large to compute with.')
export const CIRCLE = new FormulaError('#ERR', 'The formula depends on its own result.', true)
export const TOO_LONG = new FormulaError('#ERR', 'The formula takes too long and was stopped.', true)
export const UNREADABLE = new FormulaError('#ERR', 'The formula is not complete or has a character that does not belong there.')

/** Every code that a cell can show. */
export const ERROR_CODES: ReadonlySet<string> = new Set([...errors.keys(), '#SPILL!'])
export const isErrorCode = (text: string): boolean => text.startsWith('#') && ERROR_CODES.has(text)

/** The value of a content; an error is raised. */
export function contentValue(content: Content | undefined): Value {
  if (content instanceof FormulaError) throw content
  return content ?? ''
}

export function toNumber(value: Value): number {
  if (typeof value === 'number') return value
  if (typeof value === 'boolean') return value ? 1 : 0
  return readAmount(value) ?? readTime(value) ?? 0
}

/** Rounded to 6 decimals; whole numbers keep every digit. */
export function numberText(value: number): string {
  if (Number.isInteger(value)) return value === 0 ? '0' : plainNumber(value)
  const rounded = Math.abs(value) < 1e9 ? Math.round(value * 1e6) / 1e6 : Number(value.toFixed(6))
  return rounded === 0 ? '0' : String(rounded)
}

export function toText(value: Value): string {
  if (typeof value === 'string') return value
  return typeof value === 'number' ? numberText(value) : value ? 'TRUE' : 'FALSE'
}

export function toBoolean(value: Value): boolean {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return value !== 0
  const word = value.trim().toLowerCase()
  return word !== '' && word !== 'false'
}

/** What a content shows in a cell. */
export function displayText(content: Content | undefined): string {
  if (content instanceof FormulaError) return content.code
  if (typeof content === 'number' && !Number.isFinite(content)) return '#ERR'
  return toText(content ?? '')
}

const collator = new Intl.Collator()
const looseCollator = new Intl.Collator(undefined, { sensitivity: 'accent' })

export type Comparison = '=' | '<>' | '<' | '>' | '<=' | '>='

const isWord = (text: string) => /^[a-z]/i.test(text)

/** How two values differ as amounts, times or dates, when both are such; undefined for all others. */
function measuredOrder(a: Value, b: Value): number | undefined {
  if (typeof a === 'string' && typeof b === 'string') {
    if (isWord(a) || isWord(b)) return undefined
    for (const read of [readWrittenAmount, readTime, readDay]) {
      const [one, other] = [read(a), read(b)]
      if (one !== undefined && other !== undefined) return compareNumbers(one, other)
    }
    return undefined
  }
  const [one, other] = [a, b].map((value) => (typeof value === 'string' ? (readWrittenAmount(value) ?? readTime(value)) : value))
  return typeof one === 'number' && typeof other === 'number' ? compareNumbers(one, other) : undefined
}

/** Below 0, 0 or above 0. Texts are equal only when they are the same in every respect. */
export function order(a: Value, b: Value): number {
  if (typeof a === 'number' && typeof b === 'number') return compareNumbers(a, b)
  const [one, other] = [toText(a), toText(b)]
  if (one === other) return 0
  const measured = measuredOrder(a, b)
  if (measured !== undefined) return measured
  return collator.compare(one, other) || (one < other ? -1 : 1)
}

/** As people look things up: without regard to case. */
export function looseOrder(a: Value, b: Value): number {
  if (typeof a === 'number' && typeof b === 'number') return compareNumbers(a, b)
  return measuredOrder(a, b) ?? looseCollator.compare(toText(a), toText(b))
}

export function isOrdered(operator: Comparison, sign: number): boolean {
  switch (operator) {
    case '=':
      return sign === 0
    case '<>':
      return sign !== 0
    case '<':
      return sign < 0
    case '>':
      return sign > 0
    case '<=':
      return sign <= 0
    case '>=':
      return sign >= 0
  }
}

export function compareValues(operator: Comparison, a: Value, b: Value): boolean {
  const isSize = operator !== '=' && operator !== '<>'
  // An empty text is not 0, but it is no debt either.
  if (isSize && ((a === '' && typeof b === 'number') || (b === '' && typeof a === 'number')))
    return isOrdered(operator, compareNumbers(toNumber(a), toNumber(b)))
  return isOrdered(operator, order(a, b))
}

/** Milliseconds since 1970 in UTC, or undefined. */
export const parseDateText = (text: string): number | undefined => readDate(text) ?? undefined

const pad = (value: number, length = 2) => String(value).padStart(length, '0')
export const DAY = 86_400_000

/** The UTC day as YYYY-MM-DD. */
export function isoDate(date: number | Date): string {
  const day = new Date(date)
  return `${pad(day.getUTCFullYear(), 4)}-${pad(day.getUTCMonth() + 1)}-${pad(day.getUTCDate())}`
}

/** A day, with its time of day when it has one. */
export function isoMoment(time: number): string {
  const text = new Date(time).toISOString()
  return time % DAY === 0 ? isoDate(time) : `${isoDate(time)}T${text.slice(11, 19)}`
}

const ISO_FORM = /^\s*\d{4}-\d{2}-\d{2}(?!\d)/
// Days 0001-01-01 to 9999-12-31, which is all that four digits can write.
const FIRST_DAY = -62_135_596_800_000
const LAST_DAY = 253_402_300_799_999

/** The moment that a text in ISO form names. */
export const readIsoDate = (value: Value): number | undefined =>
  typeof value === 'string' && ISO_FORM.test(value) ? parseDateText(value) : undefined

const MONTH = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)'
const DATE_FORM = new RegExp(`^\\s*(?:\\d{1,4}([./-])\\d{1,2}\\1\\d|\\d{1,2}(?:st|nd|rd|th)?[ -]${MONTH}|${MONTH}[a-z]*\\.? \\d)`, 'i')

/** Most days of long columns are kept so, and every sum and search asks them. Those that not every month has are left to the reader. */
function readKeptDay(text: string): number | undefined {
  if (text.length !== 10 || text.charCodeAt(4) !== 45 || text.charCodeAt(7) !== 45) return undefined
  const [year, month, day] = [Number(text.slice(0, 4)), Number(text.slice(5, 7)), Number(text.slice(8))]
  return year > 999 && month > 0 && month < 13 && day > 0 && day < 29 ? Date.UTC(year, month - 1, day) : undefined
}

/** The moment that a text names in any form of a date: "2026-01-31", "31.1.2026", "31 Jan 2026". */
export const readDay = (value: Value): number | undefined =>
  typeof value === 'string' ? (readKeptDay(value) ?? (DATE_FORM.test(value) ? parseDateText(value) : undefined)) : undefined

const SHORT_YEAR = /^\s*\d{1,2}([.-])\d{1,2}\1\d\d\s*$/
/** Two digits are a year for sure only after slashes: 12-11-56 is an account, 1.2.10 a version. Such are neither counted as days nor the same. */
export function readSureDay(value: Value): number | undefined {
  const day = readDay(value)
  return day !== undefined && typeof value === 'string' && value.length < 10 && SHORT_YEAR.test(value) ? undefined : day
}

const TIME_FORM = /^\s*(-)?(\d{1,7}):([0-5]\d)(?::([0-5]\d))?\s*(am|pm)?\s*$/i

/** A time of day or a length of time such as "17:30", in days. */
export function readTime(text: string): number | undefined {
  const match = text.includes(':') ? TIME_FORM.exec(text) : null
  if (!match) return undefined
  const [, minus, hours = '', minutes = '', seconds = '0', half] = match
  if (half && (Number(hours) < 1 || Number(hours) > 12)) return undefined
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours)
  const days = (hour * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400
  return minus ? -days : days
}

/** One text for a day or time in all its forms: "8:30" is "08:30", and "1.3.2026" is "2026-03-01". Undefined for all else. */
export function momentKey(text: string): string | undefined {
  const first = text.charCodeAt(0)
  if (((first < 48 || first > 57) && first !== 45) || text.length < 4) return undefined
  const time = readTime(text)
  if (time !== undefined) return `\u0000${Math.round(time * 86_400)}`
  const day = readSureDay(text)
  return day === undefined ? undefined : `\u0000day ${day}`
}

/** A length of time in hours and minutes, with seconds when there are some. */
export function timeText(days: number): string {
  const seconds = Math.round(Math.abs(days) * 86_400)
  const text = `${Math.floor(seconds / 3600)}:${pad(Math.floor(seconds / 60) % 60)}`
  return `${days < 0 && seconds ? '-' : ''}${text}${seconds % 60 ? `:${pad(seconds % 60)}` : ''}`
}

export function dateText(time: number): string {
  if (!(time >= FIRST_DAY && time <= LAST_DAY)) return fail('#NUM!')
  return isoMoment(Math.round(time / 1000) * 1000)
}
