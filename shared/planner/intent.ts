// What the user's words say about days and times, and what is left of them.
import { formatTime } from '../dates.ts'
import { readLocalDate } from '../readDate.ts'
import { addDays, startOfDay } from '../workItems/due.ts'
import type { PlannerSettings } from './settings.ts'

const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
type Meridiem = 'am' | 'pm' | undefined

/** The next such day, never today. */
function comingWeekday(weekday: number, now: number): number {
  const ahead = (weekday - new Date(now).getDay() + 7) % 7 || 7
  return addDays(startOfDay(now), ahead)
}

const MONTH =
  '(?:jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sep(?:t(?:ember)?)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)\\b\\.?'
const TH = '(?:st|nd|rd|th)'
const YEAR = '(?:,?\\s+20\\d\\d\\b)?'
/** "January 12", "12th of Jan 2027", "2027-01-12", "the 12th", "in 3 days". */
export const NAMED_DATE = [
  `${MONTH}\\s+\\d{1,2}${TH}?\\b(?!:)${YEAR}`,
  `\\d{1,2}${TH}?\\s+(?:of\\s+)?${MONTH}${YEAR}`,
  '20\\d\\d-\\d\\d-\\d\\d',
  `the\\s+\\d{1,2}${TH}\\b`,
  'in\\s+\\d{1,2}\\s+(?:days?|weeks?)\\b',
].join('|')
const DATE = new RegExp(`\\b(?:${NAMED_DATE})`, 'i')
const IN_MONTH = `\\d{1,2}${TH}?`
const DAY = `(?:${WEEKDAYS.join('|')}|today|tomorrow|${NAMED_DATE})`
const TO = '(?:\\s*[-–]\\s*|\\s+(?:to|until|till)\\s+(?:the\\s+)?)'
/** "From 12 to 19 March", "March 12-19", "Monday to Friday". One day cannot stand for them, so they stay among the words. */
const DAY_SPAN = new RegExp(
  `(?:\\b(?:from|between)\\s+)?(?:\\bthe\\s+)?(?<![:.\\d])\\b(?:${[
    `(?<number>${IN_MONTH})(?:${TO}|\\s+and\\s+)${IN_MONTH}\\s+(?:of\\s+)?(?<month>${MONTH}${YEAR})(?!\\s+${IN_MONTH}\\b(?!:|\\s*[ap]m))`,
    `(?<start>${DAY})${TO}${DAY}\\b`,
    `(?<early>${MONTH}\\s+${IN_MONTH})(?:[-–]|\\s+(?:to|until|till)\\s+)${IN_MONTH}\\b(?!\\s*(?:[:–-]|[ap]m\\b|to\\b))`,
  ].join('|')})`,
  'i',
)

/** The next day of that name; null for none, as the 31st of February. */
function dayOfDate(text: string, now: number): number | null {
  const today = startOfDay(now)
  const number = Number(/\d+/.exec(text)?.[0])
  if (/^in\s/i.test(text)) return addDays(today, /week/i.test(text) ? number * 7 : number)
  if (/^the\s/i.test(text)) {
    const date = new Date(today)
    const months = [0, 1, 2].map((ahead) => new Date(date.getFullYear(), date.getMonth() + ahead, number))
    return months.find((day) => day.getDate() === number && day.getTime() >= today)?.getTime() ?? null
  }
  const written = text.replace(/\s+(?:of\s+)?/g, ' ')
  if (/20\d\d/.test(written)) return readLocalDate(written)
  const year = new Date(now).getFullYear()
  return [year, year + 1].map((one) => readLocalDate(`${written} ${one}`)).find((day) => day !== null && day >= today) ?? null
}

export function parseTargetDay(text: string, now: number): number | null {
  const span = DAY_SPAN.exec(text)?.groups
  const words = (span ? (span.start ?? span.early ?? `${span.number} ${span.month}`) : text).toLowerCase()
  const date = DATE.exec(words)
  const day = date && dayOfDate(date[0], now)
  if (day !== null) return day
  if (/\btomorrow\b/.test(words)) return addDays(startOfDay(now), 1)
  if (/\b(today|tonight)\b/.test(words)) return startOfDay(now)
  const weekday = WEEKDAYS.findIndex((name) => new RegExp(`\\b${name}\\b`).test(words))
  return weekday < 0 ? null : comingWeekday(weekday, now)
}

/** Every day that is named, in the order of the text. */
export function parseDayMentions(text: string, now: number): number[] {
  const words = text.toLowerCase()
  const date = DATE.exec(words)
  const found = [
    { at: date?.index ?? -1, day: (date && dayOfDate(date[0], now)) ?? startOfDay(now) },
    { at: words.search(/\btomorrow\b/), day: addDays(startOfDay(now), 1) },
    { at: words.search(/\b(today|tonight)\b/), day: startOfDay(now) },
    ...WEEKDAYS.map((name, weekday) => ({ at: words.search(new RegExp(`\\b${name}\\b`)), day: comingWeekday(weekday, now) })),
  ]
  const named = found.filter(({ at }) => at >= 0).sort((a, b) => a.at - b.at)
  return [...new Set(named.map(({ day }) => day))]
}

/** Minutes after midnight. Without am or pm the hours from 1 to 6 are in the afternoon. */
export function parseClockTime(hour: number, minutes: number, meridiem: Meridiem): number | null {
  if (minutes > 59 || hour > 23 || (meridiem && (hour < 1 || hour > 12))) return null
  if (meridiem) return ((hour % 12) + (meridiem === 'pm' ? 12 : 0)) * 60 + minutes
  return (hour >= 1 && hour <= 6 ? hour + 12 : hour) * 60 + minutes
}

/** What a time field wants: "9:05". */
export const formatClockTime = (minutes: number): string => `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`
/** As the user reads the clock. */
export const sayClockTime = (minutes: number): string => formatTime(new Date(2001, 0, 1, 0, minutes).getTime())

export interface TimeWindow {
  startMin: number
  endMin: number
  label: string
}
const HOUR = 60
const TIME = '(\\d{1,2})(?::(\\d{2}))?\\s*(am|pm)?\\b'
const BETWEEN = new RegExp(`\\b(?:between|from)\\s+${TIME}\\s*(?:(?:and|to|until|till)\\s+|[-–]\\s*)${TIME}`)
const AFTER = new RegExp(`\\b(?:after|from|starting(?:\\s+at)?)\\s+${TIME}`)
const BEFORE = new RegExp(`\\b(?:before|by)\\s+${TIME}`)

interface Phrase {
  words: RegExp
  label: string
  window: (day: Pick<PlannerSettings, 'dayStartMin' | 'dayEndMin'>) => [startMin: number, endMin: number]
}
const PHRASES: readonly Phrase[] = [
  { words: /\bfirst half\b/, label: 'the first half of the day', window: (day) => [day.dayStartMin, 12.5 * HOUR] },
  { words: /\bsecond half\b/, label: 'the second half of the day', window: (day) => [12.5 * HOUR, day.dayEndMin] },
  { words: /\b(before|by) noon\b/, label: 'before noon', window: (day) => [day.dayStartMin, 12 * HOUR] },
  { words: /\b(around noon|midday|over lunch)\b/, label: 'around midday', window: () => [11 * HOUR, 14 * HOUR] },
  { words: /\bmorning\b/, label: 'the morning', window: (day) => [day.dayStartMin, 12 * HOUR] },
  {
    words: /\b(late afternoon|end of (the )?day)\b/,
    label: 'the end of the day',
    window: (day) => [Math.max(day.dayStartMin, 15 * HOUR), day.dayEndMin],
  },
  {
    words: /\blater (in the day|on the day|today|tomorrow)\b/,
    label: 'later in the day',
    window: (day) => [Math.max(day.dayStartMin, 14 * HOUR), day.dayEndMin],
  },
  { words: /\bafternoon\b/, label: 'the afternoon', window: (day) => [12 * HOUR, day.dayEndMin] },
  { words: /\b(evening|tonight)\b/, label: 'the evening', window: () => [17 * HOUR, 21 * HOUR] },
  {
    words: /\b(early in the day|early today|early tomorrow|early start|start of (the )?day)\b/,
    label: 'the early part of the day',
    window: (day) => [day.dayStartMin, 11 * HOUR],
  },
]

function readTime(match: RegExpExecArray, from: number, meridiem = match[from + 2] as Meridiem): number | null {
  return parseClockTime(Number(match[from]), Number(match[from + 1] ?? 0), meridiem)
}

/** "Between 11 and 2pm" borrows the pm, and when that makes no window, the am. */
function readBetween(match: RegExpExecArray): [number, number] | null {
  const [first, second] = [match[3], match[6]] as Meridiem[]
  const firstTries: Meridiem[] = first ? [first] : [second, 'am', 'pm']
  const secondTries: Meridiem[] = second ? [second] : [first, 'pm', 'am']
  for (const one of firstTries) {
    for (const other of secondTries) {
      const [start, end] = [readTime(match, 1, one), readTime(match, 4, other)]
      if (start !== null && end !== null && end > start) return [start, end]
    }
  }
  return null
}

export function parseTimeWindow(text: string, settings: Pick<PlannerSettings, 'dayStartMin' | 'dayEndMin'>): TimeWindow | null {
  const words = text.replace(DAY_SPAN, ' ').toLowerCase()
  const make = (startMin: number, endMin: number, label: string) => (endMin - startMin >= 30 ? { startMin, endMin, label } : null)
  const between = BETWEEN.exec(words)
  const both = between && readBetween(between)
  if (both) return make(...both, `between ${sayClockTime(both[0])} and ${sayClockTime(both[1])}`)
  const after = AFTER.exec(words)
  const start = after && readTime(after, 1)
  if (start !== null)
    return make(start, Math.max(settings.dayEndMin, Math.min(start + 4 * HOUR, 21 * HOUR)), `after ${sayClockTime(start)}`)
  const before = BEFORE.exec(words)
  const end = before && readTime(before, 1)
  if (end !== null) return make(settings.dayStartMin, end, `before ${sayClockTime(end)}`)
  const phrase = PHRASES.find((one) => one.words.test(words))
  return phrase ? make(...phrase.window(settings), phrase.label) : null
}

const AMOUNT = '(\\d+(?:[.,]\\d+)?)\\s*'
const MINUTES = 'minutes?|mins?'
/** "2h", "for 1 hour and 30 min". Bare metres are no minutes, and "in 2 hours" says when. */
const LENGTH = new RegExp(
  `(?:\\bfor\\s+)?\\b(?<!\\b(?:in|within|after|every)\\s+|[.,])(?:${AMOUNT}(?:hours?|hrs?|h)(?:\\s*(?:and\\s+)?(\\d{1,2})\\s*(?:${MINUTES}|m))?|${AMOUNT}(?:${MINUTES}|(?<=\\bfor\\s+[\\d.,]+\\s*)m))\\b`,
  'i',
)
/** How long something shall take, and the words that say so. */
export function readLength(text: string): { words: string; minutes: number } | null {
  const found = LENGTH.exec(text)
  if (!found) return null
  const [hours = 0, more = 0, minutes = 0] = found.slice(1).map((part) => Number(part?.replace(',', '.') ?? 0))
  return { words: found[0], minutes: Math.max(5, Math.round(hours * 60 + more + minutes)) }
}

const SPREAD = /\b(this week|across|(over|through|throughout) the week)\b/
export const asksForWeek = (text: string): boolean => SPREAD.test(text.toLowerCase())

/** The days to which today's blocks shall go; null for any other wish. */
export function parseMoveRequest(text: string, now: number): number[] | null {
  if (!/\b(move|shift|push|postpone)\b/i.test(text) || !/\btoday\b/i.test(text)) return null
  const days = parseDayMentions(text, now).filter((day) => day !== startOfDay(now))
  return days.length ? days : null
}

const WHEN = [
  LENGTH,
  BETWEEN,
  AFTER,
  BEFORE,
  /\b(at\s+)?(\d{1,2}:\d{2}\s*(am|pm)?|\d{1,2}\s*(am|pm))\b/,
  ...PHRASES.map(({ words }) => words),
  SPREAD,
  DATE,
  new RegExp(`\\b(tomorrow|today|tonight|${WEEKDAYS.join('|')})('s|’s)?\\b`),
].map((words) => new RegExp(`(\\b(on|in|at|for|this|next|during|early|late)\\s+(the\\s+)?)*${words.source}`, 'gi'))
const FILLERS = new Set(
  `a an the and or to of my me i i'd i'll im i'm we us our it this that these those is are be do does get go on in at for with from up out off
  please can could would should want wanna need like let lets let's plan planning schedule book block blocks time slot slots work working on
  everything anything all any some something stuff things thing items item tasks task todo todos open day days week next spread fill focus just now then`.split(
    /\s+/,
  ),
)

/** Stands for a span of days while the other words about time go. */
const SPAN_MARK = '\uE000'

/** What the text is about, without when; empty when it says nothing but that there is to be a plan. */
export function topicOf(text: string): string {
  const span = DAY_SPAN.exec(text)?.[0] ?? ''
  const topic = WHEN.reduce((rest, words) => rest.replace(words, ' '), span ? text.replace(span, SPAN_MARK) : text)
    .replace(/\s+/g, ' ')
    .replace(/^[\s,;:.–—-]+|[\s,;:.–—-]+$/g, '')
  const words = topic.toLowerCase().match(/[\p{L}\p{N}'’]+/gu) ?? []
  return words.some((word) => !FILLERS.has(word)) ? topic.replace(SPAN_MARK, () => span) : ''
}
