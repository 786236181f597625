// Writes numbers, dates and times by a pattern, as TEXT does: "#,##0.00", "0%", "d mmm yyyy", "[h]:mm", "0.0;(0.0)".
import { format, isDateFormat } from 'numfmt'
import { readAmount } from './numbers.ts'
import { DAY, fail, parseDateText, readTime, toText, type Value } from './values.ts'

/** Days before 1970 in the numbers that patterns count days with. */
const EPOCH = 25_569
const OPTIONS = { locale: 'en', leap1900: false } as const

/** "[h]:mm" and "hh:mm" without a day: a number is part of one, as whoever subtracts times has it. */
function isForTimes(pattern: string): boolean {
  const signs = pattern.replace(/"[^"]*"/g, '')
  return /\[[hms]+\]/i.test(signs) || (/[hs]/i.test(signs) && !/[yd]|m{3}/i.test(signs))
}
/** What is more is milliseconds. */
const MOST_DAYS = 2_958_466

/** What a pattern for dates writes: days, or the part of a day. A plain number is a moment, as everywhere here. */
function daysOf(value: Value, isLength: boolean): number | undefined {
  if (typeof value === 'boolean') return undefined
  const length = isLength && typeof value === 'number' && value < MOST_DAYS ? value : readTime(String(value))
  if (length !== undefined) return length
  const time = parseDateText(String(value))
  return time === undefined ? undefined : time / DAY + EPOCH
}

/** "TT.MM.JJJJ" and "#.##0,00": workbooks made in German hold patterns as they were typed there, and only these mean nothing in English. */
function fromGerman(pattern: string): string | undefined {
  const signs = pattern.replace(/"[^"]*"/g, '')
  const translate = (change: (part: string) => string) =>
    pattern
      .split(/("[^"]*")/)
      .map((part) => (part.startsWith('"') ? part : change(part)))
      .join('')
  if (/[tj]/i.test(signs) && /^[tjmhs.,:/ -]+$/i.test(signs)) return translate((part) => part.replace(/t/gi, 'd').replace(/j/gi, 'y'))
  if (!/#\.##0|(?:^|[^\d#.,])[#0]*0,00(?![\d#.,])/.test(signs)) return undefined
  return translate((part) => part.replace(/[.,]/g, (sign) => (sign === ',' ? '.' : ',')))
}

export function formatWithPattern(value: Value, pattern: string): string {
  const german = fromGerman(pattern)
  const options = german === undefined ? OPTIONS : { ...OPTIONS, locale: 'de' }
  const trimmed = (german ?? pattern).trim()
  if (!trimmed || /^general$/i.test(trimmed)) return toText(value)
  try {
    if (isDateFormat(trimmed)) {
      const days = daysOf(value, isForTimes(trimmed))
      return days === undefined ? toText(value) : format(trimmed, days, options)
    }
    const number = typeof value === 'string' ? readAmount(value) : value
    return format(trimmed, number ?? value, options)
  } catch {
    // The pattern does not read.
    return fail('#VALUE!')
  }
}
