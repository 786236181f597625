// Watches for "@" while somebody types in a document.
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { findMentionQuery } from '../../../../shared/mentions/mentions.ts'

/**
 * Looks at the text before the caret after each change of document or selection, and reports the
 * mention being typed, with its range and its place on the screen, or null when there is none.
 * Keys are offered to the listener before the editor handles them. Both callbacks live in the
 * extension's storage and may be null; keys then go on to the editor as usual.
 */
export interface MentionAt {
  query: string
  /** The "@" and what follows it. */
  from: number
  to: number
  rect: { left: number; top: number; bottom: number } | null
}
interface MentionStorage {
  onQuery: ((mention: MentionAt | null) => void) | null
  onKeyDown: ((event: KeyboardEvent) => boolean) | null
}
declare module '@tiptap/core' {
  interface Storage {
    mentionQuery: MentionStorage
  }
}

const BEFORE = 80

export const mentionQuery = Extension.create<object, MentionStorage>({
  name: 'mentionQuery',
  addStorage: () => ({ onQuery: null, onKeyDown: null }),
  addProseMirrorPlugins() {
    const { storage } = this
    return [
      new Plugin({
        key: new PluginKey('mentionQuery'),
        props: { handleKeyDown: (_view, event) => storage.onKeyDown?.(event) ?? false },
        view: () => ({
          update(view, before) {
            if (!storage.onQuery || (before.doc === view.state.doc && before.selection.eq(view.state.selection))) return
            const { empty, from, $from } = view.state.selection
            const start = Math.max(0, $from.parentOffset - BEFORE)
            const text = empty ? $from.parent.textBetween(start, $from.parentOffset, undefined, '\ufffc') : ''
            const found = text.includes('@') ? findMentionQuery(text, text.length) : null
            if (!found || $from.parent.type.spec.code) return storage.onQuery(null)
            const at = from - (text.length - found.start)
            let rect: MentionAt['rect'] = null
            try {
              rect = view.coordsAtPos(at)
            } catch {
              // Not on the page at this moment; the next key measures again.
            }
            storage.onQuery({ query: found.query, from: at, to: from, rect })
          },
          destroy: () => storage.onQuery?.(null),
        }),
      }),
    ]
  },
})
