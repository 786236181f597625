// Documents that were open a moment ago: whoever looks at another item and comes back can still undo.
import { sameBody } from '../lib/documentSaver/sameBody.ts'
import { KeptSteps } from '../lib/documents/keptSteps.ts'
import type { EditHistory } from './history.ts'

const kept = new KeptSteps<{ body: unknown; history: unknown }>()

export function keepHistory<Step>(documentId: string, body: unknown, history: EditHistory<Step>): void {
  history.endRun()
  kept.keep(documentId, history.canUndo || history.canRedo ? { body, history } : null)
}

/** Only when nobody has changed the document since. The caller knows what its steps are. */
export function recallHistory<Step>(documentId: string, body: unknown): EditHistory<Step> | undefined {
  const before = kept.recall(documentId, (memory) => sameBody(memory.body, body))
  kept.take(documentId)
  return before?.history as EditHistory<Step> | undefined
}
