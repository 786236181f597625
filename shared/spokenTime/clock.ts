// Times of day and spans of them, as they stand in a sentence.

export type Meridiem = 'am' | 'pm' | undefined

/** Minutes after midnight. Without am or pm the hours from 1 to 6 are in the afternoon. */
export function parseClockTime(hour: number, minutes: number, meridiem: Meridiem): number | null {
  if (minutes > 59 || hour > 23 || (meridiem && (hour < 1 || hour > 12))) return null
  if (meridiem) return ((hour % 12) + (meridiem === 'pm' ? 12 : 0)) * 60 + minutes
  return (hour >= 1 && hour <= 6 ? hour + 12 : hour) * 60 + minutes
}

const NUMBER_WORDS = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten', 'eleven', 'twelve']
const NUMBERS = `(?:${NUMBER_WORDS.join('|')})(?!\\s+(?:fifteen|twenty|thirty|forty|fifty))`
export const numberOf = (word: string): number => NUMBER_WORDS.indexOf(word) + 1 || Number(word)

const HALF = '\\s?[ap]\\.?m\\b\\.?'
/** Nothing else is written so. */
export const SURE_TIME = `(?:${[
  `(?<![.,:/\\d])\\d{1,2}(?:[:.][0-5]\\d)?${HALF}`,
  // "1:30 h" may be how long something takes.
  '(?<![.,:/\\d])(?:1\\d|2[0-3]):[0-5]\\d\\s?h\\b',
  '(?<![.,:/\\d])\\d{1,2}:[0-5]\\d(?![:\\d]|\\s?h\\b)(?:\\s?uhr\\b)?',
  "(?<![.,:/\\d])\\d{1,2}(?:[.:][0-5]\\d)?\\s?(?:uhr\\b|o['’]clock\\b)",
  '(?<![.,:/\\d])(?:9|1\\d|2[0-3])h[0-5]\\d\\b',
  '\\b(?:noon|midday)\\b',
  `\\b(?:half|quarter)\\s+(?:past|to)\\s+(?:\\d{1,2}|${NUMBERS})\\b`,
].join('|')})`
/** An hour only where one is expected. */
export const BARE_HOUR = `(?<![.,:/\\d])\\b(?:\\d{1,2}(?:h(?:[0-5]\\d)?)?|${NUMBERS})\\b(?![.,:/]\\d|%|\\s?[€$£])`
/** The same after "at", where a point stands before minutes too. */
export const HOUR_AT = `(?:(?<![.,:/\\d])\\b\\d{1,2}\\.[0-5]\\d\\b(?![.,]\\d|%|\\s*(?:[€$£]|euros?\\b|dollars?\\b|pounds?\\b|percent\\b))|\\bhalf\\s+(?:\\d{1,2}|${NUMBERS})\\b|${BARE_HOUR})`

interface Clock {
  hour: number
  minutes: number
  half: Meridiem
  /** "16:00", "06:30": by the clock of 24 hours. */
  is24: boolean
}

function readClock(text: string): Clock | null {
  const words = text.toLowerCase().trim()
  if (/^(?:noon|midday)$/.test(words)) return { hour: 12, minutes: 0, half: 'pm', is24: true }
  const [, part, side, next] = /^(half|quarter)\s+(past|to)\s+(\S+)$/.exec(words) ?? []
  if (next) {
    const past = part === 'half' ? 30 : 15
    const hour = numberOf(next)
    return side === 'past'
      ? { hour, minutes: past, half: undefined, is24: false }
      : { hour: hour - 1 || 12, minutes: 60 - past, half: undefined, is24: false }
  }
  const afterHalf = /^half\s+(\S+)$/.exec(words)?.[1]
  if (afterHalf) return { hour: numberOf(afterHalf), minutes: 30, half: undefined, is24: false }
  const [, hour = '', minutes, half] = /^([a-z]+|\d{1,2})(?:[:.h](\d{2}))?\s*(?:([ap])\.?m\.?|uhr|h|o['’]clock)?$/.exec(words) ?? []
  if (!hour) return null
  const number = numberOf(hour)
  return {
    hour: number,
    minutes: Number(minutes ?? 0),
    half: half ? (`${half}m` as Meridiem) : undefined,
    is24: number > 12 || hour.startsWith('0'),
  }
}

const minuteOf = ({ hour, minutes, is24 }: Clock, half: Meridiem): number | null => {
  // "06:30" is written by somebody who means the morning.
  if (is24 && hour < 12) return hour * 60 + minutes
  return parseClockTime(hour, minutes, half)
}

const MORNING = /\b(?:morning|breakfast|alarm|(?:wake|get)\s+up)\b/i
const LATER = /\b(?:tonight|afternoon|evening|night|dinner|supper|drinks|table for \d+)\b/i
/** "At 6 tomorrow morning", "dinner at 7": the words beside a bare hour tell its half of the day. */
export function halfToldBy(text: string): Meridiem {
  if (MORNING.test(text)) return 'am'
  return LATER.test(text) ? 'pm' : undefined
}
/** Whom those words can mean: past eleven there is no half to be told. */
const toldOf = ({ hour, half, is24 }: Clock, told: Meridiem): Meridiem => half ?? (is24 || hour > 11 || hour === 0 ? undefined : told)

const DAY = 24 * 60
/** A night shift; what seems longer is something else. */
const LONGEST_NIGHT = 12 * 60

export interface SpokenTime {
  /** After midnight. */
  minute: number
  length: number | null
  /** The words fit the morning and the evening. */
  isOpen: boolean
}

/** Null when the words name no time, or no span. */
export function readSpokenTime(from: string, to: string | undefined, told: Meridiem): SpokenTime | null {
  const start = readClock(from)
  if (!start) return null
  const half = toldOf(start, told)
  const minute = minuteOf(start, half)
  if (to === undefined)
    return minute === null ? null : { minute, length: null, isOpen: !half && !start.is24 && minute >= 60 && minute < DAY / 2 }
  const end = readClock(to)
  if (!end) return null
  // "7-8pm" begins in the evening, "11-2pm" before noon, "6-8" ends in the evening.
  const starts = start.half ? [start.half] : [end.half, half, undefined, 'am' as const]
  const ends = end.half ? [end.half] : start.is24 && end.hour < 12 ? [undefined] : [toldOf(end, told), undefined, start.half, 'pm' as const]
  for (const one of starts) {
    const begins = minuteOf(start, one)
    if (begins === null) continue
    for (const other of ends) {
      const finishes = start.is24 && !end.half ? end.hour * 60 + end.minutes : minuteOf(end, other)
      if (finishes !== null && end.hour < 25 && end.minutes < 60 && finishes > begins)
        return { minute: begins, length: finishes - begins, isOpen: false }
    }
  }
  const morning = end.half === 'pm' ? null : minuteOf(end, end.hour > 12 ? undefined : 'am')
  const night = minute === null || morning === null ? 0 : morning + DAY - minute
  return minute !== null && night > 0 && night <= LONGEST_NIGHT ? { minute, length: night, isOpen: false } : null
}
