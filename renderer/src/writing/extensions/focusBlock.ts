// Marks the block that holds the cursor. The others step back while somebody concentrates, and of a long text it is always laid out:
// the browser moves no caret into a block that is not, so the next letters would stand behind it.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

export const zvFocusBlock = Extension.create({
  name: 'zvFocusBlock',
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
