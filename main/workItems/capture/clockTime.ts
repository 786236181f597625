// Finds a time of day in a lower-case text.
import { parseClockTime } from '../../../shared/planner/intent.ts'
import { wholeWords } from './words.ts'

export const HOUR_WORDS = 'noon|midday'
const AFTER_HOUR = '(?=\\s*(?:$|[.,;!?)]|on\\b|today\\b|tonight\\b|tom|tmr|mon|tue|wed|thu|fri|sat|sun))'
const DAY =
  'today|tonight|tomorrow|tmrw|tmr|mon(?:day)?|tue(?:s|sday)?|wed(?:nesday)?|thu(?:rs|rsday)?|fri(?:day)?|sat(?:urday)?|sun(?:day)?'
/** A number alone is an hour only where one is expected: "by 5", "Saturday 11", not "by 5 people". */
const TIMES = [
  wholeWords('(\\d{1,2})(?:[:.](\\d{2}))?\\s*(am|pm)'),
  wholeWords('(?<![\\d:.])(\\d{1,2}):(\\d{2})(?![:\\d])'),
  wholeWords(`(?:at|by|before|until)\\s+(\\d{1,2})${AFTER_HOUR}`),
  wholeWords(`(?:${DAY})\\s+(\\d{1,2})(?=\\s*(?:$|[.,;!?)]))`),
]
const NOON = wholeWords(HOUR_WORDS)

/** Minutes after midnight, with the words that say so. */
export function clockTimeIn(plain: string): { phrase: string; minutes: number } | null {
  for (const words of TIMES) {
    const found = words.exec(plain)
    if (!found) continue
    const [phrase, hour = '', minute = '0', half] = found
    // "06:30" is written by somebody who means the morning.
    const meridiem = hour.startsWith('0') ? 'am' : (half as 'am' | 'pm' | undefined)
    const minutes = parseClockTime(Number(hour), Number(minute), meridiem)
    if (minutes !== null) return { phrase, minutes }
  }
  const noon = NOON.exec(plain)
  return noon && { phrase: noon[0], minutes: 12 * 60 }
}
