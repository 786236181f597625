// A text that comes in at one go brings pages along. Their ends, laid out a moment later, push the caret out of the view.
import type { Editor } from '@tiptap/core'
import { watchPages } from './pagination.ts'

/** The pages of a very long text take their time. */
const LONGEST_MS = 10_000
/** Whoever looks elsewhere meanwhile is not called back. */
const LOOKS = ['wheel', 'pointerdown'] as const

const following = new WeakMap<Editor, () => void>()

export function keepCaretInSight(editor: Editor): void {
  following.get(editor)?.()
  const stopWatching = watchPages(editor, () => editor.commands.scrollIntoView())
  const end = () => {
    stopWatching()
    clearTimeout(timer)
    for (const look of LOOKS) removeEventListener(look, end, true)
    following.delete(editor)
  }
  const timer = setTimeout(end, LONGEST_MS)
  for (const look of LOOKS) addEventListener(look, end, { capture: true, passive: true })
  following.set(editor, end)
}
