// A tidy title in the user's own words.
import { withoutLength } from '../../../shared/planner/intent.ts'
import { readMoment, withoutWords } from '../../../shared/spokenTime/moment.ts'
import { cutText, plainText, wholeWords } from './words.ts'

const MOST = 120
/** A full stop after these, or before a number, ends no sentence: "Call Dr. Meier" and "Sonatina op. 36" are one title, and "Hey!" is none. */
const SENTENCE_END =
  /(?<!^(?:hey|hi|hello|oh|okay|ok|ugh|urgent|important)|(?:^|[\s(.])(?:dr|mr|mrs|ms|prof|st|no|nr|vs|approx|inc|e\.g|i\.e|z\.b|\p{L}|\d+)|\d\.?[-–]\d+)(?:[!?]|\.(?!\s+\d))\s/iu
const PREFIXES = [
  /^(?:fyi|note to self|for the record|todo|to-do)(?![\p{L}\p{M}\p{N}_])[:,]?\s*/iu,
  /^(?:(?:hey|hi|hello|ok|okay|oh|please|pls|(?:can|could|would) you)[,!]?\s+)*(?:remind me to|i need to|i have to|don'?t forget to)\s+/iu,
]
/** "Remind me tomorrow at 9 to call the school": the time follows what is to be done. */
const REMIND_WHEN =
  /^remind me\s+((?:(?:on|in|at|this|next)\s+\S+|today|tonight|tomorrow|\p{L}+day)(?:\s+(?!to\s)\S+){0,4})\s+to\s+(.*[^\s.!?])/iu
const CALENDAR_WORDS = wholeWords(
  'monday|tuesday|wednesday|thursday|friday|saturday|sunday|january|february|march|april|june|july|august|september|october|november|december',
  { flags: 'gu' },
)
const PERSON_VERB = wholeWords("(call|email|text|ping|ask|tell|meet|message|remind)\\s+(\\p{Ll}[\\p{L}\\p{M}']+)", { flags: 'gu' })
const PERSON_CALLED = /^(?:call|email|text|ping|ask|tell|meet|message|remind)\s+([\p{L}\p{M}'@.]+)/giu
/** After such a verb, these are no names. */
const NAME_STOPWORDS = new Set(
  `the a an my our your his her their them him me back in on at to with about up everyone someone anybody people team again now today
  tomorrow tonight abt and asap by everybody for from how if into it next nobody of off one or out re some somebody that this via what when where
  whether which who why bank boss dentist doctor garage insurance landlord office plumber school teacher vet work`.split(/\s+/),
)

/** "call dana", but not "email the deck". */
export const namesSomebody = (text: string): boolean =>
  [...text.matchAll(PERSON_CALLED)].some(([, name]) => !NAME_STOPWORDS.has((name ?? '').toLowerCase()))

const capital = (word: string): string => word.replace(/^./u, (letter) => letter.toLocaleUpperCase('en'))

/** A link or a mail address at the beginning keeps its letters. */
const ADDRESS = /^\S*(?:[:]\/\/|@|www\.)/

export function titleFromCapture(text: string): string {
  const first = text.trim().split(/[\r\n]/, 1)[0] ?? ''
  const end = SENTENCE_END.exec(first)
  let title = plainText(end ? first.slice(0, end.index + 1) : first)
  title = title.replace(REMIND_WHEN, '$2 $1')
  for (const prefix of PREFIXES) title = title.replace(prefix, '')
  return cutText(lightTidyTitle(title.trim()), MOST) || 'Untitled task'
}

const DAY_FROM_TODAY = '(?:the )?day after tomorrow|today|tonight|tomorrow|tmrw|tmr|tomorow|tommorow|tommorrow'
const PART_OF_DAY = '(?:early |late )?(?:morning|afternoon|evening|night)'
const DAY_AT_END = new RegExp(
  `[\\s,]+(?:(?:by|before|due|until|for|later)\\s+)?(?:${DAY_FROM_TODAY})(?:\\s+${PART_OF_DAY}|\\s+(?:at\\s+)?midnight)?[.!]?$`,
  'i',
)
const DAY_FIRST = new RegExp(`^(?:${DAY_FROM_TODAY})(?:\\s+${PART_OF_DAY})?\\s*[:,]?\\s+(?=\\S)`, 'i')
const DAY_WITHIN = new RegExp(
  `(?<!\\b(?:from|to|or|and|until|than))\\s+(?:${DAY_FROM_TODAY})(?=\\s+(?:about|with|regarding|re)(?!\\p{L}))`,
  'iu',
)
/** "The train leaves on Friday at 9": without its time it would say nothing. */
const SAYS_WHEN = /\b(?:is|are|was|due|starts?|begins?|ends?|opens?|closes?|leaves?|arrives?|departs?|moved|lands?)$/i

/** "Tell everyone about Saturday": there the day is what it is about. */
const ENDS_OPEN = /\b(?:about|regarding)(?=\s*(?:[,;.!?]|$))/i

/** "Pay the school fees tomorrow" would be untrue from the next day on, "dentist Friday at 3" from the next week. The item knows when it is due. */
export function withoutWhen(title: string, now = Date.now()): string {
  const timed = withoutMoment(title, now)
  const rest = timed.replace(DAY_AT_END, '').replace(DAY_FIRST, '').replace(DAY_WITHIN, '')
  return /\p{L}{2}/u.test(rest) && (ENDS_OPEN.test(title) || !ENDS_OPEN.test(rest)) ? capital(rest) : title
}

function withoutMoment(title: string, now: number): string {
  const moment = readMoment(withoutLength(title), now)
  if (!moment?.day || moment.bound === 'after') return title
  // An item has no end: "from 10 to 12" stays.
  const words = moment.length === null ? moment.words : moment.dayWords ? [moment.dayWords] : []
  if (words.some(([from, to]) => /^\W*(?:until|till)\b/i.test(title.slice(from, to)))) return title
  const rest = withoutWords(title, words).trim()
  return SAYS_WHEN.test(rest) ? title : rest
}

export function lightTidyTitle(text: string): string {
  const tidy = text
    .replace(wholeWords('i', { flags: 'gu' }), 'I')
    .replace(CALENDAR_WORDS, capital)
    .replace(PERSON_VERB, (whole, verb: string, name: string) => (NAME_STOPWORDS.has(name) ? whole : `${verb} ${capital(name)}`))
  return ADDRESS.test(tidy) ? tidy : capital(tidy)
}
