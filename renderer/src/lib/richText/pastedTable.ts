// Whoever has pasted a table goes on below it: the library leaves the caret in its last cell, where the next words would join a figure.
import { Extension } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'

/** Where the outermost table around the caret ends. */
function tableEnd({ $head }: Selection): number | null {
  for (let depth = 1; depth <= $head.depth; depth++) if ($head.node(depth).type.name === 'table') return $head.after(depth)
  return null
}

export const PastedTable = Extension.create({
  name: 'pastedTable',
  dispatchTransaction({ transaction: tr, next }) {
    const end = tr.getMeta('uiEvent') === 'paste' && tableEnd(this.editor.state.selection) === null ? tableEnd(tr.selection) : null
    if (end !== null) {
      const paragraph = this.editor.schema.nodes.paragraph?.create()
      if (paragraph && !tr.doc.resolve(end).nodeAfter?.isTextblock) tr.insert(end, paragraph)
      tr.setSelection(Selection.near(tr.doc.resolve(end + 1)))
    }
    next(tr)
  },
})
