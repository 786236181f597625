// Marks the block that holds the cursor, so that the others can step back while somebody concentrates.
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

export const zvFocusBlock = Extension.create({
  name: 'zvFocusBlock',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('zvFocusBlock'),
      props: {
        decorations({ doc, selection: { $head } }) {
          if (!$head.depth) return null
          return DecorationSet.create(doc, [Decoration.node($head.before(1), $head.after(1), { class: 'zv-focus-block' })])
        },
      },
    }),
  ],
})
