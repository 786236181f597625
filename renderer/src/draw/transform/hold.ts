// The selection while the hand has it: drawn anew with every move, or carried as a picture when there is too much of it.
import type { DrawBox, DrawDocV2, DrawMatrix } from '../../../../shared/draw/doc/types.ts'
import { IDENTITY } from '../../../../shared/draw/geometry/matrix.ts'
import { editableSelection, selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import { findDrawObject } from '../../../../shared/draw/ops/tree.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { HistoryTransaction } from '../core/history.ts'

export interface Held {
  ids: readonly string[]
  /** As the drawing was with the press. */
  base: DrawDocV2
  box: DrawBox
  /** As a picture, and the drawing follows at the release. */
  isCarried: boolean
  txn: HistoryTransaction
}

/** More objects than these, or one of a larger drawing, cannot be drawn anew with every move. */
const MOST_DRAWN_ANEW = 50
const LARGE_DRAWING = 10_000

/** Lifted with the press: lifted only at the first move, objects would start late. */
export function holdSelection(editor: DrawEditor, label: string): Held | undefined {
  const { doc, selection } = editor.get()
  const ids = editableSelection(doc, selection)
  const box = selectionBounds(doc, ids)
  if (!box) return undefined
  const all = doc.layers.reduce((sum, layer) => sum + (layer.kind === 'vector' ? layer.objects.length : 0), 0)
  const isOnLayers = ids.every((id) => !findDrawObject(doc, id)?.parents.length)
  const isCarried = isOnLayers && (ids.length > MOST_DRAWN_ANEW || all > LARGE_DRAWING)
  if (isCarried) editor.set({ carried: { ids, matrix: IDENTITY } })
  return { ids, base: doc, box, isCarried, txn: editor.history.begin(label) }
}
export function showHeld(editor: DrawEditor, held: Held, matrix: DrawMatrix, made: () => DrawDocV2): void {
  if (held.isCarried) editor.set({ carried: { ids: held.ids, matrix } })
  else held.txn.preview(made())
}
