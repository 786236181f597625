// Typing into a text of the drawing: everything typed at one go is one step, and a text that stays empty leaves nothing behind.
import type { DrawText } from '../../../../shared/draw/doc/types.ts'
import { changeObjects } from '../../../../shared/draw/ops/objects.ts'
import { findDrawObject, removeDrawObjects } from '../../../../shared/draw/ops/tree.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { HistoryTransaction } from '../core/history.ts'
import type { HistoryEntry } from '../core/state.ts'

interface Typing {
  id: string
  txn: HistoryTransaction
  /** The step of what is typed. Undone meanwhile, the next letter begins another. */
  step: HistoryEntry | undefined
  /** The text was made by this very step. */
  isNew: boolean
}
const typing = new WeakMap<DrawEditor, Typing>()

export const textObject = (editor: Pick<DrawEditor, 'doc'>, id: string | null): DrawText | undefined => {
  const node = id === null ? undefined : findDrawObject(editor.doc(), id)?.node
  return node?.type === 'text' ? node : undefined
}
const lastStep = (editor: DrawEditor): HistoryEntry | undefined => editor.get().past.at(-1)

/** `txn` is the step that has just put the text into the drawing. */
export function beginTyping(editor: DrawEditor, id: string, txn?: HistoryTransaction): void {
  if (txn) typing.set(editor, { id, txn, step: lastStep(editor), isNew: true })
  else typing.delete(editor)
  editor.set({ editingText: id })
}

export function typeText(editor: DrawEditor, id: string, text: string): void {
  const doc = changeObjects(editor.doc(), new Set([id]), (object) =>
    object.type === 'text' && object.text !== text ? editor.text.measure({ ...object, text }) : object,
  )
  if (doc === editor.doc()) return
  const held = typing.get(editor)
  const isHeld = held?.id === id && (editor.host.liveUndo() !== null || !held.step || editor.get().past.includes(held.step))
  if (held && isHeld) {
    held.txn.preview(doc)
    return
  }
  const txn = editor.history.begin('Type')
  txn.preview(doc)
  typing.set(editor, { id, txn, step: lastStep(editor), isNew: false })
}

export function endTyping(editor: DrawEditor, id: string): void {
  const held = typing.get(editor)
  typing.delete(editor)
  if (editor.get().editingText === id) editor.set({ editingText: null })
  const object = textObject(editor, id)
  if (!object || object.text.trim()) return
  const isOnlyStep = held?.id === id && held.isNew && !editor.host.liveUndo() && held.step !== undefined && held.step === lastStep(editor)
  if (isOnlyStep) held.txn.cancel()
  else editor.history.commit(removeDrawObjects(editor.doc(), new Set([id])), 'Delete')
  editor.select([])
}
