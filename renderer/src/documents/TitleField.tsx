// The title of an open document. It is passed on when the typing pauses, not letter by letter.
import { useEffect, useRef, useState } from 'react'
import { useSavePause } from '../lib/savePause.ts'
import { takeJustMade } from '../lib/stores/madeHere.ts'
import styles from './DocumentView.module.css'

interface TitleFieldProps {
  title: string
  placeholder: string
  onCommit: (title: string) => void
  /** Of a document that is named before anything else is done in it: letters would choose its tools. */
  newId?: string | undefined
}

export function TitleField({ title, placeholder, onCommit, newId }: TitleFieldProps) {
  const [text, setText] = useState(title)
  const pending = useRef<string | null>(null)
  const passedOn = useRef<string | null>(null)
  const commit = useRef<() => void>(() => {})
  const pause = useSavePause(() => commit.current())
  commit.current = () => {
    pause.clear()
    const next = pending.current
    pending.current = null
    const tidy = next?.trim()
    if (!tidy || tidy === title) return
    passedOn.current = tidy
    onCommit(tidy)
  }
  useEffect(() => {
    // What comes back lacks the blank behind the last word, and is older than what is being typed.
    if (title === passedOn.current) return
    passedOn.current = null
    if (pending.current === null) setText(title)
  }, [title])
  useEffect(() => () => commit.current(), [])
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (newId && takeJustMade(newId)) field.current?.select()
  }, [newId])
  return (
    <span className={styles.title} data-text={text || placeholder}>
      <input
        ref={field}
        aria-label="Title"
        data-testid="document-title"
        spellCheck={false}
        size={1}
        placeholder={placeholder}
        value={text}
        onChange={(event) => {
          setText(event.target.value)
          pending.current = event.target.value
          pause.touch()
        }}
        onBlur={() => {
          commit.current()
          if (!text.trim()) setText(title)
        }}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Enter') event.currentTarget.blur()
          if (event.key === 'Escape') {
            pending.current = null
            setText(title)
            event.currentTarget.blur()
          }
        }}
      />
    </span>
  )
}
