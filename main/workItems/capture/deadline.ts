// Finds by when something is wanted. A deadline means five in the afternoon of its day, where the user is.
import { addDays, dueOnDay } from '../../../shared/workItems/due.ts'
import { plainText, wholeWords } from './words.ts'

export interface Deadline {
  phrase: string
  /** ISO text; null when the words name no date. */
  dueAt: string | null
}

const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const ANCHORED = wholeWords(
  `(?:by|before|due|until)\\s+(today|tonight|tomorrow|eod|eow|end of (?:the )?(?:day|week)|next week|(?:next\\s+)?(?:${WEEKDAYS.join('|')}))`,
)
const BARE = wholeWords('today|tonight|tomorrow')
const WORD = "(?!(?:and|or|then|so|to|but)\\b)[\\p{L}\\p{M}\\p{N}'-]+"
const VAGUE = wholeWords(`asap|as soon as possible|soon|by (?!(?:the )?way\\b)(?:the )?${WORD}(?: ${WORD})?|before (?:the )?${WORD}`)

export function scanDeadline(text: string, now: number): Deadline | null {
  const plain = plainText(text).toLowerCase()
  const anchored = ANCHORED.exec(plain)
  if (anchored?.[1]) return { phrase: anchored[0], dueAt: dueOnDay(addDays(now, daysAhead(anchored[1], now))) }
  const bare = BARE.exec(plain)?.[0]
  if (bare) return { phrase: bare, dueAt: dueOnDay(addDays(now, daysAhead(bare, now))) }
  const vague = VAGUE.exec(plain)?.[0]
  return vague && vague !== 'soon' ? { phrase: vague, dueAt: null } : null
}

function daysAhead(day: string, now: number): number {
  const today = new Date(now).getDay()
  const until = (weekday: number) => (weekday - today + 7) % 7
  if (day === 'tomorrow') return 1
  if (day === 'eow' || day.endsWith('week')) return day === 'next week' ? until(1) || 7 : until(5)
  const weekday = WEEKDAYS.indexOf(day.replace(/^next\s+/, ''))
  return weekday < 0 ? 0 : until(weekday) || 7
}
