// Reads a date that a person or a program wrote. The platform's own parser takes "Room 12" for a day in 2001.

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']
const MONTH = `(${MONTHS.join('|')})[a-z]*\\.?`
const TIME = '(?:[T ,]+(\\d{1,2}):(\\d{2})(?::(\\d{2})(?:\\.(\\d{1,9}))?)?\\s*(am|pm)?\\s*(z|utc|gmt|[+-]\\d{2}:?\\d{2})?)?'
const pattern = (day: string) => new RegExp(`^${day}${TIME}$`, 'i')

const ISO = pattern('(\\d{4})-(\\d{1,2})(?:-(\\d{1,2}))?')
const DAY_NAME = /^(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*\.?,?\s+/i
const DAY_MONTH = pattern(`(\\d{1,2})(?:st|nd|rd|th)?[ -]${MONTH}(?:,?[ -](\\d{4}|\\d{2}))`)
const MONTH_DAY = pattern(`${MONTH} (\\d{1,2})(?:st|nd|rd|th)?(?:,? (\\d{4}))`)
const YEAR_FIRST = pattern('(\\d{4})([/.])(\\d{1,2})\\2(\\d{1,2})')
const SEPARATED = pattern('(\\d{1,2})([/.-])(\\d{1,2})\\2(\\d{4}|\\d{2})')

/**
 * Milliseconds since the epoch, or null. All digits are milliseconds already; a text without a zone is in UTC. "3/4/2026" is in April, or
 * in March where the writer's region has the month first.
 */
export function readDate(text: string, isMonthFirst = false): number | null {
  const written = text.trim()
  if (/^\d+$/.test(written)) return Number(written) <= 8.64e15 ? Number(written) : null
  if (!written || Number.isFinite(Number(written))) return null
  const iso = ISO.exec(written)
  if (iso) return at(Number(iso[1]), Number(iso[2]), Number(iso[3] ?? 1), iso.slice(4))
  const plain = written.replace(DAY_NAME, '')
  const named = DAY_MONTH.exec(plain)
  if (named) return at(fullYear(named[3]), monthOf(named[2]), Number(named[1]), named.slice(4))
  const american = MONTH_DAY.exec(plain)
  if (american) return at(fullYear(american[3]), monthOf(american[1]), Number(american[2]), american.slice(4))
  const yearFirst = YEAR_FIRST.exec(plain)
  if (yearFirst) return at(Number(yearFirst[1]), Number(yearFirst[3]), Number(yearFirst[4]), yearFirst.slice(5))
  const separated = SEPARATED.exec(plain)
  if (!separated) return null
  const [, first, mark, second, third, ...time] = separated
  const [one, other] = [Number(first), Number(second)]
  // Between full stops the day is always first, unless only the other order names a day.
  const [day, month] = other > 12 || (isMonthFirst && mark !== '.' && one <= 12) ? [other, one] : [one, other]
  return at(fullYear(third), month, day, time)
}

/** Whether a written time names its zone. */
export const ZONED = /(?<=\d:\d{2}.*?)(?:z|utc|gmt|[+-]\d{2}:?\d{2})$/i

/** The same, for the clock of whoever writes: a text without a zone is in the one of this computer. */
export function readLocalDate(text: string): number | null {
  const written = text.trim()
  const time = readDate(written)
  if (time === null || /^\d+$/.test(written) || ZONED.test(written)) return time
  const date = new Date(time)
  const local = new Date(0)
  local.setFullYear(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate())
  local.setHours(date.getUTCHours(), date.getUTCMinutes(), date.getUTCSeconds(), date.getUTCMilliseconds())
  return local.getTime()
}

const monthOf = (name = '') => MONTHS.indexOf(name.slice(0, 3).toLowerCase()) + 1

function fullYear(text = ''): number {
  const year = Number(text)
  if (text.length > 2) return year
  return year < 50 ? 2000 + year : 1900 + year
}

function at(year: number, month: number, day: number, time: readonly (string | undefined)[]): number | null {
  const [hourText, minuteText, secondText, fraction = '', half, zone] = time
  let hour = Number(hourText ?? 0)
  if (half) {
    if (hour < 1 || hour > 12) return null
    hour = (hour % 12) + (half.toLowerCase() === 'pm' ? 12 : 0)
  }
  const minute = Number(minuteText ?? 0)
  const second = Number(secondText ?? 0)
  if (hour > 23 || minute > 59 || second > 59) return null
  const date = new Date(0)
  date.setUTCFullYear(year, month - 1, day)
  if (date.getUTCMonth() !== month - 1 || date.getUTCDate() !== day) return null
  date.setUTCHours(hour, minute, second, Number(fraction.slice(0, 3).padEnd(3, '0')))
  return date.getTime() - zoneOffset(zone)
}

function zoneOffset(zone: string | undefined): number {
  const match = /^([+-])(\d{2}):?(\d{2})$/.exec(zone ?? '')
  if (!match) return 0
  const minutes = Number(match[2]) * 60 + Number(match[3])
  return (match[1] === '-' ? -minutes : minutes) * 60_000
}
