// Reads a date that a person or a program wrote. The platform's own parser takes "Room 12" for a day in 2001.

const MONTH = '(\\p{L}{3,12})\\.?'
const TIME =
  '(?:(?:[T ,]+|,? at )(\\d{1,2}):(\\d{2})(?::(\\d{2})(?:\\.(\\d{1,9}))?)?\\s*(am|pm)?(?: uhr)?\\s*(z|utc|gmt|[+-]\\d{2}:?\\d{2})?)?'
const pattern = (day: string) => new RegExp(`^${day}${TIME}$`, 'iu')

const ISO = pattern('(\\d{4})-(\\d{1,2})(?:-(\\d{1,2}))?')
const DAY_NAME = /^(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*\.?,?\s+/i
const DAY_MONTH = pattern(`(\\d{1,2})(?:st|nd|rd|th|\\.)?[ -](?:de |of )?${MONTH}(?:,?[ -](?:de )?(\\d{4}|\\d{2}))`)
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
export function readLocalDate(text: string, isMonthFirst = false): number | null {
  const written = text.trim()
  const time = readDate(written, isMonthFirst)
  if (time === null || /^\d+$/.test(written) || ZONED.test(written)) return time
  const date = new Date(time)
  const local = new Date(0)
  local.setFullYear(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate())
  local.setHours(date.getUTCHours(), date.getUTCMinutes(), date.getUTCSeconds(), date.getUTCMilliseconds())
  return local.getTime()
}

/** Their names and short names in the languages of Europe. */
const MONTHS = new Map(
  [
    'january jan januar janvier janv enero ene gennaio gen janeiro januari stycznia sty',
    'february feb februar février févr febrero febbraio fevereiro fev februari lutego lut',
    'march mar märz mars marzo março maart mrt marca marts mrz',
    'april apr avril avr abril abr aprile kwietnia kwi',
    'may mai mayo maggio mag maio mei maja maj',
    'june jun juni juin junio giugno giu junho czerwca cze',
    'july jul juli juillet juil julio luglio lug julho lipca lip',
    'august aug août agosto ago augustus sierpnia sie augusti',
    'september sep sept septembre septiembre settembre set setembro września wrz',
    'october oct oktober okt octobre octubre ottobre ott outubro out października paź',
    'november nov novembre noviembre novembro listopada lis',
    'december dec dezember dez décembre déc diciembre dic dicembre dezembro grudnia gru desember des',
  ].flatMap((names, index) => names.split(' ').map((name) => [name, index + 1])),
)
/** Counted from 1; 0 for a word that is no month. */
const monthOf = (name = '') => MONTHS.get(name.toLowerCase()) ?? 0

/** "27" is 2027, and "85" is 1985. */
export function fullYear(text = ''): number {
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
