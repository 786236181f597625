// How the fill handle goes on: the series that a line of values forms, and the values that follow it.
import { fixedText, groupThousands, readAmount, readNumber, readWrittenAmount } from './numbers.ts'
import { isoMoment, readDay, readTime } from './values.ts'

/** The value at a position; the first given value stands at 0. */
export type Series = (position: number) => string
export type NameLists = readonly [full: readonly string[], short: readonly string[]]

const lists = (names: string, length: number): NameLists => {
  const full = names.split(' ')
  return [full, full.map((name) => name.slice(0, length))]
}
const MONTHS = lists('january february march april may june july august september october november december', 3)
const DAYS = lists('monday tuesday wednesday thursday friday saturday sunday', 3)

/** Without the noise of binary fractions: 0.1, 0.2 goes on with 0.3. The last digit of a barcode is none. */
export const writeNumber = (value: number): string =>
  String(Math.abs(value) > 1e9 && Number.isInteger(value) ? value : Number(value.toPrecision(12)))
const modulo = (value: number, length: number) => ((value % length) + length) % length
/** From the last two values; 1 after a single one. */
const stepOf = (values: readonly number[]) => (values.length < 2 ? 1 : (values.at(-1) ?? 0) - (values.at(-2) ?? 0))

function numberSeries(values: readonly string[]): Series | null {
  const numbers = values.map((value) => readNumber(value))
  if (numbers.length < 2 || numbers.includes(undefined)) return null
  const known = numbers as number[]
  const middle = (known.length - 1) / 2
  const mean = known.reduce((sum, value) => sum + value, 0) / known.length
  const spread = known.reduce((sum, _, index) => sum + (index - middle) ** 2, 0)
  const slope = spread ? known.reduce((sum, value, index) => sum + (index - middle) * (value - mean), 0) / spread : 0
  const width = values.some((value) => /^0\d+$/.test(value)) ? Math.max(...values.map((value) => value.length)) : 0
  return (position) => writeNumber(mean - slope * middle + slope * position).padStart(width, '0')
}

function inCaseOf(sample: string, name: string): string {
  if (sample === sample.toUpperCase()) return name.toUpperCase()
  return sample[0] === sample[0]?.toUpperCase() ? name.charAt(0).toUpperCase() + name.slice(1) : name
}

export function nameCycleSeries(values: readonly string[], [full, short]: NameLists): Series | null {
  const indexes = values.map((value) => {
    const name = value.toLowerCase()
    return full.includes(name) ? full.indexOf(name) : short.indexOf(name)
  })
  const last = values.at(-1) ?? ''
  const [start = -1] = indexes
  if (indexes.some((index) => index < 0) || start < 0) return null
  const names = full.includes(last.toLowerCase()) ? full : short
  return (position) => inCaseOf(last, names[modulo(start + stepOf(indexes) * position, names.length)] ?? '')
}

const DAY = 86_400_000

/** Days written as "2026-01-31", with or without a time: by months when they share the day of the month or its end, else by days. */
function dateSeries(values: readonly string[]): Series | null {
  const days = values.map((value) =>
    /^\d{4}-\d{2}-\d{2}(?:T\d{2}:\d{2}(?::\d{2})?)?$/.test(value) ? (readDay(value) ?? Number.NaN) : Number.NaN,
  )
  const [first = Number.NaN] = days
  if (days.some((day) => Number.isNaN(day))) return null
  const dates = days.map((day) => new Date(day))
  const areEnds = days.length > 1 && days.every((day) => new Date(day + DAY).getUTCDate() === 1)
  const dayOfMonth = areEnds ? 31 : (dates[0]?.getUTCDate() ?? 1)
  const months = dates.map((date) => date.getUTCFullYear() * 12 + date.getUTCMonth())
  const isAlike = days.every((day) => modulo(day, DAY) === modulo(first, DAY))
  const isMonthly =
    days.length > 1 && isAlike && (areEnds || dates.every((date) => date.getUTCDate() === dayOfMonth)) && stepOf(months) !== 0
  const step = days.length > 1 ? stepOf(days) : DAY
  if (!isMonthly) return (position) => isoMoment(first + step * position)
  return (position) => {
    const month = (months[0] ?? 0) + stepOf(months) * position
    const lastDay = new Date(Date.UTC(Math.floor(month / 12), modulo(month, 12) + 1, 0)).getUTCDate()
    return isoMoment(Date.UTC(Math.floor(month / 12), modulo(month, 12), Math.min(dayOfMonth, lastDay)) + modulo(first, DAY))
  }
}

const MINUTES = 24 * 60

/** Times of day such as "08:30", which begin anew at midnight. One alone goes on by the hour. */
function timeSeries(values: readonly string[]): Series | null {
  const minutes = values.map((value) => (/^\d{1,2}:\d{2}$/.test(value) ? Math.round((readTime(value) ?? 1) * MINUTES) : MINUTES))
  const [first = 0] = minutes
  if (minutes.some((minute) => minute >= MINUTES)) return null
  const step = minutes.length > 1 ? stepOf(minutes) : 60
  const hourDigits = values.some((value) => /^\d:/.test(value)) ? 1 : 2
  return (position) => {
    const minute = modulo(first + step * position, MINUTES)
    return `${String(Math.floor(minute / 60)).padStart(hourDigits, '0')}:${String(minute % 60).padStart(2, '0')}`
  }
}

/** "12-3456" and "MAR-1001" are numbers of something. */
const MONTH_OF_YEAR = /^(\p{L}+|\d\d(?=\/))([ /-])((?:19|20)\d\d)$/u
const QUARTER = /^Q([1-4])(?:([ /-])(\d{4}))?$/i

/** "Nov 2026", "11/2026" and "Q4 2026", which go over into the next year; quarters without one begin anew. */
function partOfYearSeries(values: readonly string[]): Series | null {
  const [sample = ''] = values
  const quarter = QUARTER.exec(sample)
  const size = quarter ? 4 : 12
  const names = MONTHS[0].includes(MONTH_OF_YEAR.exec(sample)?.[1]?.toLowerCase() ?? '') ? MONTHS[0] : MONTHS[1]
  const read = (value: string): number => {
    const [, part = '', , year = '0'] = (quarter ? QUARTER : MONTH_OF_YEAR).exec(value) ?? []
    const at = quarter || /\d/.test(part) ? Number(part) - 1 : names.indexOf(part.toLowerCase())
    return part && at >= 0 && at < size ? Number(year) * size + at : Number.NaN
  }
  const known = values.map(read)
  if (known.some(Number.isNaN)) return null
  const [first = 0] = known
  const [, word = '', mark = ''] = quarter ? ['', 'Q', quarter[2] ?? ''] : (MONTH_OF_YEAR.exec(sample) ?? [])
  return (position) => {
    const now = first + stepOf(known) * position
    const at = modulo(now, size)
    const part = quarter ? `${sample[0]}${at + 1}` : /\d/.test(word) ? String(at + 1).padStart(2, '0') : inCaseOf(word, names[at] ?? '')
    return mark ? `${part}${mark}${Math.floor(now / size)}` : part
  }
}

const AMOUNT = /^(\D*?)(\d[\d.,'’ ]*?)(?:([.,])(\d{1,2}))?(\D*)$/

/** "€5" and "10%" go on as numbers do: two of them make a series, and a single price stays what it is. */
function amountSeries(values: readonly string[]): Series | null {
  const amounts = values.map((value) => readAmount(value))
  const last = values.at(-1) ?? ''
  const [, before = '', whole = '', , , after = ''] = AMOUNT.exec(last) ?? []
  // "$4.50", "$5" goes on with "$5.50".
  const [, , , mark = '.', decimals = ''] =
    values.map((value) => AMOUNT.exec(value) ?? []).toSorted((one, other) => (other[4]?.length ?? 0) - (one[4]?.length ?? 0))[0] ?? []
  if (!whole || amounts.includes(undefined) || values.every((value) => readWrittenAmount(value) === undefined) || last.includes('('))
    return null
  if (values.length < 2) return () => last
  const series = numberSeries(amounts.map(String))
  const sign = before.replace(/[-\u2212]/, '')
  return (position) => {
    const value = Number(series?.(position))
    const text = fixedText(value, decimals.length, after.includes('%') ? 2 : 0)
    const [digits = '', fraction] = (/\D/.test(whole) ? groupThousands(text) : text).split('.')
    const grouped = digits.replaceAll(',', /\D/.exec(whole)?.[0] ?? '')
    return `${value < 0 ? '-' : ''}${sign}${grouped}${fraction ? mark + fraction : ''}${after}`
  }
}

export function numberedTextSeries(values: readonly string[]): Series | null {
  const parts = values.map((value) => /^(.*?)(\d+)$/s.exec(value))
  const prefix = parts[0]?.[1]
  // The year of a date is not what goes on from day to day, and no hour has a minute 60.
  const isMoment = (value: string) => readDay(value) !== undefined || readTime(value) !== undefined
  // Nor do the decimals of a price, or a figure behind its minus.
  const isFigure = (value: string) => readNumber(value) !== undefined
  if (!prefix || parts.some((part) => part?.[1] !== prefix) || values.some((value) => isMoment(value) || isFigure(value))) return null
  const digits = parts.map((part) => part?.[2] ?? '')
  // Long ids have more digits than a number holds.
  const numbers = digits.map(BigInt)
  const width = Math.max(...digits.map((text) => text.length))
  const [base = 0n] = numbers
  const step = numbers.length < 2 ? 1n : (numbers.at(-1) ?? 0n) - (numbers.at(-2) ?? 0n)
  return (position) => {
    const value = base + step * BigInt(position)
    return prefix + String(value < 0n ? 0n : value).padStart(width, '0')
  }
}

export function detectSeries(values: readonly string[]): Series | null {
  if (!values.length) return null
  const trimmed = values.map((value) => value.trim())
  return (
    numberSeries(trimmed) ??
    nameCycleSeries(trimmed, MONTHS) ??
    nameCycleSeries(trimmed, DAYS) ??
    dateSeries(trimmed) ??
    timeSeries(trimmed) ??
    partOfYearSeries(trimmed) ??
    amountSeries(trimmed) ??
    numberedTextSeries(values)
  )
}

/**
 * The next `count` values in fill order. Without a series, and among formulas, the values repeat; `shift` moves what they refer to
 * by the distance from the cell that is repeated.
 */
export function extendFillSeries(values: readonly string[], count: number, shift: (value: string, distance: number) => string): string[] {
  const series = values.some((value) => value.startsWith('=')) ? null : detectSeries(values)
  const { length } = values
  return Array.from({ length: length ? count : 0 }, (_, index) => {
    if (series) return series(length + index)
    const source = index % length
    return shift(values[source] ?? '', length + index - source)
  })
}
