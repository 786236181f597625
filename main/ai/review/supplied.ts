// What a text backs: read once, then asked about every specific of a model's answer.
import type { FindingKind } from '../../../shared/ai/events.ts'
import { MONEY, MONTH, monthOf, NUMBER_WORDS } from './words.ts'

/** One spelling for comparison. */
export const norm = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[‘’“”]/g, "'")
    .replace(/(?<=\d),(?=\d)/g, '')
    .replace(/[^a-z0-9'%$£€./-]+/g, ' ')
    .trim()

const NUMBER = /\d{1,3}(?:,\d{3})+(?:\.\d+)?(?!\d)|\d+(?:\.\d+)?/g
export function numberKey(number: string): string {
  const [whole = '', fraction = ''] = number.replaceAll(',', '').split('.')
  const rest = fraction.replace(/0+$/, '')
  return (whole.replace(/^0+(?=\d)/, '') || '0') + (rest && `.${rest}`)
}
const numbersIn = (text: string): string[] => (text.match(NUMBER) ?? []).map(numberKey)

// ── dates ────────────────────────────────────────────────────────────────────

interface DateParts {
  year?: string
  month?: number
  day?: number
  quarter?: number
}
const ISO = '(\\d{4})-(\\d{2})-(\\d{2})(?!\\d)'
const YEAR = '(?:,?\\s+(\\d{4})\\b)?'
const MONTH_DAY = `\\b(${MONTH})\\.?\\s+(\\d{1,2})(?:st|nd|rd|th)?\\b${YEAR}`
const DAY_MONTH = `\\b(\\d{1,2})(?:st|nd|rd|th)?\\s+(${MONTH})\\b${YEAR}`
const FORMS: readonly [RegExp, (groups: (string | undefined)[]) => DateParts][] = [
  [new RegExp(ISO), ([year, month, day]) => ({ year, month: Number(month), day: Number(day) })],
  [new RegExp(MONTH_DAY, 'i'), ([month = '', day, year]) => ({ year, month: monthOf(month), day: Number(day) })],
  [new RegExp(DAY_MONTH, 'i'), ([day, month = '', year]) => ({ year, month: monthOf(month), day: Number(day) })],
  [/\bQ([1-4])(?:\s+(\d{4}))?\b/, ([quarter, year]) => ({ year, quarter: Number(quarter) })],
  [/^\s*((?:19|20)\d{2})\s*$/, ([year]) => ({ year })],
]
function dateParts(text: string): DateParts | null {
  for (const [form, read] of FORMS) {
    const found = form.exec(text)
    if (found) return read(found.slice(1))
  }
  return null
}

const CALENDAR = new RegExp(
  `\\b${ISO}(?:[T ]\\d{2}:\\d{2}(?::\\d{2}(?:\\.\\d+)?)?(?:Z|[+-]\\d{2}:?\\d{2})?)?|\\b\\d{1,2}:\\d{2}(?::\\d{2})?\\b|${MONTH_DAY}|${DAY_MONTH}`,
  'gi',
)

/** The dates of a text, and its other figures: the 5 of "March 5" counts nothing. */
function indexNumbers(text: string): { dates: Set<string>; figures: Set<string> } {
  const dates = new Set<string>()
  const others = text.replace(CALENDAR, (span) => {
    const { year, month, day } = dateParts(span) ?? {}
    if (year) dates.add(year)
    if (month && day) {
      const quarter = `Q${Math.ceil(month / 3)}`
      dates.add(`${month}-${day}`).add(quarter)
      if (year) dates.add(`${quarter} ${year}`)
    }
    return '\0'.repeat(span.length)
  })
  return { dates, figures: new Set(numbersIn(others)) }
}

function isDateSupplied(span: string, dates: ReadonlySet<string>): boolean {
  const parts = dateParts(span)
  if (!parts) return false
  const { year, month, day, quarter } = parts
  if (year && !dates.has(year)) return false
  if (month && day) return dates.has(`${month}-${day}`)
  if (quarter) return dates.has(year ? `Q${quarter} ${year}` : `Q${quarter}`)
  return true
}

/** One spelling for times and opening hours. */
const canonTime = (text: string): string =>
  text
    .toLowerCase()
    .replaceAll('.', '')
    .replace(/:00(?=\s?[ap]m)/g, '')
    .replace(/(mon|tue|wed|thu|fri|sat|sun)[a-z]*day/g, '$1')
    .replace(/\b(mon|tue|wed|thu|fri|sat|sun)[a-z]*/g, '$1')
    .replace(/(?<!\s)\s*(?:to|through|thru|–|—)\s*/g, '-')
    .replace(/\s+/g, '')

const CLOCK = /\b(\d{1,2})(?::(\d{2}))?\s?([ap])\.?m\b|\b(\d{1,2}):(\d{2})\b/gi
/** In minutes since midnight, however they are written: "2 pm" is 14:00. */
const clockTimes = (text: string): number[] =>
  [...text.matchAll(CLOCK)].map(([, hour, minute, half, hour24, minute24]) =>
    half
      ? ((Number(hour) % 12) + (half.toLowerCase() === 'p' ? 12 : 0)) * 60 + Number(minute ?? 0)
      : Number(hour24) * 60 + Number(minute24),
  )

// ── whole occurrences ────────────────────────────────────────────────────────

/**
 * Finds a text where it runs into no longer word or number. The places of every run of word characters are noted once:
 * the first run of what is searched can only stand at one of them, so that each question costs next to nothing.
 */
function wholeFinder(text: string, word: '[a-z0-9]' | '[0-9]'): (needle: string) => boolean {
  const runs = new RegExp(`${word}+`, 'g')
  const isWord = new RegExp(word)
  const places = new Map<string, number[]>()
  for (const { 0: run, index } of text.matchAll(runs)) {
    const known = places.get(run)
    if (known) known.push(index)
    else places.set(run, [index])
  }
  const joins = (inner = '', next = '', beyond = '') =>
    (isWord.test(inner) && isWord.test(next)) || (/\d/.test(inner) && /[.,:]/.test(next) && /\d/.test(beyond))
  const standsAlone = (at: number, needle: string) => {
    const end = at + needle.length
    return !joins(needle[0], text[at - 1], text[at - 2]) && !joins(needle.at(-1), text[end], text[end + 1])
  }
  return (needle) => {
    if (!needle) return false
    const [first] = needle.matchAll(runs)
    if (!first) return text.includes(needle)
    return (places.get(first[0]) ?? []).some((place) => {
      const at = place - first.index
      return text.startsWith(needle, at) && at >= 0 && standsAlone(at, needle)
    })
  }
}

export type IsSupplied = (span: string, kind: FindingKind) => boolean

/** What only programs read: digits within an id back no figure. */
const IDS = /\b[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\b/gi

export function readSupplied(given: string): IsSupplied {
  const text = given.replace(IDS, ' ')
  const haystack = norm(text)
  const { dates, figures } = indexNumbers(text)
  const amounts = new Set(MONEY.flatMap((form) => (text.match(form) ?? []).flatMap(numbersIn)))
  const holds = wholeFinder(haystack, '[a-z0-9]')
  const holdsTime = wholeFinder(canonTime(text), '[0-9]')
  const times = new Set(clockTimes(text))
  return (span, kind) => {
    if (kind === 'time') {
      const said = clockTimes(span)
      return holdsTime(canonTime(span)) || (said.length > 0 && said.every((time) => times.has(time)))
    }
    const plain = norm(span)
    if (holds(plain)) return true
    if ((span.match(/\d/g)?.length ?? 0) >= 2 && numbersIn(span).every((key) => figures.has(key))) return true
    if (kind === 'date' && isDateSupplied(span, dates)) return true
    if (kind === 'money' && numbersIn(span).every((key) => amounts.has(key))) return true
    const words = plain.split(' ')
    return words.some((word) => {
      if (!figures.has(NUMBER_WORDS.get(word) ?? '')) return false
      return haystack.includes(words.filter((other) => other !== word).join(' '))
    })
  }
}
