// Where somebody has just moved the caret, it stays.
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

interface Inner {
  domObserver?: { flush(): void }
  input?: { lastFocus: number }
}

/** The browser tells of a moved caret a moment later: a change that nobody typed would put it back, unless the editor looks first. */
export function hearCaret(view: EditorView): void {
  if (!view.isDestroyed) (view as unknown as Inner).domObserver?.flush()
}

/** The editor takes a caret at the very beginning, soon after it got the focus, for a whim of the browser. After a key it is none. */
export const heardCaret = () =>
  new Plugin({
    key: new PluginKey('heardCaret'),
    props: {
      handleDOMEvents: {
        keydown(view) {
          const { input } = view as unknown as Inner
          if (input) input.lastFocus = 0
          return false
        },
      },
    },
  })
export const HeardCaret = Extension.create({ name: 'heardCaret', addProseMirrorPlugins: () => [heardCaret()] })
