// What every field editor takes, and the text that is typed before it is committed.
import { createContext, useContext, useRef, useState } from 'react'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { useUnmountFlush } from '../../lib/drafts.ts'

export interface FieldEditorProps {
  def: TableColumn
  value: unknown
  /** "cell": without a frame, for tables and cards. "widget": roomy. */
  variant: 'cell' | 'widget'
  /** Gets a value in its stored form. Editors write nothing themselves. */
  onCommit: (value: unknown) => void
  /** Takes the keyboard when it is shown; lists open. */
  autoFocus?: boolean
  /** What was typed on the cell before the editor opened: it takes the place of the value. */
  typed?: string
  /** The choice is made, or its list was closed. */
  onDone?: () => void
}
export interface EditorProps<T> extends Omit<FieldEditorProps, 'value' | 'onCommit'> {
  value: T
  onCommit: (value: T) => void
}

/** The widget that the fields belong to: flushing it saves what is being typed in them. */
export const FieldOwnerContext = createContext('')

/** A text of its own until the field is left. A value that changes elsewhere takes its place. */
export function usePendingText(shown: string, commit: (text: string) => void, typed?: string) {
  const [text, setText] = useState(typed ?? shown)
  const [seen, setSeen] = useState(shown)
  const latest = useRef({ text, shown })
  if (seen !== shown) {
    setSeen(shown)
    setText(shown)
    latest.current.text = shown
  }
  latest.current.shown = shown
  const change = (next: string) => {
    latest.current.text = next
    setText(next)
  }
  const flush = () => {
    const { text: own, shown: stored } = latest.current
    if (own === stored) return
    // Once is enough: leaving the field and its going away both come here.
    latest.current.shown = own
    commit(own)
  }
  useUnmountFlush(useContext(FieldOwnerContext), flush)
  return { text, change, flush, reset: () => change(latest.current.shown) }
}
