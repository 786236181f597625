// Marks the block that holds the cursor, so that the others can step back while somebody concentrates.
import { type Editor, Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

const key = new PluginKey<boolean>('zvFocusBlock')

export function markFocusBlock(editor: Editor, on: boolean): void {
  if (editor.isDestroyed || key.getState(editor.state) === on) return
  editor.view.dispatch(editor.state.tr.setMeta(key, on).setMeta('addToHistory', false))
}

export const zvFocusBlock = Extension.create({
  name: 'zvFocusBlock',
  addProseMirrorPlugins: () => [
    new Plugin<boolean>({
      key,
      state: { init: () => false, apply: (transaction, on) => (transaction.getMeta(key) as boolean | undefined) ?? on },
      props: {
        decorations(state) {
          const { $head } = state.selection
          if (!key.getState(state) || !$head.depth) return null
          return DecorationSet.create(state.doc, [Decoration.node($head.before(1), $head.after(1), { class: 'zv-focus-block' })])
        },
      },
    }),
  ],
})
