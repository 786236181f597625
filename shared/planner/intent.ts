// What the user's words say about days and times, and what is left of them.
import { formatTime } from '../dates.ts'
import { HOUR_AT, halfToldBy, numberOf, readSpokenTime, SURE_TIME } from '../spokenTime/clock.ts'
import {
  comingWeekday,
  DAY_OF_A_WEEK,
  dayOfDate,
  dayOfWords,
  FULL_WEEKDAY,
  NAMED_DATE,
  NAMED_WEEKDAY,
  NEAR_DAY,
  WEEKDAY,
  WEEKDAY_OF_WEEKS,
  WEEKDAYS,
} from '../spokenTime/days.ts'
import { CHANGE_SPAN, DAY_SPAN, isChange, NEXT, readMoment, withoutWords } from '../spokenTime/moment.ts'
import { addDays, dueAtMoment, dueOnDay, startOfDay } from '../workItems/due.ts'
import type { PlannerSettings } from './settings.ts'

const BESIDE_A_DAY =
  'morning|afternoon|evening|night|at|from|to|before|after|by|and|or|of|with|for|in|on|about|please|if|because|instead|between|around|early|late|week'
/** "The Monday meeting", "buy the Sunday paper" and "Black Friday" name no day, and "every Monday" more than one. */
const NAMES = new RegExp(
  [
    `${NAMED_WEEKDAY.source}|\\bwas\\s+${FULL_WEEKDAY}\\b`,
    `(?<=\\p{L}\\s+)(?<!\\b(?:on|next|this|coming|by|for|until|till|before|after|from|to|or|and|due|plan)\\s+)\\b${FULL_WEEKDAY}(?=\\s+(?!(?:${BESIDE_A_DAY})\\b)\\p{L})`,
    `\\b${FULL_WEEKDAY}['’]s(?=\\s+(?!(?:tasks?|todos?|work|items?|plan|blocks?|things?|day)\\b)\\p{L})`,
    `\\b(?:every|each)\\s+(?:\\p{L}+\\s+)?(?:day|week|month|${FULL_WEEKDAY})\\b`,
    `\\b${FULL_WEEKDAY}s\\b`,
    '\\b(?:on\\s+)?the\\s+\\d{1,2}(?:st|nd|rd|th)\\s+of\\s+(?:every|each|the)\\s+month\\b',
  ].join('|'),
  'giu',
)
/** None of them is meant for sure. */
const CHOICE = new RegExp(
  `\\b(?:on\\s+)?${WEEKDAY}(?:\\s*(?:[,+&/]|\\band\\b|\\bor\\b)\\s*(?:on\\s+)?${WEEKDAY})+(?:\\s+(?:at\\s+)?\\d\\S*(?:\\s?[ap]m\\b)?)?|\\bfrom\\s+${FULL_WEEKDAY}\\b.*\\bto\\s+${FULL_WEEKDAY}\\b|\\b${FULL_WEEKDAY}\\s+week\\b|\\bto\\s+(?:${FULL_WEEKDAY}|tomorrow)\\b(?:\\s+at\\s+\\S+)?|\\b(?:today|tomorrow)['’]s(?=\\s+(?!(?:tasks?|todos?|work|items?|plan|blocks?|things?|day)\\b)\\p{L})`,
  'giu',
)
const BEFORE_PART = '(?=\\s+(?:morning|afternoon|evening|night)\\b)'
const SHORT_DAY = `(?:\\b(?:mon|tues?|weds?|thu(?:rs?)?|fri)\\b|\\b(?:on|next|this|by)\\s+(?:sat|sun)\\b)\\.?(?=\\s*(?:$|[,;]))|\\b(?:mon|tues?|weds?|thu(?:rs?)?|fri|sat|sun)\\b\\.?${BEFORE_PART}`
const DATE = new RegExp(`\\b(?:${NAMED_DATE})`, 'iu')
const OF_A_WEEK = new RegExp(`\\b(?:(?:on|by|for|due)\\s+)?${DAY_OF_A_WEEK}`, 'iu')

export function parseTargetDay(text: string, now: number): number | null {
  const span = DAY_SPAN.exec(text)?.groups
  if (span) return dayOfWords(span.start ?? span.short ?? span.early ?? `${span.number} ${span.month}`, now)
  if (WEEKDAY_OF_WEEKS.test(text)) return null
  const moment = readMoment(text, now)
  if (moment?.day) return moment.day
  const ofWeek = OF_A_WEEK.exec(text)
  if (ofWeek) return dayOfWords(ofWeek[0], now)
  const words = text.replace(NAMES, ' ').toLowerCase()
  const date = DATE.exec(words)
  const day = date && dayOfDate(date[0], now)
  if (day !== null) return day
  const near = new RegExp(`\\b(?:${NEAR_DAY}|this\\s+(?:morning|afternoon|evening))\\b`).exec(words)
  if (near) return dayOfWords(near[0], now)
  const weekday = WEEKDAYS.findIndex((name) => new RegExp(`\\b${name}\\b`).test(words))
  if (weekday >= 0) return comingWeekday(weekday, now)
  const short = new RegExp(SHORT_DAY).exec(words)
  return short && dayOfWords(short[0], now)
}

const UNTIL_DAY = new RegExp(
  `\\b(?:by|before|due|until|till|bis)\\s+((?:(?:on|next|this)\\s+)?(?:${NEAR_DAY}|${FULL_WEEKDAY}|${NAMED_DATE}))(?!['’\\p{L}])`,
  'iu',
)
/** By when it is wanted, as it is stored: "order the plates by Friday". A day alone says when to work on it. */
export function parseDeadline(text: string, now: number): string | null {
  const moment = readMoment(text, now)
  if (moment?.day && moment.bound === 'until') return dueAtMoment(new Date(moment.day).setHours(0, moment.minute, 0, 0))
  const words = UNTIL_DAY.exec(text)?.[1]
  const day = words ? dayOfWords(words, now) : null
  return day === null ? null : dueOnDay(day)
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
const TIME = `(${SURE_TIME}|${HOUR_AT})`
const THEN = `(?:${NEXT}|(?=\\s+(?:${NAMED_DATE}|in\\s+the\\s)))`
const BETWEEN = new RegExp(`\\b(?:between|from)\\s+${TIME}\\s*(?:(?:and|to|until|till)\\s+|[-–]\\s*)${TIME}${THEN}`, 'iu')
const AFTER = new RegExp(`\\b(?:after|from|starting(?:\\s+at)?)\\s+${TIME}${THEN}`, 'iu')
const BEFORE = new RegExp(`\\b(?:before|by|bis)\\s+${TIME}${THEN}`, 'iu')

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

/** "Between 2 and 4" and "from 3pm" leave open when; "from 2 to 4" and "tonight at 8" don't. */
export const leavesHourOpen = (text: string): boolean =>
  /\bbetween\s/i.test(text) || BEFORE.test(text) || (AFTER.test(text) && !BETWEEN.test(text))

export function parseTimeWindow(text: string, settings: Pick<PlannerSettings, 'dayStartMin' | 'dayEndMin'>): TimeWindow | null {
  const words = text.replace(DAY_SPAN, ' ').toLowerCase()
  const make = (startMin: number, endMin: number, label: string) => (endMin - startMin >= 30 ? { startMin, endMin, label } : null)
  const told = halfToldBy(words)
  const at = (match: RegExpExecArray | null) => (match?.[1] ? (readSpokenTime(match[1], undefined, told)?.minute ?? null) : null)
  const between = isChange(words) ? null : BETWEEN.exec(words)
  const both = between?.[1] ? readSpokenTime(between[1], between[2], told) : null
  if (both?.length) {
    const end = Math.min(both.minute + both.length, 24 * HOUR)
    return make(both.minute, end, `between ${sayClockTime(both.minute)} and ${sayClockTime(end)}`)
  }
  const start = between || isChange(words) ? null : at(AFTER.exec(words))
  if (start !== null)
    return make(start, Math.max(settings.dayEndMin, Math.min(start + 4 * HOUR, 21 * HOUR)), `after ${sayClockTime(start)}`)
  const end = at(BEFORE.exec(words))
  if (end !== null) return make(settings.dayStartMin, end, `before ${sayClockTime(end)}`)
  const phrase = PHRASES.find((one) => one.words.test(words))
  return phrase ? make(...phrase.window(settings), phrase.label) : null
}

const AMOUNT = '(\\d+(?:[.,]\\d+)?)[\\s-]*'
const MINUTES = 'minutes?|mins?'
/** "2h", "1h30", "for 1 hour and 30 min". Bare metres are no minutes, "in 2 hours" and "at 10h" say when, and in "9-17h" it is an end. */
const LENGTH = new RegExp(
  `(?:\\bfor\\s+)?(?:${[
    `\\b(?<!\\b(?:in|within|after|every|each|at|from|um|by|before|until|till|to|last|next)\\s+|(?:day|tomorrow)\\s+(?=(?:9|1\\d|2[0-3])h\\b)|[.,:]|\\d\\s?[-–]\\s?)(?:${AMOUNT}(?:hours?|hrs?|h)(?:(?<=(?<!\\d)[1-8]h)(\\d\\d)|\\s*(?:and\\s+)?(\\d{1,2})\\s*(?:${MINUTES}|m))?|${AMOUNT}(?:${MINUTES}|(?<=\\bfor\\s+[\\d.,]+\\s*)m))`,
    `(?<=\\bfor\\s+)(half\\s+an|an|one|two|three|four|five|six|seven|eight)\\s+hours?(\\s+and\\s+a\\s+half)?`,
  ].join('|')})\\b(?!\\s+(?:ago|before|after|later|earlier|early|late|notice|from\\s+now)\\b)`,
  'i',
)
/** How long something shall take, and the words that say so. */
export function readLength(text: string): { words: string; minutes: number; at: number } | null {
  const found = LENGTH.exec(text)
  // "Write 25 min, rest 5 min"
  if (!found || LENGTH.test(text.slice(found.index + found[0].length))) return null
  const [hours = 0, joined = 0, more = 0, single = 0] = found.slice(1, 5).map((part) => Number(part?.replace(',', '.') ?? 0))
  const [count, half] = found.slice(5)
  const spoken = count ? spokenHours(count.toLowerCase()) + (half ? 0.5 : 0) : 0
  const minutes = Math.round((hours + spoken) * 60 + joined + more + single)
  return minutes < 24 * 60 ? { words: found[0], minutes: Math.max(5, minutes), at: found.index } : null
}

/** With blanks in their place: "Friday 2h" is not at two. */
export function withoutLength(text: string): string {
  const length = readLength(text)
  return length ? `${text.slice(0, length.at)}${' '.repeat(length.words.length)}${text.slice(length.at + length.words.length)}` : text
}

function spokenHours(count: string): number {
  if (count.startsWith('half')) return 0.5
  return count === 'an' ? 1 : numberOf(count)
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
  BETWEEN,
  AFTER,
  BEFORE,
  // "Sat evening": without its evening it could be any word.
  new RegExp(`(?:${SHORT_DAY})`),
  ...PHRASES.map(({ words }) => words),
  SPREAD,
  DATE,
  new RegExp(`\\b(?:(?:${NEAR_DAY}|${WEEKDAYS.join('|')})\\b('s|’s)?|${SHORT_DAY})`),
].map(
  (words) =>
    new RegExp(
      `(\\b(on|in|at|for|by|before|due|until|till|this|next|during|early|late|(am|bis|vom)(?=\\s+\\d))\\s+(the\\s+)?)*${words.source}`,
      'giu',
    ),
)
const FILLERS = new Set(
  `a an the and or to of my me i i'd i'll im i'm we us our it this that these those is are be do does get go on in at for with from up out off
  please can could would should want wanna need like let lets let's plan planning schedule book block blocks time slot slots work working on
  everything anything all any some something stuff things thing items item tasks task todo todos open day days week next spread fill focus just now then`.split(
    /\s+/,
  ),
)

/** Stand for names and spans of days while the other words about time go. */
const KEPT_FROM = 0xe000

/** What the text is about, without when; empty when it says nothing but that there is to be a plan. */
export function topicOf(text: string, now = Date.now()): string {
  const length = readLength(text)
  const timed = length ? withoutWords(text, [[length.at, length.at + length.words.length]]) : text
  const kept: string[] = []
  const keep = (words: string) => String.fromCharCode(KEPT_FROM + kept.push(words) - 1)
  const moment = readMoment(timed, now)
  const marked = (moment && !moment.isDayUnread ? withoutWords(timed, moment.words) : timed)
    .replace(OF_A_WEEK, ' ')
    .replace(DAY_SPAN, keep)
    .replace(WEEKDAY_OF_WEEKS, keep)
    .replace(CHOICE, keep)
    .replace(NAMES, keep)
  const left = isChange(marked) ? marked.replace(CHANGE_SPAN, keep) : marked
  const topic = WHEN.reduce((rest, words) => rest.replace(words, ' '), left)
    .replace(/\s+/g, ' ')
    .replace(/ (?=[,;.!?](?: |$))/g, '')
    .replace(/^[\s,;:.–—-]+|[\s,;:.–—-]+$/g, '')
  const words = topic.toLowerCase().match(/[\p{L}\p{N}'’]+/gu) ?? []
  if (!words.some((word) => !FILLERS.has(word)) && !kept.some((one) => NAMED_WEEKDAY.test(one))) return ''
  return topic.replace(/[\uE000-\uE0FF]/g, (mark) => kept[mark.charCodeAt(0) - KEPT_FROM] ?? '')
}
