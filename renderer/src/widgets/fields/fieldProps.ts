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

/** Whether a cell has come to hold other words than those stored from here, not a newer version of them. */
function areOthers(shown: string, stored: string): boolean {
  if (shown.includes(stored.trim())) return false
  let start = 0
  while (start < stored.length && stored[start] === shown[start]) start++
  let end = 0
  while (end < stored.length - start && stored.at(-1 - end) === shown.at(-1 - end)) end++
  return (start + end) * 2 < stored.length
}

/**
 * A text of its own until the field is left. A value that changes elsewhere takes its place. Words are stored while they are typed too,
 * and Escape then brings back what stood there before.
 */
export function usePendingText(shown: string, commit: (text: string) => void, { typed, areWords = false }: PendingTextOptions = {}) {
  const [text, setText] = useState(typed ?? shown)
  const [seen, setSeen] = useState(shown)
  /** `before`: what stood there when the typing began; null while nobody types. All that is stored of it is one step to undo. */
  const latest = useRef({ text, shown, sent: new Set<string>(), before: null as string | null, step: Symbol('typing'), ...NOTHING_STORED })
  const own = latest.current
  const typedHere = () => (own.front && own.text.startsWith(own.front) ? own.text.slice(own.front.length).trimStart() : own.text)
  if (seen !== shown) {
    setSeen(shown)
    // What was stored on the way comes back, perhaps without the blank behind the last word, and when more has been stored since.
    if (own.before === null || !own.sent.has(shown.trim())) {
      // What somebody else writes meanwhile stands beside the words that are being typed. A sentence that was begun here stays whole where
      // its row has become theirs: what is stored of it stands in another one then, and the rest has to follow.
      if (own.before === null || !areWords) own.text = shown
      else if (own.isBegunHere && areOthers(shown, own.stored)) {
        own.text = [shown, typedHere()].filter(Boolean).join(' ')
        own.front = shown
      } else {
        // Neither Escape nor Undo takes their words away.
        own.before = mergeTexts(own.shown, own.before, shown)
        own.step = Symbol('typing')
        own.text = mergeTexts(own.shown, own.text, shown)
      }
      setText(own.text)
    }
  }
  own.shown = shown
  const store = () => {
    const isStored = areWords && own.isBegunHere && typedHere() === own.stored && areOthers(own.shown, own.stored)
    if (own.text === own.shown || isStored) return
    // Once is enough: leaving the field and its going away both come here.
    own.shown = own.text
    own.stored = typedHere()
    own.sent.add(own.text.trim())
    asOneStep(own.step, () => commit(own.text))
  }
  const pause = useSavePause(store)
  const begin = () => {
    if (own.before !== null) return
    own.before = own.shown
    own.step = Symbol('typing')
    own.sent.clear()
    Object.assign(own, NOTHING_STORED, { isBegunHere: !own.shown || typed !== undefined })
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
    if (!areWords || own.text === own.shown) return
    own.text = own.shown
    setText(own.text)
  }
  const reset = () => {
    pause.clear()
    own.text = own.front ? own.shown : (own.before ?? own.shown)
    own.before = null
    setText(own.text)
    store()
  }
  useUnmountFlush(useContext(FieldOwnerContext), flush)
  return { text, change, flush, reset }
}
/** `stored`: what the typing has stored so far; `front`: what others wrote in the cell, which stands before it. */
const NOTHING_STORED = { stored: '', front: '', isBegunHere: false }
interface PendingTextOptions {
  /** The text that opened the field. */
  typed?: string | undefined
  areWords?: boolean
}
