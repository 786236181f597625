// Fields that save what is typed by themselves, and show what is stored whenever that changes.
import { useEffect, useId, useState } from 'react'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { TextField } from '../../lib/kit/Field.tsx'
import { selectKept } from '../../lib/kit/keptWords.ts'
import { useSavedText } from '../../lib/savedText.ts'

interface TextProps {
  label?: string
  name?: string
  placeholder?: string
  value: string | null
  /** It was just made, and is named next. */
  isNew?: boolean
  onSave(value: string | null): void
}
export function SavedText({ label, name, placeholder, value, isNew, onSave }: TextProps) {
  const { text, type, flush } = useSavedText(value ?? '', (typed) => {
    const next = typed.trim() || null
    if (next !== (value || null)) onSave(next)
  })
  return (
    <TextField
      {...{ label, placeholder }}
      ref={isNew ? selectKept : undefined}
      autoFocus={isNew}
      aria-label={name}
      value={text}
      onChange={type}
      onBlur={() => void flush()}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
    />
  )
}

/** Takes a comma as well as a point: a place on the map has no thousands. */
function readNumber(text: string): number | null {
  const value = Number(text.trim().replace(',', '.'))
  return text.trim() && Number.isFinite(value) ? value : null
}

interface NumberProps extends Omit<TextProps, 'value' | 'isNew' | 'onSave'> {
  value: number | null
  onSave(value: number | null): void
}
export function SavedNumber({ label, name, placeholder, value, onSave }: NumberProps) {
  const stored = value === null ? '' : String(value)
  const [text, setText] = useState(stored)
  useEffect(() => setText(stored), [stored])
  const save = () => {
    const next = readNumber(text)
    // What is no number takes nothing away.
    if (text.trim() && next === null) setText(stored)
    else if (next !== value) onSave(next)
  }
  useUnmountFlush(useId(), save)
  return (
    <TextField
      {...{ label, placeholder }}
      inputMode="decimal"
      aria-label={name}
      value={text}
      onChange={setText}
      onBlur={save}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
    />
  )
}
