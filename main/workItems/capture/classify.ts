// Reads a quick capture: what it asks for, by when, whom it names, and what else hides in the same lines. Rules come first;
// a model is asked only when none decides. It always answers, and it changes nothing.
import type { CaptureClassification, SecondaryCapture } from '../../../shared/workItems/capture.ts'
import { type IntentClass, isActionableIntent } from '../../../shared/workItems/intents.ts'
import { listPeopleDirectory } from '../../db/session.ts'
import { type Deadline, scanDeadline } from './deadline.ts'
import { askedBy, guessIntent } from './guess.ts'
import { classifyWithModel } from './model.ts'
import { extractPeople } from './people.ts'
import { beginsWithTrigger, classifyByRules, findTrigger } from './rules.ts'
import { suggestTags } from './tags.ts'
import { titleFromCapture, withoutWhen } from './title.ts'
import { countWords } from './words.ts'

const MAX_SECONDARY_INTENTS = 3
const MAX_CUTS = 8
/** Somebody pasted a document: its beginning says what it is. */
const LONGEST_READ = 10_000
/** What stands before the lines of a pasted list. */
const LIST_MARK = /^[ \t]*(?:[-*•▪◦☐☑✅✔]\uFE0F?\s+(?:\[[ xX]?\]\s*)?|\[[ xX]?\]\s*)/gmu

export async function classifyCapture(whole: string, now = Date.now()): Promise<CaptureClassification> {
  const text = withoutNumbers(whole.slice(0, LONGEST_READ).replace(LIST_MARK, ''))
  const segments = splitCompound(text)
  const primary = segments.length > 1 ? (segments[0] ?? text) : text
  const deadline = scanDeadline(primary, now)
  const { people, clarify: personClarify } = extractPeople(text, listPeopleDirectory())
  const proposal = {
    title: deadline?.dueAt ? withoutWhen(titleFromCapture(primary), now) : titleFromCapture(primary),
    secondaries: secondaryCaptures(segments, now),
    people,
    personClarify,
    tags: suggestTags(text),
  }
  const read = (intentClass: IntentClass, confidence: number, via: CaptureClassification['via']): CaptureClassification => ({
    intentClass,
    confidence,
    via,
    dueAt: deadline?.dueAt ?? null,
    clarify: needsDeadlineClarification(intentClass, deadline) ? { kind: 'deadline', phrase: deadline?.phrase ?? '' } : null,
    ...proposal,
  })
  const rule = classifyByRules(primary, Boolean(deadline?.dueAt))
  if (rule) return read(rule.intentClass, rule.confidence, 'rules')
  const model = await classifyWithModel(primary)
  if (model) return read(model.intentClass, model.confidence, 'model')
  const guess = guessIntent(primary, Boolean(deadline?.dueAt))
  return read(guess.intentClass, guess.confidence, 'fallback')
}

export const needsDeadlineClarification = (intentClass: string, deadline: Deadline | null): boolean =>
  isActionableIntent(intentClass) && deadline !== null && deadline.dueAt === null

/** "1) call the bank 2) fix the bike", in one line or in several: a line for each. */
function withoutNumbers(text: string): string {
  if (!/^\s*1[.)]\s[\s\S]*\s2[.)]\s/.test(text)) return text
  let next = 1
  return text.replace(/(?:^|\s+)(\d{1,2})[.)]\s+/g, (mark, number: string) => (Number(number) === next ? (next++ > 1 ? '\n' : '') : mark))
}

const JOINER = /\s+(?:and then|and also|then|and|plus|also)\s+/gi

/** "buy milk and eggs" is one thing; "email the deck and then review the budget" is two. */
export function splitCompound(text: string): string[] {
  return text
    .split(/[\r\n]+|;\s*/)
    .map((piece) => piece.trim())
    .filter(Boolean)
    .flatMap(splitPiece)
}

function splitPiece(piece: string): string[] {
  const segments: string[] = []
  let from = 0
  for (const joiner of piece.matchAll(JOINER)) {
    if (segments.length === MAX_CUTS) break
    const rest = piece.slice(joiner.index + joiner[0].length)
    if (countWords(rest) < 2 || !beginsWithTrigger(rest)) continue
    const first = piece.slice(from, joiner.index).trim()
    // "Sam and I need to decide": two people, one thing.
    if (countWords(first) < 3 && !findTrigger(first) && !askedBy(first, false)) continue
    segments.push(first)
    from = joiner.index + joiner[0].length
  }
  return [...segments, piece.slice(from).trim()].filter(Boolean)
}

function secondaryCaptures(segments: readonly string[], now: number): SecondaryCapture[] {
  const found: SecondaryCapture[] = []
  for (const text of segments.slice(1)) {
    if (found.length === MAX_SECONDARY_INTENTS) break
    const dueAt = scanDeadline(text, now)?.dueAt ?? null
    const rule = findTrigger(text)
    // "Buy milk", "call the vet", "pay the rent", a line each: three things to do.
    const intentClass = rule?.intentClass ?? askedBy(text, dueAt !== null)
    const title = dueAt ? withoutWhen(titleFromCapture(text), now) : titleFromCapture(text)
    if (intentClass) found.push({ text, intentClass, trigger: rule?.trigger ?? 'verb', title, dueAt })
  }
  return found
}
