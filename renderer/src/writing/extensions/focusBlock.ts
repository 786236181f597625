// Marks the block that holds the cursor. The others step back while somebody concentrates, and of a long text it is always laid out:
// the browser moves no caret into a block that is not, so the next letters would stand behind it.
import { type Editor, Extension } from '@tiptap/core'
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

/** In a long text the browser's own way to an end of it stops before the last block. */
function goToEdge({ state, view }: Editor, isEnd: boolean, isExtending: boolean): boolean {
  if (view.dom.dataset.long === undefined) return false
  const edge = isEnd ? Selection.atEnd(state.doc) : Selection.atStart(state.doc)
  const selection = isExtending ? TextSelection.between(state.selection.$anchor, edge.$head) : edge
  view.dispatch(state.tr.setSelection(selection).scrollIntoView())
  return true
}

export const zvFocusBlock = Extension.create({
  name: 'zvFocusBlock',
  addKeyboardShortcuts() {
    const { editor } = this
    return {
      'Mod-Home': () => goToEdge(editor, false, false),
      'Mod-End': () => goToEdge(editor, true, false),
      'Mod-Shift-Home': () => goToEdge(editor, false, true),
      'Mod-Shift-End': () => goToEdge(editor, true, true),
    }
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        decorations({ doc, selection: { $head } }) {
          if (!$head.depth) return null
          return DecorationSet.create(doc, [Decoration.node($head.before(1), $head.after(1), { class: 'zv-focus-block' })])
        },
      },
    }),
  ],
})
