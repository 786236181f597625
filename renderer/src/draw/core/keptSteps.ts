// The steps of drawings that were open a moment ago.
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { sameBody } from '../../lib/documentSaver/sameBody.ts'
import { KeptSteps } from '../../lib/documents/keptSteps.ts'
import { drawBodyForStore } from './bodies.ts'
import { heldPictures, MOST_HELD_PICTURES } from './history.ts'
import type { DrawStudioState } from './state.ts'
import type { DrawStudioController } from './studio.ts'

type Steps = Pick<DrawStudioState, 'doc' | 'past' | 'future'>
const kept = new KeptSteps<Steps>(MOST_HELD_PICTURES)

export function keepDrawSteps(documentId: string, studio: DrawStudioController): void {
  const { doc, future, past, readOnly } = studio.get()
  const hasSteps = !readOnly && past.length + future.length > 0
  kept.keep(documentId, hasSteps ? { doc, past, future } : null, heldPictures([...past, ...future], doc))
}

/** Gives a studio that has just read its drawing the steps of the one before it. */
export function recallDrawSteps(documentId: string, studio: DrawStudioController): void {
  const { doc, readOnly, storedSchema: stored, v2Writes: allowV2 } = studio.get()
  if (readOnly || studio.host.liveUndo()) return
  // Which layer and artboard are active is stored with the next change only.
  const plain = (drawing: DrawDocV2) => ({ ...drawBodyForStore(drawing, { stored, allowV2 }), activeLayerId: '', activeArtboardId: '' })
  const steps = kept.recall(documentId, (before) => sameBody(plain(before.doc), plain(doc)))
  if (steps) studio.set(steps)
}
export const takeDrawSteps = (documentId: string): void => kept.take(documentId)
