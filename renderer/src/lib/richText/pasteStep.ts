// What is pasted, cut or dropped is one step to undo: the words typed right before and right after are steps of their own.
import { Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'

/** Texts that several people write in keep their steps there; the library for them is loaded only with one. */
interface SharedSteps {
  'y-undo$'?: { undoManager: { stopCapturing: () => void } }
}

export const PasteStep = Extension.create<object, { isDone: boolean }>({
  name: 'pasteStep',
  addStorage: () => ({ isDone: false }),
  dispatchTransaction({ transaction, next }) {
    // Once everything was marked, the library also takes the list or heading away from an empty text. The steps before would not fit it.
    if (transaction.getMeta('history$') || transaction.getMeta('y-sync$')) transaction.setMeta('preventClearDocument', true)
    if (transaction.docChanged) {
      const isWhole = transaction.getMeta('uiEvent') !== undefined
      if (isWhole || this.storage.isDone) {
        closeHistory(transaction)
        ;(this.editor.state as SharedSteps)['y-undo$']?.undoManager.stopCapturing()
      }
      this.storage.isDone = isWhole
    }
    next(transaction)
  },
})
