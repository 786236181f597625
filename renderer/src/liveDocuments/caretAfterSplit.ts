// Somebody ends a paragraph before the place where another person writes. What stood behind is a new paragraph to the shared text, so
// that person's caret, and the letters they typed in that moment, would stay behind in the old one.
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, Selection, TextSelection } from '@tiptap/pm/state'
import { ySyncPluginKey } from '@tiptap/y-tiptap'

interface Move {
  /** Own letters that stayed behind. */
  letters: { from: number; to: number } | null
  /** Where the caret belongs. */
  at: number
}

const MOST_LETTERS = 100
/** One character for each place. */
const wordsOf = (block: Node) => block.textBetween(0, block.content.size, undefined, '\ufffc')

export function followSplit(before: EditorState, now: EditorState): Move | null {
  const { $head, empty } = before.selection
  const $now = now.selection.$head
  if (!empty || !$head.parent.isTextblock || !$now.parent.isTextblock) return null
  const next = Selection.findFrom(now.doc.resolve($now.after()), 1, true)?.$head
  if (!next) return null
  const [old, first, second] = [$head.parent, $now.parent, next.parent].map(wordsOf) as [string, string, string]
  for (let letters = 0; letters <= Math.min(MOST_LETTERS, first.length); letters++) {
    const kept = first.length - letters
    /** Between the cut and the letters, in the old paragraph. */
    const offset = $head.parentOffset - letters - kept
    const cut = old.slice(kept)
    const typed = cut.slice(offset, offset + letters)
    if (offset <= 0 || !old.startsWith(first.slice(0, kept)) || typed !== first.slice(kept)) continue
    const behind = cut.slice(0, offset) + cut.slice(offset + letters)
    if (!second.startsWith(behind)) continue
    return { letters: letters ? { from: $now.end() - letters, to: $now.end() } : null, at: next.start() + offset }
  }
  return null
}

const key = new PluginKey<Move | null>('caretAfterSplit')

export const caretAfterSplit = Extension.create({
  name: 'caretAfterSplit',
  addProseMirrorPlugins: () => [
    new Plugin<Move | null>({
      key,
      state: {
        init: () => null,
        apply(transaction, _, before, now) {
          const isOthers = (transaction.getMeta(ySyncPluginKey) as { isChangeOrigin?: boolean } | undefined)?.isChangeOrigin === true
          return isOthers && transaction.docChanged ? followSplit(before, now) : null
        },
      },
      view: () => ({
        update(view) {
          const move = key.getState(view.state)
          // The shared text takes no change of ours while it brings those of others.
          if (move && !view.composing)
            queueMicrotask(() => {
              if (view.isDestroyed || key.getState(view.state) !== move) return
              const { tr, doc } = view.state
              const { letters, at } = move
              let caret = at
              if (letters) {
                const { content } = doc.slice(letters.from, letters.to)
                tr.insert(at, content).delete(letters.from, letters.to)
                caret = tr.mapping.map(at, 1)
              }
              view.dispatch(tr.setSelection(TextSelection.create(tr.doc, caret)).setMeta('tracked', true))
            })
        },
      }),
    }),
  ],
})
