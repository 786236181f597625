// The title of an open document. It is passed on when the typing pauses, not letter by letter.
import { useEffect, useRef } from 'react'
import { useSavedText } from '../lib/savedText.ts'
import { takeJustMade } from '../lib/stores/madeHere.ts'
import styles from './DocumentView.module.css'

interface TitleFieldProps {
  title: string
  placeholder: string
  onCommit: (title: string) => void
  /** Of a document that is named before anything else is done in it: letters would choose its tools. */
  newId?: string | undefined
}

/** "Untitled design 2", but not "Untitled poems". */
const UNNAMED = /^Untitled(?: (?:document|sheet|deck|design|artwork|diagram|map|plan))?(?: \d+)?$/

export function TitleField({ title, placeholder, onCommit, newId }: TitleFieldProps) {
  const { text, type, flush, reset } = useSavedText(title, (typed) => {
    const tidy = typed.trim()
    // A document is never without its name.
    if (!tidy || tidy === title) return false
    return onCommit(tidy)
  })
  const field = useRef<HTMLInputElement>(null)
  /** Entered while it had only the name that it came with: whoever presses there writes another one. */
  const isUnnamed = useRef(false)
  /** There is no earlier name that Escape could bring back. */
  const isFirst = useRef(false)
  useEffect(() => {
    if (!newId || !takeJustMade(newId)) return
    field.current?.select()
    isFirst.current = true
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
        onChange={(event) => type(event.target.value)}
        onFocus={() => {
          isUnnamed.current = UNNAMED.test(text)
        }}
        onClick={({ currentTarget }) => {
          if (isUnnamed.current && currentTarget.selectionStart === currentTarget.selectionEnd) currentTarget.select()
          isUnnamed.current = false
        }}
        onBlur={() => {
          isFirst.current = false
          void flush()
        }}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Escape' && !isFirst.current) reset()
          if (event.key === 'Enter' || event.key === 'Escape') event.currentTarget.blur()
        }}
      />
    </span>
  )
}
