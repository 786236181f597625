// A selection down to the next line brings that line's empty beginning along. Pasted or dropped by the library, it would make what stands
// there one more heading or item, as that line was one.
import { Extension } from '@tiptap/core'
import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state'

/** Cells have an end of their own. */
function endsEmpty({ content, openEnd }: Slice): boolean {
  let end = content.lastChild
  for (let depth = 1; depth < openEnd && end && !end.isTextblock; depth++) end = end.type.spec.tableRole ? null : end.lastChild
  return openEnd > 0 && !!end?.isTextblock && !end.content.size
}

/** Without the end, and without what stood only around it. */
function withoutEnd(content: Fragment, depth: number): Fragment {
  const end = content.lastChild
  if (!end) return content
  const rest = depth > 1 ? withoutEnd(end.content, depth - 1) : Fragment.empty
  return rest.size ? content.replaceChild(content.childCount - 1, end.copy(rest)) : content.cut(0, content.size - end.nodeSize)
}

/** What stands behind the place stays what it is, and new words are a paragraph. */
function endLike(slice: Slice, { parent, parentOffset, doc }: ResolvedPos): Slice {
  const { content, openStart, openEnd } = slice
  const hasRest = parent.isTextblock && parentOffset < parent.content.size
  const next = hasRest ? parent.copy() : doc.type.schema.nodes.paragraph?.create()
  if (!next || openEnd !== 1 || content.childCount < 2) return slice
  return new Slice(content.replaceChild(content.childCount - 1, next), openStart, openEnd)
}

/** Whole lines go before the one that begins at this place. */
function putBefore(tr: Transaction, $at: ResolvedPos, slice: Slice): boolean {
  if ($at.parentOffset || !$at.parent.isTextblock || !$at.parent.content.size) return false
  const lines = withoutEnd(slice.content, slice.openEnd)
  const index = $at.index(-1)
  if (!lines.size || !$at.node(-1).canReplace(index, index, lines)) return false
  tr.insert($at.before(), lines)
  return true
}

export const pastedEnd = () =>
  new Plugin({
    key: new PluginKey('pastedEnd'),
    props: {
      handlePaste(view, _event, slice) {
        if (!endsEmpty(slice)) return false
        const { tr, selection } = view.state
        if (!selection.empty || !putBefore(tr, selection.$from, slice)) tr.replaceSelection(endLike(slice, selection.$to))
        view.dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
        return true
      },
      handleDrop(view, event, slice, isMoved) {
        const place = endsEmpty(slice) && view.posAtCoords({ left: event.clientX, top: event.clientY })
        if (!place) return false
        const { tr } = view.state
        if (isMoved) tr.deleteSelection()
        const $at = tr.doc.resolve(tr.mapping.map(place.pos))
        if (!$at.parent.isTextblock) return false
        if (!putBefore(tr, $at, slice)) tr.replaceRange($at.pos, $at.pos, endLike(slice, $at))
        // They stay marked, as they were.
        tr.mapping.maps.at(-1)?.forEach((_from, _to, start, end) => {
          tr.setSelection(TextSelection.between(tr.doc.resolve(start), tr.doc.resolve(end)))
        })
        view.focus()
        view.dispatch(tr.setMeta('uiEvent', 'drop'))
        return true
      },
    },
  })

export const PastedEnd = Extension.create({
  name: 'pastedEnd',
  // After that of tables, which knows what goes into chosen cells.
  priority: 1,
  addProseMirrorPlugins: () => [pastedEnd()],
})
