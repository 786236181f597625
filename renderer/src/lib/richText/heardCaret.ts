// Where somebody has just moved the caret, it stays.
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

interface Caret {
  anchorNode: Node | null
  eq(other: Caret): boolean
}
interface Inner {
  domObserver?: { flush(): void }
  input?: { lastFocus: number }
  domSel?: { range: Caret; synced: boolean; readRange(): Caret; sync(): void }
}

/** The browser tells of a moved caret a moment later: a change that nobody typed would put it back, unless the editor looks first. */
export function hearCaret(view: EditorView): void {
  if (!view.isDestroyed) (view as unknown as Inner).domObserver?.flush()
}

/** The editor takes a caret at the very beginning, soon after it got the focus, for a whim of the browser. After a key it is none. */
export const heardCaret = () => {
  /** Where the browser put the caret with the focus. The editor looks a moment later whether it is still there, and then moves it. */
  let first: Caret | undefined
  return new Plugin({
    key: new PluginKey('heardCaret'),
    props: {
      handleDOMEvents: {
        focusin(view) {
          first = (view as unknown as Inner).domSel?.range
          return false
        },
        keydown(view) {
          const { input, domSel } = view as unknown as Inner
          if (input) input.lastFocus = 0
          // It has been elsewhere since: if this key brings it back there, it stays.
          if (first && domSel && !domSel.readRange().eq(first)) first.anchorNode = null
          // It has not been moved yet, and this key would write at the beginning.
          else if (first && domSel && !domSel.synced) domSel.sync()
          first = undefined
          return false
        },
      },
    },
  })
}
export const HeardCaret = Extension.create({ name: 'heardCaret', addProseMirrorPlugins: () => [heardCaret()] })
