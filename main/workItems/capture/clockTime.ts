// Finds a time of day in a lower-case text.
import { parseClockTime } from '../../../shared/planner/intent.ts'
import { wholeWords } from './words.ts'

export const HOUR_WORDS = 'noon|midday|midnight'
const AFTER_HOUR = '(?=\\s*(?:$|[.,;!?)]|(?:to|with|for|and)\\s+(?!\\d)|on\\b|today\\b|tonight\\b|tom|tmr|mon|tue|wed|thu|fri|sat|sun))'
const DAY =
  'today|tonight|tomorrow|tmrw|tmr|mon(?:day)?|tue(?:s|sday)?|wed(?:nesday)?|thu(?:rs|rsday)?|fri(?:day)?|sat(?:urday)?|sun(?:day)?'
/** A number alone is an hour only where one is expected: "by 5", "Saturday 11", not "by 5 people". */
const TIMES = [
  wholeWords('(\\d{1,2})(?:[:.](\\d{2}))?\\s*(am|pm)'),
  wholeWords('(?<![\\d:.])(\\d{1,2}):(\\d{2})(?![:\\d])'),
  wholeWords(`(?:at|by|before|until)\\s+(\\d{1,2})${AFTER_HOUR}`),
  wholeWords(`(?:${DAY})\\s+(\\d{1,2})(?=\\s*(?:$|[.,;!?)]))`),
]
const NAMED = wholeWords(HOUR_WORDS)
const NUMBERS = 'one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve'
const SPOKEN_HOUR = wholeWords(`(?<=\\b(?:at|past|to)\\s+)(?:${NUMBERS})`, { flags: 'giu' })
const SPOKEN_PART = wholeWords('(half|quarter) (past|to) (\\d{1,2})')

const MORNING = wholeWords('morning')
const LATER = wholeWords('tonight|afternoon|evening|night')
/** "At 6 tomorrow morning", "tonight at 7": the words beside a bare hour tell its half of the day. */
function halfOfDay(plain: string, hour: string): 'am' | 'pm' | undefined {
  // "06:30" is written by somebody who means the morning.
  if (hour.startsWith('0')) return 'am'
  if (Number(hour) > 11) return undefined
  return MORNING.test(plain) ? 'am' : LATER.test(plain) ? 'pm' : undefined
}

/** Minutes after midnight, with the words that say so. */
export function clockTimeIn(text: string): { phrase: string; minutes: number } | null {
  const plain = text.replace(SPOKEN_HOUR, (word) => String(NUMBERS.split('|').indexOf(word) + 1))
  const [spoken, part, side, next] = SPOKEN_PART.exec(plain) ?? []
  const full = spoken && next && parseClockTime(Number(next), 0, halfOfDay(plain, next))
  if (full) return { phrase: spoken, minutes: full + (part === 'half' ? 30 : 15) * (side === 'to' ? -1 : 1) }
  for (const words of TIMES) {
    const found = words.exec(plain)
    if (!found) continue
    const [phrase, hour = '', minute = '0', half] = found
    const minutes = parseClockTime(Number(hour), Number(minute), (half as 'am' | 'pm' | undefined) ?? halfOfDay(plain, hour))
    if (minutes !== null) return { phrase, minutes }
  }
  const named = NAMED.exec(plain)
  // Midnight ends the day that is spoken of.
  return named && { phrase: named[0], minutes: named[0] === 'midnight' ? 24 * 60 - 1 : 12 * 60 }
}
