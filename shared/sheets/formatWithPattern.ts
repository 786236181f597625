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

export function formatWithPattern(value: Value, pattern: string): string {
  const trimmed = pattern.trim()
  if (!trimmed || /^general$/i.test(trimmed)) return toText(value)
  try {
    if (isDateFormat(trimmed)) {
      const days = daysOf(value, isForTimes(trimmed))
      return days === undefined ? toText(value) : format(trimmed, days, OPTIONS)
    }
    const number = typeof value === 'string' ? readAmount(value) : value
    return format(trimmed, number ?? value, OPTIONS)
  } catch {
    // The pattern does not read.
    return fail('#VALUE!')
  }
}
