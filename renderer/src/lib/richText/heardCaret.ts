// The browser tells of a moved caret a moment later. Whatever changes the text in between would put the caret back: the key Home, pressed
// right after the first click into a text, did nothing.
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** Before a change that nobody typed: the editor looks where the caret is now. */
export function hearCaret(view: EditorView): void {
  if (!view.isDestroyed) (view as unknown as { domObserver?: { flush(): void } }).domObserver?.flush()
}

/** The editor does the same so long after it got the focus; what was asked for first comes first. */
const EDITOR_LOOKS_MS = 20

export const HeardCaret = Extension.create({
  name: 'heardCaret',
  addProseMirrorPlugins() {
    let hasPressed = false
    return [
      new Plugin({
        key: new PluginKey('heardCaret'),
        props: {
          handleDOMEvents: {
            focus(view) {
              hasPressed = false
              // Without a key it is the editor that knows the place: the browser begins at the top.
              setTimeout(() => hasPressed && hearCaret(view), EDITOR_LOOKS_MS)
              return false
            },
            keydown() {
              hasPressed = true
              return false
            },
          },
        },
      }),
    ]
  },
})
