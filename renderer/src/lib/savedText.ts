// A text of a record, typed in a field: stored at a pause and after half a second at the latest, when the field is left and when it goes
// away. All of it is one step to undo.
import { useCallback, useEffect, useId, useRef, useState } from 'react'
import { useUnmountFlush } from './drafts.ts'
import { useSavePause } from './savePause.ts'
import { asOneStep } from './undo/undo.ts'

interface Typing {
  /** What stood there when it began. */
  before: string
  step: symbol
}

interface SavedTextOptions {
  /** Puts what others have written meanwhile together with what is typed. Without it the later text holds, as for names. */
  join?: (before: string, typed: string, stored: string) => string
}

/**
 * `save` answers false when the text is not to be had; what is stored then stands there again. `began` is what the text was written from.
 */
export function useSavedText(stored: string, save: (text: string, began: string) => unknown, { join }: SavedTextOptions = {}) {
  const [text, setText] = useState(stored)
  const [own] = useState(() => ({
    ...{ text: stored, written: stored, stored, sent: new Set<string>() },
    typing: null as Typing | null,
    saving: null as Promise<unknown> | null,
  }))
  const newest = useRef(save)
  newest.current = save

  const show = useCallback(
    (next: string) => {
      own.text = own.written = next
      setText(next)
    },
    [own],
  )
  const store = useCallback(async () => {
    const { typing } = own
    // What goes on from a text that was not kept after all would be joined without its words.
    while (join && own.saving) await own.saving.catch(() => {})
    const { text: sent, written } = own
    if (sent === written) return
    own.written = sent
    own.sent.add(sent.trim())
    const saving = (async () => asOneStep(typing?.step, () => newest.current(sent, written)))()
    own.saving = saving
    try {
      const answer = await saving
      if (answer === false && !own.typing && own.text === sent) show(own.stored)
    } catch (error) {
      // It counts as unsaved, so that it is sent again with the next letter or when the field goes away.
      if (own.written === sent) own.written = written
      // Words of others have come since, and took the place of those that were on their way.
      else if (join) {
        own.text = join(written, sent, own.text)
        setText(own.text)
      }
      throw error
    } finally {
      if (own.saving === saving) own.saving = null
    }
  }, [own, show, join])
  // An emptied field is mostly the beginning of another text: nothing is stored of it before it is left.
  const pause = useSavePause(() => own.text.trim() && store())
  const flush = useCallback(() => {
    pause.clear()
    const done = store()
    own.typing = null
    return done
  }, [own, pause, store])
  const type = (next: string) => {
    own.typing ??= { before: own.text, step: Symbol('typing') }
    own.text = next
    setText(next)
    pause.touch()
  }
  /** Takes back what was typed since the field was entered; false when that is nothing. */
  const reset = (): boolean => {
    if (!own.typing) return false
    own.text = own.typing.before
    setText(own.text)
    void flush()
    return true
  }

  useEffect(() => {
    own.stored = stored
    // What was written here comes back later, perhaps without the blank behind its last word, when more may have been typed.
    if (own.sent.has(stored.trim())) {
      if (stored.trim() !== own.written.trim()) return
      own.sent.clear()
      if (own.typing) return
    }
    // Who takes back what is typed from here on keeps the words of others.
    if (join) own.typing = null
    if (own.text === own.written) return show(stored)
    if (!join) return
    own.text = join(own.written, own.text, stored)
    own.written = stored
    setText(own.text)
    pause.touch()
  }, [own, stored, show, join, pause])
  useUnmountFlush(useId(), flush)
  return { text, type, flush, reset }
}
