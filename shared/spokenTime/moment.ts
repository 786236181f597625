// The one reader of when something is to be: whoever takes a title as it is typed asks here, so that all of them understand the same.
import { addDays, startOfDay } from '../workItems/due.ts'
import { BARE_HOUR, HOUR_AT, halfToldBy, numberOf, readSpokenTime, SURE_TIME } from './clock.ts'
import {
  comingWeekday,
  DAY_OF_A_WEEK,
  dayOfWords,
  FOREIGN_DAY,
  FULL_WEEKDAY,
  NAMED_DATE,
  NAMED_WEEKDAY,
  NEAR_DAY,
  SHORT_FOREIGN_DAY,
  SLASHED,
  UNREAD_DAY,
  WEEKDAY,
  WEEKDAY_OF_WEEKS,
  WEEKDAYS,
} from './days.ts'

type Range = readonly [from: number, to: number]

export interface Moment {
  /** Its midnight, or null when only a time is named. */
  day: number | null
  /** After midnight. */
  minute: number
  /** Minutes, where an end is named too. */
  length: number | null
  /** Some other day than today is named, though not which one. */
  isDayUnread: boolean
  /** "By 5 on Friday" says until when, "after 3pm" from when on; neither is when it begins. */
  bound: 'until' | 'after' | null
  /** Where the words stand, without those that say more: "every Monday". */
  words: readonly Range[]
  /** Where the day stands. */
  dayWords: Range | null
  /** "Every Monday", but not "every other Monday". */
  isWeekly: boolean
}

const TO = '(?:\\s*[-–—]\\s*|\\s+(?:to|until|till|bis)\\s+(?:the\\s+)?)'
const IN_MONTH = '\\d{1,2}(?:st|nd|rd|th|\\.)?'
const MONTH_NAME = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*\\b\\.?(?:,?\\s+20\\d\\d\\b)?'
const ANY_DAY = `(?:${FULL_WEEKDAY}|today|tomorrow|${NAMED_DATE})`
/** "From 12 to 19 March", "March 12-19", "Monday to Friday", "Mon-Wed". One day cannot stand for them, so they stay among the words. */
export const DAY_SPAN = new RegExp(
  `(?:\\b(?:from|between)\\s+)?(?:\\bthe\\s+)?(?<![:.\\d])\\b(?:${[
    `(?<number>${IN_MONTH})(?:${TO}|\\s+and\\s+|/)${IN_MONTH}\\s+(?:of\\s+)?(?<month>${MONTH_NAME})(?!\\s+${IN_MONTH}\\b(?!:|\\s*[ap]m))`,
    `(?<start>${ANY_DAY})${TO}${ANY_DAY}(?!\\p{L})`,
    `(?<short>${WEEKDAY})\\s?[-–]\\s?${WEEKDAY}`,
    `(?<!\\d(?:st|nd|rd|th)?\\s+(?:of\\s+)?)(?<early>${MONTH_NAME}\\s+${IN_MONTH})(?:[-–]|\\s+(?:to|until|till)\\s+)${IN_MONTH}\\b(?!\\s*(?:[:–-]|[ap]m\\b|to\\b))`,
  ].join('|')})`,
  'iu',
)

const PART_OF_DAY = '(?:early\\s+|late\\s+)?(?:morning|afternoon|evening|night)\\b'
const EVERY = `(?:(?:every|each)\\s+(?:other\\s+|second\\s+)?${WEEKDAY}|${FULL_WEEKDAY}s\\b)`
const DAY = `(?:${EVERY}|(?:on\\s+)?${DAY_OF_A_WEEK}(?:\\s+${PART_OF_DAY})?|(?:(?:on|this|next|coming|am(?=\\s+\\d+\\.))\\s+){0,2}(?:${[
  `${WEEKDAY}(?:,\\s*|\\s+)(?:the\\s+)?(?:${NAMED_DATE}|${SLASHED}|\\d{1,2}(?:st|nd|rd|th)\\b)`,
  `(?:${NEAR_DAY})\\b`,
  NAMED_DATE,
  WEEKDAY,
  SLASHED,
  `${WEEKDAY}\\s+\\d{1,2}(?![\\d:.]|\\s?[ap]m)`,
].join('|')})(?:\\s+${PART_OF_DAY})?|this\\s+${PART_OF_DAY})`

/** What may follow a number that is an hour: "at 3 with Kim", but not "at 10 Downing Street". */
const END = '(?=\\s*(?:[.!?)]*\\s*)$)'
export const NEXT = `(?=\\s*(?:$|[.,;!?)](?!\\d)|(?:to|with|and|about|in|or|from|re|regarding)\\b(?!\\s+\\d)|(?:on|for)\\b|(?:${NEAR_DAY}|${WEEKDAY})(?!\\p{L})))`
const BOUND = '(?:by|before|due|until|till|bis|after|since|past)'
const AT = `(?:(?:(?:at\\s+)?around|at|from|um|${BOUND})\\s+|@\\s*)`
const HALF_BEHIND = '(?:\\s+(?:in\\s+the\\s+(?:morning|afternoon|evening)|at\\s+night)\\b)?'
const SURE_SPAN = `(?:${SURE_TIME}${TO}(?:${SURE_TIME}|${HOUR_AT}${NEXT})|${BARE_HOUR}(?:[-–]|\\s+(?:to|until|till|bis)\\s+)${SURE_TIME})`
const FROM_TO = `(?:from|between|von)\\s+(?:${SURE_TIME}|${HOUR_AT})(?:${TO}|\\s+and\\s+)(?:${SURE_TIME}|${HOUR_AT}${NEXT})`
const TIME = `(?:(?:${FROM_TO}|${AT}?(?:${SURE_SPAN}|${SURE_TIME}))${HALF_BEHIND}|${AT}${HOUR_AT}(?:${NEXT}|(?=\\s+(?:in\\s+the|at)\\s+(?:morning|afternoon|evening|night)\\b))${HALF_BEHIND})`
/** "Friday 14.30" is a time, "Friday 12.50" as often an amount. */
const LAST = `(?:(?<!\\d|\\b(?:pay|owes?|transfer)\\s.*)(?:[01]?\\d|2[0-3])\\.(?:00|15|30|45)(?!\\d)|${BARE_HOUR}(?:${TO}${BARE_HOUR})?|${HOUR_AT}[-–]${HOUR_AT})${END}`
/** Where a word begins that is no name: "Dr. Sun". */
const HERE = '(?<![\\p{L}\\p{M}\\p{N}_]|\\b(?:dr|mrs?|ms|prof)\\.?\\s+)'

const IS_REPEATED = new RegExp(`^${EVERY}`, 'iu')
/** "Fortnightly on Mondays", "first Mondays": repeated, but not each week. */
const IS_RARER = new RegExp(
  `\\b(?:fortnightly|bi-?weekly|monthly|quarterly)\\b|\\b(?:alternate|first|second|third|fourth|last)\\s+${EVERY}`,
  'iu',
)
const IS_FOLLOWED = new RegExp(`^${NEXT}`, 'iu')
const IS_WEEKDAY = new RegExp(`^(?:(?:on|this|next|coming)\\s+)*${WEEKDAY}$`, 'i')
const IS_OF_MONTH = /^(?:on\s+)?the\s+\d+\p{L}+$/iu
const HAS_BOUND = new RegExp(`^${BOUND}\\b`, 'i')

const find = (pattern: string) => new RegExp(`${HERE}${pattern}`, 'diu')
const DAY_THEN_TIME = find(
  `(?:for\\s+)?(?<bound>${BOUND}\\s+)?(?<day>${DAY})(?!(?<=\\d)[–-]\\d)(?:\\s*[,:;–-]\\s*|\\s+)(?<time>${TIME}|${LAST})`,
)
const TIME_THEN_DAY = find(`(?:for\\s+)?(?<time>${TIME})(?:\\s*[,–-]\\s*|\\s+)(?<day>${DAY})`)
/** "Tomorrow at 10 call the bank", but not "tomorrow at 10 Downing Street". */
const HOUR_THEN_WORD = find(`(?<=^\\s*)(?<day>${DAY})\\s+(?<time>at\\s+${HOUR_AT})(?=\\s+(?<next>\\p{L}))`)
const TIME_ALONE = find(`(?:for\\s+)?(?<time>${TIME})`)
/** What follows a day in mid-sentence: "on Friday with Kim", but not "June 5 questions". */
const BESIDE = '(?=\\s*[,:;–-]|\\s+(?:with|in|at|for|about|to|from|by)\\b)'
const DATE = `(?:on\\s+)?(?:${WEEKDAY}(?:,\\s*|\\s+))?(?!the\\s|in\\s)(?:${NAMED_DATE})`
/** Words behind which a day tells when something else is: "5pm buy bread, Anna comes Friday", "2pm slides for the meeting on Friday". */
const CLAUSE =
  'about|regarding|re|that|which|who|what|when|where|if|whether|because|is|are|was|were|he|she|we|they|comes|leaves|arrives|starts|begins|ends|opens|closes'
const OCCASION =
  '(?:for|of|before|after)\\s+(?:the|an?|my|our|his|her|their)\\s+(?:[\\p{L}-]+\\s+){0,3}(?:meeting|call|interview|exam|test|talk|presentation|workshop|class|party|dinner|lunch|wedding|birthday|concert|show|game|match|trip|flight)'
/** At the end stands when it will be, "10am dentist on Friday", but not in "3pm read the letter of 5 January". */
const OF_ITS_OWN = `(?<!(?:[/+&–-]|\\b(?:a|after|an|and|before|by|due|each|every|for|from|in|last|of|or|since|the|till|to|until|was|${FULL_WEEKDAY},?))\\s*|\\b(?:${CLAUSE})\\s[^,;]*|\\b${OCCASION}\\s+(?:(?:on|this|next|coming)\\s+)*)`
const AT_LAST = `(?:${EVERY}|(?:(?:on|this|next|coming)\\s+)+${WEEKDAY}|${FULL_WEEKDAY}|${DATE}|on\\s+(?:the\\s+\\d{1,2}(?:st|nd|rd|th)\\b|${SLASHED}))${END}`
const DAY_ELSEWHERE = find(
  `(?<day>${[
    `(?:${NEAR_DAY})(?!['’\\p{L}])(?:\\s+${PART_OF_DAY})?`,
    `(?:on\\s+${WEEKDAY}|(?<=^\\s*)${FULL_WEEKDAY})${BESIDE}`,
    `(?<=^\\s*)${DATE}`,
    `${DATE}${BESIDE}`,
    `${OF_ITS_OWN}${AT_LAST}`,
  ].join('|')})`,
)
/** "Monday or Tuesday at 10", "from Monday at 9 to Tuesday at 10": none of them is when it will be. */
const CHOICE_BEFORE = new RegExp(
  `(?:(?:${ANY_DAY}|${WEEKDAY}|${EVERY})\\s*(?:\\bor|\\band|[/+&,])|\\d\\s*(?:\\bor|\\band|/))\\s*$|\\b(?:from|to)\\s*$`,
  'iu',
)
const CHOICE_BEHIND = new RegExp(
  `^\\s*(?:(?:\\bor|/|\\band)\\s*(?:at\\s+)?(?:${ANY_DAY}|${WEEKDAY}|\\d)|to\\s+(?:${ANY_DAY}|${WEEKDAY})|,\\s*${SURE_TIME})`,
  'iu',
)
/** "Mon Wed Fri 7am" */
const WEEKDAY_BEFORE = new RegExp(`${HERE}${WEEKDAY}\\s+$`, 'iu')
/** From ten to eight these take a price, a number, a meeting. */
const CHANGE =
  /\b(?:move|shift|postpone|push|reschedule|reduce|lower|raise|increase|scale|convert)\b|\b(?:change|count|drop|go|grow|read)\s+from\b|\b(?:pages?|chapters?|price|budget|limit|volume|number)\b/i
export const CHANGE_SPAN = /\b(?:from|between)\s+[\d.,]+\s*(?:to|and|[-–])\s*[\d.,]+(?![\d:]|\s*[ap]m)/i
/** "Cut the budget from 10 to 8". */
export const isChange = (text: string): boolean => CHANGE.test(text) && CHANGE_SPAN.test(text)
const ZONE = /^\s*(UTC|GMT|CES?T|BST|[ECMP][SD]?T|IST|JST|AE[SD]T)\b/
/** "16:00 CET" is our own time in Berlin, and somebody else's in London. */
function isOwnZone(zone: string, now: number): boolean {
  const names = ['en-US', 'en-GB'].map((locale) =>
    new Intl.DateTimeFormat(locale, { timeZoneName: 'short' })
      .formatToParts(now)
      .find(({ type }) => type === 'timeZoneName')
      ?.value.replace(/^(.).(T)$/, '$1$2'),
  )
  return names.includes(zone) || names.includes(zone.replace(/^(.).(T)$/, '$1$2'))
}

const CLOCKS = new RegExp(
  `^(?:${AT}|(?:from|between|von)\\s+)?(?<from>${SURE_TIME}|${HOUR_AT})(?:(?:${TO}|\\s+and\\s+)(?<to>${SURE_TIME}|${HOUR_AT}))?${HALF_BEHIND}$`,
  'iu',
)
const WAIT =
  /(?<!\p{L})in\s+(?<count>\d{1,3}|an?|half\s+an|two|three|four|five|six|ten|twenty|thirty)\s+(?<unit>min(?:ute)?|hour|hr)s?\b(?!\s+of\b)/diu
/** "Run 5 km in 30 minutes tomorrow" says how long it takes. */
const OTHER_DAY = new RegExp(`${HERE}(?:(?!today|tonight)(?:${NEAR_DAY})|on\\s+${WEEKDAY}|${FULL_WEEKDAY}(?=\\W*$))(?!['’\\p{L}])`, 'iu')
const COUNTS: Readonly<Record<string, number>> = { a: 1, an: 1, ten: 10, twenty: 20, thirty: 30 }

const minuteOf = (time: number) => new Date(time).getHours() * 60 + new Date(time).getMinutes()

function readWait(text: string, now: number): Moment | null {
  const found = WAIT.exec(text)
  if (!found || OTHER_DAY.test(text)) return null
  const { count = '', unit = '' } = found.groups ?? {}
  const many = /^half/i.test(count) ? 0.5 : (COUNTS[count.toLowerCase()] ?? numberOf(count.toLowerCase()))
  const time = now + many * (/^m/i.test(unit) ? 1 : 60) * 60_000
  const words: Range = [found.index, found.index + found[0].length]
  const day = startOfDay(time)
  return { day, minute: minuteOf(time), length: null, isDayUnread: false, bound: null, words: [words], dayWords: null, isWeekly: false }
}

function dayMeant(words: string, now: number): number | null {
  if (!IS_REPEATED.test(words)) return dayOfWords(words, now)
  const weekday = WEEKDAYS.findIndex((name) => new RegExp(`\\b${name.slice(0, 3)}`, 'i').test(words))
  return weekday < 0 ? null : comingWeekday(weekday, now)
}

const HAS_PREPOSITION = new RegExp(`^(?:${AT}|for\\s|between\\s|von\\s)`, 'iu')
/** "The 3pm group" and "10:15 train tickets" are names, "from 10 to 8" is a price. */
function isTime(found: RegExpExecArray, text: string): boolean {
  const before = text.slice(0, found.index)
  if (isChange(text) || /\b(?:the|an?|my|our|his|her|their)\s+$/i.test(before)) return false
  if (HAS_PREPOSITION.test(found[0])) return true
  return before.trim() ? IS_FOLLOWED.test(text.slice(found.index + found[0].length)) : !/^(?:noon|midday)/i.test(found[0])
}

/**
 * A time of day with its day, its end and where they stand; null when that can't be told for sure. The text may hold blanks in place of
 * words that are read already.
 */
export function readMoment(text: string, now: number): Moment | null {
  if (DAY_SPAN.test(text) || WEEKDAY_OF_WEEKS.test(text)) return null
  const followed = HOUR_THEN_WORD.exec(text)
  const isFollowed = /^\p{Ll}/u.test(followed?.groups?.next ?? '')
  const found = DAY_THEN_TIME.exec(text) ?? TIME_THEN_DAY.exec(text) ?? (isFollowed ? followed : null)
  const alone = found ? null : TIME_ALONE.exec(text)
  const match = found ?? (alone && isTime(alone, text) ? alone : null)
  if (!match) return readWait(text, now)
  const { day: named, time = '', bound = '' } = match.groups ?? {}
  const behind = text.slice(match.index + match[0].length)
  const zone = ZONE.exec(behind)
  if (CHOICE_BEFORE.test(text.slice(0, match.index)) || CHOICE_BEHIND.test(behind) || (zone?.[1] && !isOwnZone(zone[1], now))) return null
  const end = match.index + match[0].length + (zone?.[0].length ?? 0)
  if (named && IS_WEEKDAY.test(named) && WEEKDAY_BEFORE.test(text.slice(0, match.index))) return null
  const apart = named || NAMED_WEEKDAY.test(text) ? null : DAY_ELSEWHERE.exec(text)
  if (NAMED_WEEKDAY.test(text) && !/\d/.test(named ?? '')) return null
  const dayText = named ?? apart?.groups?.day
  // "Zahnarzt Montag 14 Uhr" is not today.
  if (!dayText && (FOREIGN_DAY.test(text) || (/uhr|^\d+:\d+$/i.test(time) && SHORT_FOREIGN_DAY.test(text.slice(0, match.index)))))
    return null
  const clocks = CLOCKS.exec(time)?.groups
  const spoken = clocks?.from ? readSpokenTime(clocks.from, clocks.to, halfToldBy(text)) : null
  if (!spoken) return null
  const day = dayText ? dayMeant(dayText, now) : null
  if (dayText && day === null) return null
  // "Tonight at 12" and "tonight at 1" are neither noon nor the afternoon.
  if (/^tonight/i.test(dayText ?? '') && spoken.minute >= 720 && spoken.minute < 960) return null
  // "Friday 15", said in the week of the fifteenth, is that day.
  if (day !== null && IS_WEEKDAY.test(dayText ?? '') && new Date(day).getDate() === Number(time)) return null

  const { length, isOpen } = spoken
  const isPast = isOpen && day === startOfDay(now) && spoken.minute < minuteOf(now)
  // "Today at 9", said in the afternoon, is this evening.
  const minute = isPast && spoken.minute + 720 > minuteOf(now) ? spoken.minute + 720 : spoken.minute
  const limit = HAS_BOUND.exec(`${bound}${time}`)?.[0].toLowerCase()
  const [dayWords = null, timeWords] = [match.indices?.groups?.day, match.indices?.groups?.time]
  const isRepeated = dayText !== undefined && IS_REPEATED.test(dayText)
  // "On the 1st at 9", said when that is past, is a month away.
  const isOver = day === startOfDay(now) && minute < minuteOf(now) && IS_OF_MONTH.test(dayText ?? '')
  const own: Range = isRepeated && timeWords ? timeWords : [match.index, end]
  const other = apart?.indices?.groups?.day
  const unread = day === null ? UNREAD_DAY.exec(text) : null
  return {
    day: isOver ? dayMeant(dayText ?? '', addDays(day, 1)) : day,
    minute,
    length,
    // "Next month at 4pm", "next month call the bank at 4pm"; but "at 4pm to plan next month" and "plan next month's trip at 4pm" are today.
    isDayUnread: unread !== null && (!unread.index || !/\p{L}/u.test(betweenOf(text, own, unread))),
    bound: limit ? (/after|since|past/.test(limit) ? 'after' : 'until') : null,
    words: other && !isRepeated ? [own, other] : [own],
    dayWords: isRepeated ? null : (dayWords ?? other ?? null),
    isWeekly: isRepeated && !/^\p{L}+\s+(?:other|second)\b/iu.test(dayText) && !IS_RARER.test(text),
  }
}

const betweenOf = (text: string, [from, to]: Range, { 0: words, index }: RegExpExecArray): string =>
  index < from ? text.slice(index + words.length, from) : text.slice(to, index)

/** The text without some of its words, and without the marks and brackets that only they needed. */
export function withoutWords(text: string, words: readonly Range[]): string {
  let rest = text
  for (const [from, to] of words.toSorted((a, b) => b[0] - a[0])) {
    const before = rest.slice(0, from).replace(/[\s,;:@~/–—-]+$/, '')
    const behind = rest.slice(to).replace(before ? /^\s+/ : /^[\s,;:.–—-]+/, before ? ' ' : '')
    rest = `${before}${behind.replace(/^\s+(?=[,;.!?)])/, '')}`
  }
  return rest
    .replace(/\(\s*\)|\[\s*\]/g, '')
    .replace(/ {2,}/g, ' ')
    .trimStart()
}
