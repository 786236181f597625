// Whoever has pasted a table goes on below it: the library leaves the caret in its last cell, or at the beginning of the next paragraph,
// where the next words would join others.
import { Extension } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'

/** Where the outermost table around the caret ends. */
function endAround({ $head }: Selection): number | null {
  for (let depth = 1; depth <= $head.depth; depth++) if ($head.node(depth).type.name === 'table') return $head.after(depth)
  return null
}

/** Where the table ends that stands right before the caret. */
function endBefore({ empty, $head }: Selection): number | null {
  if (!empty || !$head.depth || $head.parentOffset) return null
  let { depth } = $head
  while (depth > 1 && !$head.index(depth - 1)) depth--
  let at = $head.before(depth)
  let node = $head.doc.resolve(at).nodeBefore
  for (; node && !node.isTextblock && node.type.name !== 'table'; node = node.lastChild) at--
  return node?.type.name === 'table' ? at : null
}

export const PastedTable = Extension.create({
  name: 'pastedTable',
  dispatchTransaction({ transaction: tr, next }) {
    const { selection } = this.editor.state
    const isPasted = tr.getMeta('uiEvent') === 'paste' && endAround(selection) === null
    const end = isPasted ? (endAround(tr.selection) ?? endBefore(tr.selection)) : null
    if (end !== null) {
      const paragraph = this.editor.schema.nodes.paragraph?.create()
      const below = tr.doc.resolve(end).nodeAfter
      // The rest of the paragraph that the table has parted is what one goes on with; others begin something else.
      const { parent, parentOffset } = selection.$to
      const isRest = parent.isTextblock && parentOffset < parent.content.size
      if (paragraph && !(below?.isTextblock && (isRest || !below.content.size))) tr.insert(end, paragraph)
      tr.setSelection(Selection.near(tr.doc.resolve(end + 1)))
    }
    next(tr)
  },
})
