// Picks the open items that the user's words about their day mean.
import type { PlanCandidate, PlanSelection } from '../../shared/workItems/capture.ts'
import { askForJson } from './aiClient.ts'

const MOST_SENT = 120
const PLAN_NOTE_MAX = 400
/** Words about when, or about planning itself, never say which items are meant. */
const PLAN_STOPWORDS = new Set(
  `the and for with this that today tomorrow take want wanna feel feeling really lets get going work working stuff things motivated focus day
  item items task tasks open related regarding about all any identify find pull show schedule scheduling plan planning attention block blocks
  time slot slots everything anything please hours hour hrs minutes minute mins min morning afternoon evening tonight noon midday early
  earlier late later first second half week weeks days before after around between during from until till spread across throughout next rest
  monday tuesday wednesday thursday friday saturday sunday
  january february march april may june july august september october november december`.split(/\s+/),
)

const SYSTEM = `You select which open work items match what the user wants to work on, and order them best-first (their stated focus first, deadlines next). Select ONLY items genuinely related to the stated intent. Time or day words ("tomorrow", "first half of the day", "later", "this week") describe WHEN to schedule, never WHICH items to pick — ignore them for selection. If no items genuinely relate to the named topic, project or person, return {"ids":[]} with a note saying what you looked for — do NOT pad the selection with unrelated items. If the intent names NO particular topic ("plan everything", "spread my items across the week"), that means ALL items — select every id. Return ONLY JSON: {"ids":["..."],"note":"one short line describing the selection"}. No prose.`

export async function selectItemsForPlan(words: string, candidates: readonly PlanCandidate[]): Promise<PlanSelection> {
  const intent = words.trim()
  if (!intent || !candidates.length) return { ids: [], note: null, via: 'fallback' }
  const lines = candidates.slice(0, MOST_SENT).map(({ id, title, context }) => `${id} :: ${title}${context && ` [${context}]`}`)
  const text = `Intent: ${intent}\n\nOpen items (id :: title [context]):\n${lines.join('\n')}`
  const answer = await askForJson({ purpose: 'intent_classify', system: SYSTEM, text, maxTokens: 400 })
  if (!Array.isArray(answer?.ids)) return { ids: selectByKeywords(intent, candidates), note: null, via: 'fallback' }
  // An empty list is an answer. Ids beyond those sent count too: the model may know them from the words.
  const known = new Set(candidates.map(({ id }) => id))
  return { ids: [...new Set(answer.ids.map(String))].filter((id) => known.has(id)), note: readNote(answer.note), via: 'model' }
}

function readNote(value: unknown): string | null {
  const note = typeof value === 'string' ? value.trim() : ''
  if (note.length <= PLAN_NOTE_MAX) return note || null
  const cut = note.slice(0, PLAN_NOTE_MAX)
  const space = cut.lastIndexOf(' ')
  return `${cut.slice(0, space > 240 ? space : PLAN_NOTE_MAX).trimEnd()}…`
}

export function selectByKeywords(intent: string, candidates: readonly PlanCandidate[]): string[] {
  const keywords = intent
    .toLowerCase()
    .split(/[^\p{L}\p{M}\p{N}]+/u)
    .filter((word) => word.length >= 3 && !PLAN_STOPWORDS.has(word))
  return candidates
    .map(({ id, title, context }) => {
      const text = `${title} ${context}`.toLowerCase()
      return { id, score: keywords.filter((word) => text.includes(word)).length }
    })
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ id }) => id)
}
