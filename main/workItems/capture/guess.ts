// What a capture probably asks, when no rule and no model decided. It is a proposal only; but something to act on must not fade
// away as a mere thought.
import type { IntentClass } from '../../../shared/workItems/intents.ts'
import { readsAsEnglish } from './english.ts'
import { namesSomebody } from './title.ts'
import { plainText, wholeWords } from './words.ts'

export const ACTION_VERBS =
  `add|apply|arrange|ask|bake|book|bring|build|buy|call(?! with)|cancel|change|charge|chase|check|clean|close|collect|compare|complete|confirm|cook|
  create|cut|delete|deliver|do|download|draft|drop|empty|enroll?|feed|fetch|figure out|file|fill|find|finish|fix|fold|get|give|grab|hand in|hand over|
  help|install|invite|iron|learn|let|look (?:for|into|up)|mail|make|move|mow|nag|open|order|organi[sz]e|pack|paint|pay|phone|pick up|plan|post|practi[sc]e|
  prep|prepare|print|put|read|refill|register|remember to|remove|renew|repair|replace|research|reserve|restart|return|ring|search|see (?:if|whether)|
  sell|send|set up|sign|sort|start|stop by|study|submit|swing by|switch|take|tell|test|thank|throw|tidy|transfer|translate|unpack|unsubscribe|update|
  upload|vacuum|visit|wait for|walk|wash|water|wish|wrap|write`.replace(/\s*\n\s*/g, '')
/** After these the verb was the name of a thing: "order number 12", "book by Tolstoy". */
const OF_A_THING = 'of|by|from|about|b|bottles?|club|group|no|number|office|paper|results?|was|is|were'
const WHEN =
  '(?:(?:on|this|next)\\s+)?(?:(?:mon|tues|wednes|thurs|fri|satur|sun)day|today|tonight|tomorrow)(?:\\s+(?:morning|afternoon|evening|night))?|(?:half|quarter) (?:past|to) \\S+'
const BEGINNING = `(?:^["“(]?|[,;:–—-]\\s+|\\band\\s+)(?:(?:(?:can|could|will|would) (?:you|u|i|we)|please|pls|maybe|finally|also|then|quickly|just|${WHEN})\\s+)?`
const ACTION = new RegExp(`${BEGINNING}(?:${ACTION_VERBS})(?:\\s+|:\\s*)(?!(?:${OF_A_THING})(?![\\p{L}\\p{M}\\p{N}_]))\\S`, 'iu')

/** Together with somebody or on a day these are meetings; "coffee beans" are not. */
const MEETINGS =
  'meeting(?! notes| minutes| room)|meet|appointment|appt|lunch|dinner|breakfast|brunch|coffee|drinks|zoom|interview|stand-?up|catch-?up|check-?up|1:1|one[- ]on[- ]one|dentist|doctor|dr appt|vet|haircut'
const MEETING = wholeWords(MEETINGS)
const MEETING_WITH = wholeWords(`(?:${MEETINGS}|call|chat|sync)\\s+(?:with|w)`)

/** Said to oneself. */
const RESOLVE = wholeWords(
  "to do:|gotta|wanna|(?<!no )need|(?:i|we)(?: really)? (?:should|ought to)(?: really)?(?! have)|want to|(?:don'?t|never) (?:let|lose|miss)|(?:ran|run|running|we're|i'm) (?:out of|low on)",
)

/** The first that matches decides. */
const SIGNS: readonly (readonly [RegExp, IntentClass])[] = [
  [/^(?:choose|pick(?! up\b)|should (?:i|we)|whether)\s/iu, 'to_decide'],
  [/^(?:talk|speak|chat|catch up) (?:to|with)\s/iu, 'to_discuss'],
  [wholeWords('(?:second|closer|quick) look|look (?:at|through)|read through|check out'), 'to_review'],
  [ACTION, 'to_do'],
  [MEETING_WITH, 'to_meet'],
  [RESOLVE, 'to_do'],
]
/** Something that is so. */
const STATEMENT = wholeWords("(?:is|are)(?! due)|isn't|aren't|moved to|costs?|lives?|owes?|arrives?|starts|opens|closes|password|passcode")

/** What the words ask for; null for a mere thought. */
export function askedBy(text: string, hasDeadline: boolean): IntentClass | null {
  const plain = plainText(text).trim()
  const asked = SIGNS.find(([sign]) => sign.test(plain))?.[1]
  return asked ?? (hasDeadline && MEETING.test(plain) ? 'to_meet' : namesSomebody(plain) ? 'to_do' : null)
}

export function guessIntent(text: string, hasDeadline: boolean): { intentClass: IntentClass; confidence: number } {
  const guess = (intentClass: IntentClass) => ({ intentClass, confidence: 0.5 })
  const asked = askedBy(text, hasDeadline)
  if (asked) return guess(asked)
  if (STATEMENT.test(plainText(text)) && !/[?？؟]/u.test(text)) return guess('to_know')
  if (hasDeadline) return guess('to_do')
  // What cannot be read must not fade away as a thought.
  return { intentClass: readsAsEnglish(text) ? 'to_remember' : 'to_do', confidence: 0 }
}
