// Reads what a capture asks of the user, by the words in it. The order of the rules decides.
import type { IntentClass } from '../../../shared/workItems/intents.ts'
import { readsAsEnglish } from './english.ts'
import { askedBy } from './guess.ts'
import { countWords, plainText, wholeWords } from './words.ts'

/**
 * The trigger is the name of the rule that decided: one from HARD_TRIGGERS, "empty" or
 * "short-fragment". The confidence is fixed for each of these and not computed from the text.
 */
export interface RuleResult {
  intentClass: IntentClass
  confidence: number
  trigger: string
}

/** The first that matches decides: "respond to the review request" wants words back, not a review. */
const HARD_TRIGGERS: readonly (readonly [trigger: string, intentClass: IntentClass, ...patterns: RegExp[]])[] = [
  ['fyi-prefix', 'to_know', /^(?:fyi|note to self|for the record)(?![\p{L}\p{M}\p{N}_])/iu],
  ['ack-request', 'to_respond', wholeWords('acknowledge|confirm receipt|confirm you (?:got|received)|just confirming')],
  [
    'respond-verb',
    'to_respond',
    wholeWords('reply to|respond to|get back to|write back', { open: true }),
    wholeWords('answer (?:his|her|their|the)'),
  ],
  [
    'decide-verb',
    'to_decide',
    wholeWords(
      'decide|decision on|decision about|choose between|choose whether|pick between|pick one of|make (?:a|the) call on|weigh (?:the )?options',
    ),
  ],
  ['review-verb', 'to_review', wholeWords('review|approve|approval|sign-off|sign off|signoff|feedback on|look over|proofread')],
  [
    'schedule-verb',
    'to_meet',
    wholeWords(
      'schedule|reschedule|book (?:a|the|time)|calendar|set up a (?:call|meeting|sync)|meet (?:on|at|next)|30[- ]?min(?:ute)? (?:sync|call|meeting)',
    ),
  ],
  [
    'discussion-verb',
    'to_discuss',
    wholeWords('discuss|talk about|talk through|bring up (?:at|in)|agenda|next (?:1[:.]1|one[- ]on[- ]one)'),
  ],
  [
    'action-verb',
    'to_do',
    wholeWords("remind me|need to|have to|must|don'?t forget|make sure (?:i|we|to)|follow up|todo|to-do"),
    wholeWords('task:', { open: true }),
  ],
  ['idea-signal', 'to_remember', wholeWords('idea|brainstorm|concept|what if|shower thought|random thought')],
  ['question-mark', 'to_respond', /[?？؟]\s*$/u],
]

/**
 * Found anywhere in the text, unlike the verbs in guess.ts, which have to stand at a beginning.
 * One of these words is enough to keep a short text from being filed as a fragment.
 */
const ACTION_WORD = wholeWords('do|make|send|call|write|fix|build|get|buy')
const FRAGMENT_WORDS = 4

/** The rule that the words themselves trigger. */
export function findTrigger(text: string): RuleResult | null {
  const plain = plainText(text).trim()
  for (const [trigger, intentClass, ...patterns] of HARD_TRIGGERS)
    if (patterns.some((pattern) => pattern.test(plain))) return { intentClass, confidence: 0.95, trigger }
  return null
}

/**
 * Takes off several such words in a row: "please just review the deck" becomes "review the deck".
 * "get" is among them so that "get feedback on the draft" begins with its trigger.
 */
const LEAD = /^(?:(?:i|we|please|pls|just|also|maybe|really|finally|quickly|get)\s+)+/iu

/** Whether it asks for something from its first words on: "review the deck", but not "Dana about the review". */
export function beginsWithTrigger(text: string): boolean {
  const plain = plainText(text).trim().replace(LEAD, '')
  // A match further on doesn't count, so the question mark at the end of a sentence is no
  // beginning either.
  return HARD_TRIGGERS.some(([, , ...patterns]) => patterns.some((pattern) => pattern.exec(plain)?.index === 0))
}

/**
 * Null leaves the decision to others. The second argument changes nothing about the triggers; it
 * only keeps a text with a deadline from becoming a fragment.
 */
export function classifyByRules(text: string, hasDeadline = false): RuleResult | null {
  if (!text.trim()) return { intentClass: 'to_remember', confidence: 0.9, trigger: 'empty' }
  const found = findTrigger(text)
  // A fragment has to pass each of these tests, because to_remember is where something to act on
  // would be lost. "waiting on the plumber" has four words, reads as English and asks for nothing,
  // so it becomes one with 0.75. A text in another language gets null, however short it is.
  if (found || hasDeadline || countWords(text) > FRAGMENT_WORDS || !readsAsEnglish(text) || ACTION_WORD.test(text) || askedBy(text, false))
    return found
  return { intentClass: 'to_remember', confidence: 0.75, trigger: 'short-fragment' }
}
