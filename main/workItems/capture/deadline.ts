// Finds by when something is wanted. A deadline means five in the afternoon of its day, where the user is, unless an hour is named.
import { withoutLength } from '../../../shared/planner/intent.ts'
import { SURE_TIME } from '../../../shared/spokenTime/clock.ts'
import { DAY_OF_A_WEEK, dayOfWords, MONTH_BEHIND_STOP, WEEKDAY_OF_WEEKS } from '../../../shared/spokenTime/days.ts'
import { DAY_SPAN, readMoment } from '../../../shared/spokenTime/moment.ts'
import { addDays, dueAtMoment, dueOnDay, startOfDay } from '../../../shared/workItems/due.ts'
import { ACTION_VERBS } from './guess.ts'
import { plainText, wholeWords } from './words.ts'

export interface Deadline {
  phrase: string
  /** ISO text; null when the words name no date. */
  dueAt: string | null
}
/** A phrase with its day; no day when the words leave open which one is meant. */
interface NamedDay {
  phrase: string
  day: number | null
}

const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat']
const WEEKDAY = 'mon(?:day)?|tue(?:s|sday)?|wed(?:nesday)?|thu(?:r|rs|rsday)?|fri(?:day)?|sat(?:urday)?|sun(?:day)?'
const FULL_WEEKDAY = 'monday|tuesday|wednesday|thursday|friday|saturday|sunday'
const TOMORROW = '(?:the )?day after tomorrow|tomorrow|tmrw|tmr|tomorow|tommorow|tommorrow'
const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']
const MONTH =
  '(jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)'
const ANCHOR = '(?:by|before|due|until)'
const PERIOD = 'eod|eow|eom|end of (?:the )?(?:day|week|month)'

const ANCHORED = wholeWords(`${ANCHOR}\\s+(?:the\\s+)?(today|tonight|${TOMORROW}|${PERIOD}|next week|(?:next\\s+)?(?:${WEEKDAY}))`)
const BARE = wholeWords(`today|tonight|${TOMORROW}`)
const WORD = "(?!(?:and|or|then|so|to|but)\\b)[\\p{L}\\p{M}\\p{N}'-]+"
/** "Stop by the office" and "send it by email" say where and how. */
const WHERE = '(?<!\\b(?:come|drop|go|pass|run|stop|swing|walk|written|made)\\s+)'
const HOW = '(?!(?:the )?way\\b|(?:e-?mail|mail|phone|post|text|bike|bus|car|train|foot|hand|heart|accident)\\b)'
const VAGUE = wholeWords(`asap|as soon as possible|soon|${WHERE}by ${HOW}(?:the )?${WORD}(?: ${WORD})?|before (?:the )?${WORD}`)

/** "By EOD Monday": the day that follows is meant. */
const END_OF_THAT_DAY = wholeWords(`(?:eod|eob|cob|end of (?:the )?day)\\s+(?:on\\s+)?(?=(?:${WEEKDAY}|${TOMORROW})(?!\\p{L}))`, {
  flags: 'giu',
  open: true,
})

/** "Remind me Friday to ring" names its day as "on Friday" does. */
const REMINDED = wholeWords(`^(?:please )?remind (?:me|us) (?=(?:${FULL_WEEKDAY}|next week)(?!\\p{L}))`, { flags: 'iu', open: true })

const FROM_NOW = wholeWords('((?:\\d{1,2}|an?|two|three|four|five|six) (?:hour|day|week|month)s?) from (?:now|today)', {
  flags: 'giu',
  open: true,
})

/** "Three weeks before 30 June" is not on 30 June. */
const AHEAD_OF = wholeWords('(?<!\\b(?:in|for) )(?:\\d+|an?|two|three|four|five|six) (?:day|week|month)s? before (?:the )?\\S+(?: \\S+)?')

/** Ends the day that is spoken of. */
const MIDNIGHT = wholeWords('(?<=\\b(?:at|by|before|until|till|around|tonight|tomorrow|\\w+day)\\s+)(?:midnight|24:00)')
/** "Next Friday at 3" and "3/4 at 10" could be either of two days. */
const OPEN_DAY = wholeWords(`next\\s+(?:${WEEKDAY})|(?<!/)(?:0?[1-9]|1[0-2])/(?:0?[1-9]|1[0-2])`)

const OF_A_WEEK = wholeWords(DAY_OF_A_WEEK)

export function scanDeadline(text: string, now: number): Deadline | null {
  const written = withoutLength(plainText(text))
    .replace(/\s+/g, ' ')
    .replace(END_OF_THAT_DAY, '')
    .replace(REMINDED, '$&by ')
    .replace(FROM_NOW, 'in $1')
  const plain = written.toLowerCase()
  const ahead = AHEAD_OF.exec(plain) ?? WEEKDAY_OF_WEEKS.exec(plain)
  if (ahead) return { phrase: ahead[0], dueAt: null }
  // A stay of several days is wanted by none of them.
  if (DAY_SPAN.test(plain) && !ANCHORED.test(plain)) return null
  const isTold = TOLD.test(plain)
  const moment = readMoment(written, now)
  const minutes = moment?.minute ?? (MIDNIGHT.test(plain) ? 24 * 60 - 1 : undefined)
  const openDay = OPEN_DAY.exec(plain)?.[0]
  if (moment?.day && !isTold && !openDay) return { phrase: '', dueAt: dueAt(moment.day, minutes) }
  const ofWeek = isTold ? null : OF_A_WEEK.exec(plain)
  const named = ofWeek && { phrase: ofWeek[0], day: dayOfWords(ofWeek[0], now) }
  const found = named ?? wantedDay(plain, now) ?? (isTold ? null : otherDay(plain, now))
  if (found) return { phrase: found.phrase, dueAt: found.day === null ? null : dueAt(found.day, minutes) }
  // Beside such a day an hour is none of today, but "in 20 minutes" is.
  if (moment?.day && !isTold && openDay && !WAIT.test(plain)) return { phrase: openDay, dueAt: null }
  return (isTold ? null : comingMoment(plain, now, minutes, moment?.isDayUnread)) ?? vagueDeadline(plain)
}

function dueAt(day: number, minutes?: number): string {
  return minutes === undefined ? dueOnDay(day) : dueAtMoment(new Date(day).setHours(0, minutes, 0, 0))
}

function vagueDeadline(plain: string): Deadline | null {
  const vague = VAGUE.exec(plain)?.[0]
  return vague && vague !== 'soon' ? { phrase: vague, dueAt: null } : null
}

function wantedDay(plain: string, now: number): NamedDay | null {
  const anchored = ANCHORED.exec(plain)
  const phrase = anchored?.[0] ?? BARE.exec(plain)?.[0]
  return phrase ? { phrase, day: addDays(now, daysAhead(anchored?.[1] ?? phrase, now)) } : null
}

function daysAhead(day: string, now: number): number {
  const today = new Date(now)
  const until = (weekday: number) => (weekday - today.getDay() + 7) % 7
  if (/\bafter tom/.test(day)) return 2
  if (/^tom|^tm/.test(day)) return 1
  if (day === 'eom' || day.endsWith('month')) return new Date(today.getFullYear(), today.getMonth() + 1, 0).getDate() - today.getDate()
  if (day === 'eow' || day.endsWith('week')) return day === 'next week' ? until(1) || 7 : until(5)
  const weekday = WEEKDAYS.indexOf(day.replace(/^next\s+/, '').slice(0, 3))
  return weekday < 0 ? 0 : until(weekday) || 7
}

/** Told, not wanted: "the train was late on Monday". */
const TOLD = wholeWords(
  'was|were|had|did|went|got|moved|(?:i|we|he|she|they) (?:paid|bought|met|saw|sent)|yesterday|ago|last (?:night|week|month|year)',
)

/** "Tuesday and Thursday at 6" is neither of them. */
const NOT_ALONE = `(?<!\\b(?:next|last|from|to|(?:${WEEKDAY})\\s+(?:and|or))\\s+)`
const ORDINAL = '(\\d{1,2})(?:st|nd|rd|th)?'
/** The end of the capture or of a part of it, or a time of day. */
const THEN = `(?=\\s*(?:$|[.,;:!?)]|@|at\\b|(?:early |late )?(?:morning|afternoon|evening|night)\\b|noon|midday|midnight|\\d{1,2}(?::\\d{2})?\\s*(?:$|[.,;!?)]|am|pm)))`
const A_TIME = `,?\\s+(?:(?:(?:at|around|about|after|before|by|from)\\s+)?${SURE_TIME}|at\\s+(?:\\d|midnight))`
/** Each reads one way to name a day. A span ("12-15 June") and a change ("from Thursday to Friday") name no deadline. */
const OTHER_DAYS: readonly (readonly [RegExp, (found: RegExpExecArray, now: number) => number | null])[] = [
  [wholeWords(`end of ${MONTH}`), ([, month], now) => comingMonthEnd(now, monthOf(month))],
  [wholeWords('end of next month'), (_, now) => comingMonthEnd(now, (new Date(now).getMonth() + 1) % 12)],
  [wholeWords('end of next week'), (_, now) => addDays(now, daysAhead('next week', now) + 4)],
  [
    wholeWords(`(?<![-–/.]\\s?)${ORDINAL}\\s+(?:of\\s+)?${MONTH}(?:,?\\s+(20\\d{2}))?`),
    ([, day, month, year], now) => comingDate(now, Number(day), monthOf(month), year),
  ],
  [
    wholeWords(`${MONTH}\\s+${ORDINAL}(?!\\s?[-–:/]\\s?\\d)(?:,?\\s+(20\\d{2}))?`),
    ([, month, day, year], now) => comingDate(now, Number(day), monthOf(month), year),
  ],
  [wholeWords(`(?<![-–/.]\\s?)${MONTH_BEHIND_STOP}`), ([phrase], now) => dayOfWords(phrase, now)],
  [wholeWords('(\\d{1,2})/(\\d{1,2})/(?:20)?(\\d{2})'), readSlashes],
  [
    wholeWords('(\\d{1,2})\\.(\\d{1,2})\\.(20\\d{2})'),
    ([, day, month, year], now) => comingDate(now, Number(day), Number(month) - 1, year),
  ],
  [wholeWords('(20\\d{2})-(\\d{2})-(\\d{2})'), ([, year, month, day], now) => comingDate(now, Number(day), Number(month) - 1, year)],
  [
    wholeWords(`(?:(?:${ANCHOR}|on)\\s+(?=\\S)|(?=\\S+\\s+\\d{1,2}:\\d{2}))(\\d{1,2})\\.(\\d{1,2})\\.(20\\d{2})?`),
    ([, day, month, year], now) => comingDate(now, Number(day), Number(month) - 1, year),
  ],
  [
    wholeWords('(?<!\\b(?:version|v)\\s*)(\\d{1,2})\\.(\\d{1,2})\\.(?=$|[\\s,;)])'),
    ([, day, month], now) => comingDate(now, Number(day), Number(month) - 1),
  ],
  [wholeWords(`(?:${ANCHOR}|on)\\s+(\\d{1,2})/(\\d{1,2})`), readSlashes],
  // Bare numbers with a slash are as often a part of something: only a time of day, or a number that is no month, tells.
  [wholeWords(`(\\d{1,2})/(\\d{1,2})(?=${A_TIME})`), readSlashes],
  [wholeWords('(?!24/7)(1[3-9]|2\\d|3[01])/(\\d{1,2})(?=\\s*$)'), readSlashes],
  [wholeWords(`(?:${ANCHOR}|on|${WEEKDAY})\\s+(?:the\\s+)?(\\d{1,2})(?:st|nd|rd|th)`), ([, day], now) => comingMonthDay(now, Number(day))],
  // Beside a time of day a day as well, but not "Ana's 18th at 5" nor "at 42nd at 5".
  [wholeWords(`(?<!(?:['’]s|\\bat)\\s+)(\\d{1,2})(?:st|nd|rd|th)(?=${A_TIME})`), ([, day], now) => comingMonthDay(now, Number(day))],
  [
    wholeWords(
      `${NOT_ALONE}(?:on\\s+(?:${WEEKDAY})|(?:${FULL_WEEKDAY}|mon|tue|wed|thu|thurs|fri)${THEN}|(?:sat|sun)(?=\\s+(?:(?:at\\s+)?\\d|morning|afternoon|evening|night)))`,
    ),
    ([phrase], now) => addDays(now, daysAhead(phrase.replace(/^on\s+/, ''), now)),
  ],
  // Whatever stands around them, a day and a time belong together: "Monday 9:40 Dr. Holm", "3pm Monday with Dana", "Monday with Dana at 3".
  [
    wholeWords(
      `${NOT_ALONE}(?:(?:${FULL_WEEKDAY}|mon|tue|wed|thu|thurs|fri|sat|sun)(?=,?\\s+\\d{1,2}:\\d{2}(?!\\d))|(?:${FULL_WEEKDAY})(?=\\s+with\\s[^.;!?]*\\s(?:at\\s+\\d|\\d{1,2}:\\d{2}))|(?<=\\d(?::\\d{2}|\\s?[ap]m),?\\s+)(?:${WEEKDAY}))`,
    ),
    ([phrase], now) => addDays(now, daysAhead(phrase, now)),
  ],
  [
    wholeWords(`^(?:this\\s+)?(?:${FULL_WEEKDAY})(?=\\s+(?:i|we|${ACTION_VERBS})\\s)`),
    ([phrase], now) => addDays(now, daysAhead(phrase.replace(/^this\s+/, ''), now)),
  ],
  [wholeWords(`next\\s+(?:${WEEKDAY})`), ([phrase], now) => nextWeekday(daysAhead(phrase, now), now)],
  [
    wholeWords(`eod|eow|eom|this week|end of (?:day|(?:the |this )?(?:week|month))${THEN}`),
    ([phrase], now) => addDays(now, daysAhead(phrase, now)),
  ],
  [wholeWords('before the weekend'), (_, now) => addDays(now, daysAhead('eow', now))],
  [wholeWords('(?:this|at the|on the) weekend'), (_, now) => addDays(now, (7 - new Date(now).getDay()) % 7)],
  [
    wholeWords(`(?<!\\b(?:from|until|to)\\s+)next week${THEN}|^next week(?=\\s+(?:i|we|${ACTION_VERBS})\\s)`),
    (_, now) => addDays(now, daysAhead('next week', now)),
  ],
  [wholeWords('this (?:afternoon|evening)'), (_, now) => startOfDay(now)],
]

function otherDay(plain: string, now: number): NamedDay | null {
  for (const [words, read] of OTHER_DAYS) {
    const found = words.exec(plain)
    if (!found) continue
    const day = read(found, now)
    // "3/4" could be either day; "31 February" is none.
    return { phrase: found[0], day }
  }
  return null
}

const monthOf = (name = ''): number => MONTHS.indexOf(name.slice(0, 3))

/** "Next Friday", said earlier in the same week, is tomorrow to some and a week later to others. */
const nextWeekday = (ahead: number, now: number): number | null =>
  ahead < 7 && ahead + ((new Date(now).getDay() + 6) % 7) < 7 ? null : addDays(now, ahead)

/** The next such date, today included; null when the calendar has none. */
function comingDate(now: number, day: number, month: number, year?: string): number | null {
  const first = year ? Number(year) : new Date(now).getFullYear()
  for (const tried of year ? [first] : [first, first + 1]) {
    const date = new Date(tried, month, day)
    if (date.getMonth() !== month || date.getDate() !== day) return null
    if (year || date.getTime() >= startOfDay(now)) return date.getTime()
  }
  return null
}

/** The last day of the next such month, the present one included. */
function comingMonthEnd(now: number, month: number): number {
  const today = new Date(now)
  return new Date(today.getFullYear() + Number(month < today.getMonth()), month + 1, 0).getTime()
}

function comingMonthDay(now: number, day: number): number | null {
  const today = new Date(now)
  for (let ahead = 0; ahead < 3; ahead++) {
    const date = new Date(today.getFullYear(), today.getMonth() + ahead, day)
    if (date.getDate() === day && date.getTime() >= startOfDay(now)) return date.getTime()
  }
  return null
}

/** Day and month in either order: only a number above 12 tells which is which. */
function readSlashes([, one, two, short]: RegExpExecArray, now: number): number | null {
  const year = short && `20${short}`
  const [first, second] = [Number(one), Number(two)]
  if (first > 12) return comingDate(now, first, second - 1, year)
  return second > 12 || first === second ? comingDate(now, second, first - 1, year) : null
}

const COUNTS = ['a', 'two', 'three', 'four', 'five', 'six']
const WAIT = wholeWords(
  `(?:in|within)\\s+(\\d{1,3}(?:[.,]5)?|an?|half an?|(?:a )?couple of|${COUNTS.slice(1).join('|')})\\s+(min(?:ute)?|hour|hr|day|week|month)s?`,
)

function countOf(words: string): number {
  if (words.startsWith('half')) return 0.5
  return words.endsWith('couple of') ? 2 : Number(words.replace(',', '.')) || Math.max(1, COUNTS.indexOf(words) + 1)
}

/** "In 20 minutes", or a time of day that comes next. */
function comingMoment(plain: string, now: number, minutes?: number, isDayUnread = false): Deadline | null {
  const wait = WAIT.exec(plain)
  if (wait) return { phrase: wait[0], dueAt: afterWait(wait, now, minutes) }
  if (minutes === undefined || isDayUnread) return null
  const today = dueAt(now, minutes)
  return { phrase: '', dueAt: Date.parse(today) > now ? today : dueAt(addDays(now, 1), minutes) }
}

function afterWait([, count = '', unit = '']: RegExpExecArray, now: number, minutes?: number): string {
  const many = countOf(count)
  if (unit.startsWith('d')) return dueAt(addDays(now, Math.round(many)), minutes)
  if (unit === 'week') return dueAt(addDays(now, Math.round(many * 7)), minutes)
  if (unit !== 'month') return dueAtMoment(now + many * (unit.startsWith('m') ? 1 : 60) * 60_000)
  const date = new Date(now)
  const lastDay = new Date(date.getFullYear(), date.getMonth() + Math.round(many) + 1, 0).getDate()
  return dueAt(new Date(date.getFullYear(), date.getMonth() + Math.round(many), Math.min(date.getDate(), lastDay)).getTime(), minutes)
}
