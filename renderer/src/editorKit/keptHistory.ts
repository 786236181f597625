// Documents that were open a moment ago: whoever looks at another item and comes back can still undo.
import { sameBody } from '../lib/documentSaver/sameBody.ts'
import type { EditHistory } from './history.ts'

const kept = new Map<string, { body: unknown; history: unknown }>()
const MOST_KEPT = 4

export function keepHistory<Step>(documentId: string, body: unknown, history: EditHistory<Step>): void {
  kept.delete(documentId)
  if (!history.canUndo && !history.canRedo) return
  history.endRun()
  kept.set(documentId, { body, history })
  const [oldest] = kept.keys()
  if (kept.size > MOST_KEPT && oldest !== undefined) kept.delete(oldest)
}

/** Only when nobody has changed the document since: a step back would take their changes along. The caller knows what its steps are. */
export function recallHistory<Step>(documentId: string, body: unknown): EditHistory<Step> | undefined {
  const before = kept.get(documentId)
  kept.delete(documentId)
  return before && sameBody(before.body, body) ? (before.history as EditHistory<Step>) : undefined
}
