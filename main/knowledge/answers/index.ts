// Answers given lately, so that a question asked again is answered at once. They last as long as what they rest on.
import { getActiveOrgId } from '../../db/session.ts'
import { cosineSim } from '../ranking/index.ts'
import { signatureOver } from '../sources/index.ts'

/** The meaning of a question and the model that read it; null without one, and then only the same words are the same question. */
export interface AskedQuestion {
  text: string
  meaning: { vector: readonly number[]; model: string } | null
}
export interface KeptAnswer {
  answer: string
  citedDocIds: string[]
}
interface Entry extends KeptAnswer {
  question: AskedQuestion
  mark: string
  version: number
  at: number
}

const SAME_QUESTION = 0.92
const MOST = 50
const TIME_TO_LIVE_MS = 30 * 60 * 1000
const RESTS_ON = [
  'documents',
  'zv_knowledge',
  'nodes',
  'widgets',
  'zv_tables',
  'zv_rows',
  'zv_files',
  'zv_meetings',
  'time_blocks',
  'external_events',
  'external_calendars',
  'decisions',
]

let entries: Entry[] = []
let version = 0

const wordsOf = (text: string): string => text.toLowerCase().replace(/\s+/g, ' ').trim()
/** The organisation, the state of everything that answers are made from, and the day: "tomorrow" is another one then. */
const currentMark = (): string => `${signatureOver(getActiveOrgId(), RESTS_ON)} ${new Date().toDateString()}`

function likeness(a: AskedQuestion, b: AskedQuestion): number {
  if (wordsOf(a.text) === wordsOf(b.text)) return 1
  return a.meaning && b.meaning && a.meaning.model === b.meaning.model ? cosineSim(a.meaning.vector, b.meaning.vector) : 0
}

export function lookupAnswer(question: AskedQuestion, now = Date.now(), ttl = TIME_TO_LIVE_MS): KeptAnswer | null {
  let best: { entry: Entry; value: number } | null = null
  for (const entry of entries) {
    if (entry.version !== version || now - entry.at > ttl) continue
    const value = likeness(question, entry.question)
    if (value >= SAME_QUESTION && value >= (best?.value ?? 0)) best = { entry, value }
  }
  if (!best || best.entry.mark !== currentMark()) return null
  const { answer, citedDocIds } = best.entry
  return { answer, citedDocIds }
}

export function storeAnswer(question: AskedQuestion, answer: string, citedDocIds: readonly string[], now = Date.now()): void {
  if (!question.text.trim() || !answer.trim()) return
  entries = [...entries, { question, answer, citedDocIds: [...citedDocIds], mark: currentMark(), version, at: now }].slice(-MOST)
}

/** For changes that the workspace's tables do not show. */
export function bumpAnswerCacheVersion(): void {
  version++
}
