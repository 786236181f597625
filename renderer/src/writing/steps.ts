// How many steps can be taken back in a text, whoever keeps them: the editor itself, or the shared document behind it.
import { redoDepth as ownRedoDepth, undoDepth as ownUndoDepth } from '@tiptap/pm/history'
import type { EditorState, Transaction } from '@tiptap/pm/state'

interface SharedSteps {
  undoManager: { undoStack: readonly unknown[]; redoStack: readonly unknown[] }
}
/** By its name: the library for shared texts is loaded only with one. */
const sharedSteps = (state: EditorState) => (state as unknown as Record<string, SharedSteps | undefined>)['y-undo$']

export const undoDepth = (state: EditorState): number => sharedSteps(state)?.undoManager.undoStack.length ?? ownUndoDepth(state)
export const redoDepth = (state: EditorState): number => sharedSteps(state)?.undoManager.redoStack.length ?? ownRedoDepth(state)

/** Whether nobody here has just made this change: it is a step taken back or done again, or somebody else's. */
export const isFromSteps = (transaction: Transaction): boolean => !!transaction.getMeta('history$') || !!transaction.getMeta('y-sync$')
