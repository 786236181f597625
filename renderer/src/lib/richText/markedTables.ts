// Marking by keys from the text around a table takes the table as a whole. The library goes on with its cells alone, and drops the words
// marked before: copied or deleted, they would be missing or still there.
import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** Within the outermost table, where the place lies in one. */
function depthOfTable(place: ResolvedPos): number {
  for (let depth = 1; depth <= place.depth; depth++) if (place.node(depth).type.name === 'table') return depth
  return 0
}

/** The view's own answer is about the end of what is marked, which may be the other one. */
function isOnEdgeLine(view: EditorView, place: ResolvedPos, direction: 1 | -1): boolean {
  const line = view.coordsAtPos(place.pos)
  return direction > 0 ? view.coordsAtPos(place.end()).top < line.bottom : view.coordsAtPos(place.start()).bottom > line.top
}

const isAtEdge = (_: EditorView, place: ResolvedPos, direction: 1 | -1): boolean =>
  place.pos === (direction > 0 ? place.end() : place.start())

function markPastTable(view: EditorView, direction: 1 | -1, leavesText: typeof isAtEdge): boolean {
  const { doc, selection, tr } = view.state
  if (!(selection instanceof TextSelection) || depthOfTable(selection.$anchor)) return false
  const { $anchor, $head } = selection
  const textBeyond = (place: ResolvedPos, depth: number, side = direction) =>
    Selection.findFrom(doc.resolve(direction > 0 ? place.after(depth) : place.before(depth)), side, true)?.$head
  if (!leavesText(view, $head, direction)) return false
  const place = depthOfTable($head) ? $head : textBeyond($head, $head.depth)
  const depth = place ? depthOfTable(place) : 0
  if (!place || !depth) return false
  const end = textBeyond(place, depth) ?? textBeyond(place, depth, direction > 0 ? -1 : 1)
  if (!end) return false
  view.dispatch(tr.setSelection(TextSelection.create(doc, $anchor.pos, end.pos)).scrollIntoView())
  return true
}

export const MarkedTables = Extension.create({
  name: 'markedTables',
  // Before the keys of tables.
  priority: 200,
  addKeyboardShortcuts() {
    return {
      'Shift-ArrowDown': () => markPastTable(this.editor.view, 1, isOnEdgeLine),
      'Shift-ArrowUp': () => markPastTable(this.editor.view, -1, isOnEdgeLine),
      'Shift-ArrowRight': () => markPastTable(this.editor.view, 1, isAtEdge),
      'Shift-ArrowLeft': () => markPastTable(this.editor.view, -1, isAtEdge),
    }
  },
})
