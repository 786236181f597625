// What every field editor takes, and the text that is typed before it is committed.
import { createContext, useContext, useEffect, useRef, useState } from 'react'
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import type { SelectOption, TableColumn } from '../../../../shared/records/table.ts'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { useSavePause } from '../../lib/savePause.ts'
import { asOneStep } from '../../lib/undo/undo.ts'

export interface FieldEditorProps {
  def: TableColumn
  value: unknown
  /** "cell": without a frame, for tables and cards. "widget": roomy. */
  variant: 'cell' | 'widget'
  /** Gets a value in its stored form. Editors write nothing themselves. `added`: an option the value names, which the column lacks. */
  onCommit: (value: unknown, added?: SelectOption) => void
  /** Whoever writes here may add options. */
  takesOptions?: boolean
  /** Takes the keyboard when it is shown; lists open. */
  autoFocus?: boolean
  /** What was typed on the cell before the editor opened: it takes the place of the value. */
  typed?: string
  /** The choice is made, or its list was closed. */
  onDone?: () => void
}
export interface EditorProps<T> extends Omit<FieldEditorProps, 'value' | 'onCommit'> {
  value: T
  onCommit: (value: T, added?: SelectOption) => void
}

/** The widget that the fields belong to: flushing it saves what is being typed in them. */
export const FieldOwnerContext = createContext('')

/**
 * A text of its own until the field is left. A value that changes elsewhere takes its place. Words are stored while they are typed too,
 * and Escape then brings back what stood there before.
 */
export function usePendingText(shown: string, commit: (text: string) => void, { typed, areWords = false }: PendingTextOptions = {}) {
  const [text, setText] = useState(typed ?? shown)
  const [seen, setSeen] = useState(shown)
  /** `before`: what stood there when the typing began; null while nobody types. All that is stored of it is one step to undo. */
  const latest = useRef({ text, shown, sent: new Set<string>(), before: null as string | null, step: Symbol('typing') })
  const own = latest.current
  if (seen !== shown) {
    setSeen(shown)
    // What was stored on the way comes back, perhaps without the blank behind the last word, and when more has been stored since.
    if (own.before === null || !own.sent.has(shown.trim())) {
      // What somebody else writes meanwhile stands beside the words that are being typed.
      own.text = own.before === null || !areWords ? shown : mergeTexts(own.shown, own.text, shown)
      setText(own.text)
    }
  }
  own.shown = shown
  const store = () => {
    if (own.text === own.shown) return
    // Once is enough: leaving the field and its going away both come here.
    own.shown = own.text
    own.sent.add(own.text.trim())
    asOneStep(own.step, () => commit(own.text))
  }
  const pause = useSavePause(store)
  const begin = () => {
    if (own.before !== null) return
    own.before = own.shown
    own.step = Symbol('typing')
    own.sent.clear()
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the letter that opened the field is typed once
  useEffect(() => {
    if (typed === undefined || !areWords) return
    begin()
    pause.touch()
  }, [])
  const change = (next: string) => {
    begin()
    own.text = next
    setText(next)
    if (areWords) pause.touch()
  }
  const flush = () => {
    pause.clear()
    store()
    own.before = null
  }
  const reset = () => {
    pause.clear()
    own.text = own.before ?? own.shown
    own.before = null
    setText(own.text)
    store()
  }
  useUnmountFlush(useContext(FieldOwnerContext), flush)
  return { text, change, flush, reset }
}
interface PendingTextOptions {
  /** The text that opened the field. */
  typed?: string | undefined
  areWords?: boolean
}
