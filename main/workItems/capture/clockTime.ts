// Finds a time of day in a lower-case text.
import { parseClockTime } from '../../../shared/planner/intent.ts'
import { wholeWords } from './words.ts'

export const HOUR_WORDS = 'noon|midday|midnight'
const AFTER_HOUR =
  '(?=\\s*(?:$|[.,;!?)](?!\\d)|(?:to|with|for|and|about|in|or)\\s+(?!\\d)|on\\b|today\\b|tonight\\b|tom|tmr|mon|tue|wed|thu|fri|sat|sun))'
const DAY =
  'today|tonight|tomorrow|tmrw|tmr|mon(?:day)?|tue(?:s|sday)?|wed(?:nesday)?|thu(?:rs|rsday)?|fri(?:day)?|sat(?:urday)?|sun(?:day)?'
/** A number alone is an hour only where one is expected: "by 5", "Saturday 11", not "by 5 people". */
const TIMES = [
  wholeWords('(\\d{1,2})(?:[:.](\\d{2}))?\\s*(am|pm)(?!/)'),
  wholeWords('(?<![\\d:.])(\\d{1,2}):(\\d{2})(?![:\\d])'),
  wholeWords('at\\s+(\\d{1,2})\\.([0-5]\\d)(?![.\\d]|\\s*(?:[€$£%]|euros?|dollars?|pounds?|percent))'),
  wholeWords(`(?:(?:at|by|before|until)\\s+|@\\s*)(\\d{1,2})${AFTER_HOUR}`),
  wholeWords(`(?:${DAY})\\s+(\\d{1,2})(?=\\s*(?:$|[.,;!?)]))`),
]
const NAMED = wholeWords(HOUR_WORDS)
const NUMBERS = 'one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve'
const SPOKEN_HOUR = wholeWords(`(?<=\\b(?:at|past|to|at half)\\s+)(?:${NUMBERS})`, { flags: 'giu' })
const SPOKEN_PART = wholeWords('(half|quarter) (past|to) (\\d{1,2})|(?<=\\bat )(half) (\\d{1,2})')

const MORNING = wholeWords('morning|breakfast')
const LATER = wholeWords('tonight|afternoon|evening|night|dinner|supper|drinks')
/** "At 6 tomorrow morning", "tonight at 7": the words beside a bare hour tell its half of the day. */
function halfOfDay(plain: string, hour: string): 'am' | 'pm' | undefined {
  // Past midnight there is no half to be told.
  if (Number(hour) > 11 || Number(hour) === 0) return undefined
  // "06:30" is written by somebody who means the morning.
  if (hour.startsWith('0')) return 'am'
  return MORNING.test(plain) ? 'am' : LATER.test(plain) ? 'pm' : undefined
}

export interface ClockTime {
  phrase: string
  /** After midnight. */
  minutes: number
  /** The words fit the morning and the evening. */
  isOpen?: boolean
}

export function clockTimeIn(text: string): ClockTime | null {
  const plain = text.replace(SPOKEN_HOUR, (word) => String(NUMBERS.split('|').indexOf(word) + 1))
  const [spoken, part, side, hour, , past] = SPOKEN_PART.exec(plain) ?? []
  const next = hour ?? past
  const full = spoken && next && parseClockTime(Number(next), 0, halfOfDay(plain, next))
  if (full) return { phrase: spoken, minutes: full + (part === 'quarter' ? 15 : 30) * (side === 'to' ? -1 : 1) }
  for (const words of TIMES) {
    const found = words.exec(plain)
    if (!found) continue
    const [phrase, hour = '', minute = '0', half] = found
    const told = (half as 'am' | 'pm' | undefined) ?? halfOfDay(plain, hour)
    const minutes = parseClockTime(Number(hour), Number(minute), told)
    if (minutes !== null) return { phrase, minutes, isOpen: !told && minutes >= 60 && minutes < 12 * 60 }
  }
  const named = NAMED.exec(plain)
  // Midnight ends the day that is spoken of.
  return named && { phrase: named[0], minutes: named[0] === 'midnight' ? 24 * 60 - 1 : 12 * 60 }
}
