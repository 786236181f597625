// Days as people name them in a sentence, and which ones they mean.
import { readLocalDate } from '../readDate.ts'
import { regionOf } from '../sheets/region.ts'
import { addDays, startOfDay } from '../workItems/due.ts'
import { numberOf } from './clock.ts'

export const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const MONTH =
  '(?:jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sep(?:t(?:ember)?)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)\\b\\.?'
const TH = '(?:st|nd|rd|th)'
const YEAR = '(?:,?\\s+20\\d\\d\\b)?'
/** "The 3rd book" is none. */
const BESIDE_ORDINAL =
  '(?:at|from|to|until|till|by|before|after|in|on|for|with|and|or|about|um|early|late|morning|afternoon|evening|night|noon|midday|half|quarter|please)'
const COUNT = '(?:\\d{1,2}|two|three|four|five|six)'
/** "3. Februar", "3. Feb" */
export const MONTH_BEHIND_STOP = `\\d{1,2}\\.\\s?(?:${MONTH}|(?:januar|februar|märz|mai|juni|juli|oktober|dezember)(?!\\p{L}))${YEAR}`
/** "January 12", "12th of Jan 2027", "3. Februar", "2027-01-12", "12.1.", "the 12th", "in 3 days". */
export const NAMED_DATE = [
  `${MONTH}\\s+\\d{1,2}${TH}?\\b(?!:)${YEAR}`,
  `(?:the\\s+)?\\d{1,2}${TH}?\\s+(?:of\\s+)?${MONTH}${YEAR}`,
  MONTH_BEHIND_STOP,
  '20\\d\\d-\\d\\d-\\d\\d\\b',
  '(?<![.\\d])\\d{1,2}\\.\\d{1,2}\\.(?:20)?\\d\\d\\b(?![.:])',
  '(?<![.\\d]|\\b(?:version|v)\\s*)\\d{1,2}\\.\\d{1,2}\\.(?!\\d)',
  `(?<=\\b(?:on|by|due|until|till|before|after|from|to)\\s+)the\\s+\\d{1,2}${TH}\\b(?!\\s+(?:of|floor|draft|street|avenue)\\b)`,
  `the\\s+\\d{1,2}${TH}\\b(?!\\s+(?!${BESIDE_ORDINAL}\\b)\\p{L})`,
  `in\\s+(?:${COUNT}\\s+(?:days?|weeks?)|a\\s+week)\\b`,
].join('|')
/** As often a part of something: only beside a time of day it is a day. */
export const SLASHED =
  '(?<![/\\d]|\\b(?:chapters?|parts?|pages?|rooms?|units?|steps?|sections?|no|number|flat|phase|version|lesson|volume)\\.?\\s+)\\d{1,2}/\\d{1,2}(?:/(?:20)?\\d\\d)?\\b(?!/)'
export const AFTER_TOMORROW = '(?:the\\s+)?day\\s+after\\s+tomorrow'
export const NEAR_DAY = `${AFTER_TOMORROW}|today|tonight|tomorrow|tmrw|tmr|tomorow|tommorow|tommorrow`
export const FULL_WEEKDAY = '(?:mon|tues|wednes|thurs|fri|satur|sun)day'
/** "Black Friday", "the last Friday of the month": not the coming one. */
export const NAMED_WEEKDAY = new RegExp(
  `\\b(?:good|black|cyber|easter|palm|pancake|shrove|ash|maundy|whit|last|first|second|third|fourth)\\s+${FULL_WEEKDAY}\\b(?:\\s+(?:of|in)\\s+(?:the|every|each)\\s+month)?|\\b(?:new\\s+year['’]?s|christmas|boxing)\\s+(?:eve|day)\\b`,
  'i',
)
export const WEEKDAY =
  '(?:mon(?:day)?|tue(?:s(?:day)?)?|wed(?:s|nesday)?|thu(?:r(?:s(?:day)?)?)?|fri(?:day)?|sat(?:urday)?|sun(?:day)?)\\b\\.?'

/** Days in other languages of Europe: which one is meant is not told here, but it is not just any day that a time beside them is for. */
export const FOREIGN_DAY = new RegExp(
  `(?<!\\p{L})(?:${[
    'montag|dienstag|mittwoch|donnerstag|freitag|samstag|sonnabend|sonntag|(?:über)?morgen',
    'lundi|mardi|mercredi|jeudi|vendredi|samedi|dimanche|demain|lunes|martes|miércoles|jueves|viernes|sábado|domingo|mañana',
    '(?:lune|marte|mercole|giove|vener)dì|sabato|domenica|domani|(?:maan|dins|woens|donder|vrij|zater|zon|over)(?:dag|morgen)',
    '(?:mån|man|tis|tirs|ons|tors|fre|lör|lør|sön|søn)dag|imorgon|(?:segunda|terça|quarta|quinta|sexta)-feira|amanhã',
    'poniedziałek|wtorek|środ[aę]|czwartek|piątek|sobot[aę]|niedziel[aę]|jutro',
  ].join('|')})(?!\\p{L})`,
  'iu',
)
/** "Mo 14 Uhr" */
export const SHORT_FOREIGN_DAY = /(?<!\p{L})(?:mo|di|mi|do|fr|sa|so)\.?,?\s+$/iu

/** "Next month at 3", "at 3 this weekend": a time beside these is none of today, and which day is meant is not told here. */
export const UNREAD_DAY =
  /(?<!\p{L})(?:next\s+(?:week|month|year)|(?:this|next|at\s+the|on\s+the)\s+weekend|in\s+(?:an?|\d{1,3}|\p{L}{3,6})\s+(?:days?|weeks?|months?|years?|fortnight)|(?:days?|weeks?|months?)\s+from\s+now|end\s+of\s+(?:(?:the|this|next)\s+)?(?:week|month|year)(?!\s+(?!at|by|from|around)\p{L})|(?:nächste[ns]?|kommende[ns]?)\s+(?:woche|monat|jahr|wochenende)|am\s+wochenende|(?<![.\d])\d{1,2}\.\d{1,2}(?=\s+um\s+\d))(?!['’\p{L}])/iu

const WEEKS = `(?:in\\s+(?:a\\s+(?:couple\\s+of\\s+)?|${COUNT}\\s+)weeks?|in\\s+a\\s+fortnight|(?:the\\s+)?week\\s+after\\s+next)`
/** "In two weeks on Monday" is either of two Mondays, and none of them the coming one. */
export const WEEKDAY_OF_WEEKS = new RegExp(
  `\\b(?:${WEEKS},?\\s+(?:on\\s+)?${WEEKDAY}|(?:on\\s+)?${WEEKDAY},?\\s+${WEEKS}|(?:a|${COUNT})\\s+(?:days?|weeks?)\\s+(?:from|after)\\s+(?:today|tomorrow|${WEEKDAY})|(?:the\\s+)?${WEEKDAY}\\s+after\\s+next|${FULL_WEEKDAY}\\s+week(?=\\s*(?:$|[.,;!?]|at\\b)))(?!\\p{L})`,
  'iu',
)

/** "Friday next week", "this week on Friday". Weeks begin on Monday. */
export const DAY_OF_A_WEEK = `(?:${WEEKDAY},?\\s+(?:of\\s+)?(?:this|next)\\s+week|(?:this|next)\\s+week,?\\s+(?:on\\s+)?${WEEKDAY})(?!\\p{L})`
const IS_OF_A_WEEK = new RegExp(`\\b${DAY_OF_A_WEEK}`, 'iu')

const DATE_FIRST = new RegExp(`^(?:${NAMED_DATE})`, 'iu')
/** "5. May" is a day, where a number and a stop could as well begin a line of a list. */
export const beginsWithDate = (line: string): boolean => DATE_FIRST.test(line)

const HAS_DATE = new RegExp(`(?:${NAMED_DATE}|${SLASHED})`, 'iu')
const IN_TWO_DAYS = new RegExp(AFTER_TOMORROW)
const DAY_OF_MONTH = new RegExp(`\\b\\d{1,2}${TH}\\b`)
const HAS_WEEKDAY = new RegExp(`\\b${WEEKDAY}`)

/** The next such day, never today. */
export function comingWeekday(weekday: number, now: number): number {
  const ahead = (weekday - new Date(now).getDay() + 7) % 7 || 7
  return addDays(startOfDay(now), ahead)
}

/** The next day of that date; null for none, as the 31st of February, and for one that could be two, as 3/4. */
export function dayOfDate(text: string, now: number, isMonthFirst = regionOf().monthFirst): number | null {
  const today = startOfDay(now)
  const number = Number(/\d+/.exec(text)?.[0])
  const [, count] = /^in\s+(\S+)/i.exec(text) ?? []
  if (count) return addDays(today, (/^a$/i.test(count) ? 1 : numberOf(count.toLowerCase())) * (/week/i.test(text) ? 7 : 1))
  if (/^the\s+\d+\p{L}+$/iu.test(text)) {
    const date = new Date(today)
    const months = [0, 1, 2].map((ahead) => new Date(date.getFullYear(), date.getMonth() + ahead, number))
    return months.find((day) => day.getDate() === number && day.getTime() >= today)?.getTime() ?? null
  }
  const written = text
    .trim()
    .replace(/\.\s*(?=\p{L})/u, ' ')
    .replace(/\s+(?:of\s+)?/gi, ' ')
  if (/20\d\d|[./]\d+[./]\d\d$/.test(written)) return readLocalDate(written, isMonthFirst)
  const marked = written.replace(/\.$/, '')
  const mark = /[./]/.exec(marked)?.[0] ?? ' '
  const year = new Date(now).getFullYear()
  const days = [year, year + 1].map((one) => readLocalDate(`${marked}${mark}${one}`, isMonthFirst))
  const coming = days.find((day) => day !== null && day >= today) ?? null
  // "1/2", written in the middle of January, is more likely the first of February.
  const [one, other] = marked.split('/').map(Number)
  const isOpen = mark === '/' && one !== other && Math.max(one ?? 0, other ?? 0) <= 12
  return coming !== null && isOpen && coming > addDays(today, 300) ? null : coming
}

/** Which day a phrase means that holds nothing else; of "Saturday 16 January" the date counts. */
export function dayOfWords(text: string, now: number): number | null {
  const words = text.toLowerCase()
  if (IN_TWO_DAYS.test(words)) return addDays(startOfDay(now), 2)
  if (/\bto?mm?or+ow\b|\btmrw?\b/.test(words)) return addDays(startOfDay(now), 1)
  if (/\b(?:today|tonight|this)\s*(?:$|\b(?:early|late|morning|afternoon|evening|night))/.test(words)) return startOfDay(now)
  const date = HAS_DATE.exec(words)
  if (date) return dayOfDate(date[0], now)
  const dayOfMonth = DAY_OF_MONTH.exec(words)
  if (dayOfMonth) return dayOfDate(`the ${dayOfMonth[0]}`, now)
  const name = HAS_WEEKDAY.exec(words)?.[0].slice(0, 3) ?? ''
  const weekday = WEEKDAYS.findIndex((day) => name && day.startsWith(name))
  if (IS_OF_A_WEEK.test(words)) {
    const day = addDays(comingWeekday(1, now), ((weekday + 6) % 7) - (/\bthis\s/.test(words) ? 7 : 0))
    return day < startOfDay(now) ? null : day
  }
  const bare = /\s(\d{1,2})$/.exec(words)?.[1]
  if (bare) {
    const day = dayOfDate(`the ${bare}th`, now)
    return day !== null && new Date(day).getDay() === weekday ? day : null
  }
  if (/\bthis\s/.test(words) && weekday === new Date(now).getDay()) return startOfDay(now)
  return weekday < 0 ? null : comingWeekday(weekday, now)
}
