// What a condition compares with, while it is typed.
import { useEffect, useRef, useState } from 'react'
import { readNumber, writeNumber } from '../../../../shared/cellValues.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'

const PAUSE = 250
const region = regionOf()

interface TypedValueProps {
  type: 'text' | 'number'
  value: unknown
  /** Null for a field that is empty, or holds no number where one is wanted. */
  onChange: (value: string | number | null) => void
}

/** The rows follow when the writer pauses: a table of thousands is not sorted out anew for every letter. */
export function TypedValue({ type, value, onChange }: TypedValueProps) {
  const isNumber = type === 'number'
  const [text, setText] = useState(typeof value === 'number' ? writeNumber(value, region) : String(value ?? ''))
  const stored = useRef(text)
  const save = useRef(() => {})
  save.current = () => {
    if (text === stored.current) return
    stored.current = text
    onChange(isNumber ? readNumber(text, region) : text)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each letter starts the pause anew
  useEffect(() => {
    const timer = setTimeout(() => save.current(), PAUSE)
    return () => clearTimeout(timer)
  }, [text])
  useEffect(() => () => save.current(), [])
  return (
    <input
      inputMode={isNumber ? 'decimal' : 'text'}
      className="zv-field"
      aria-label="Value"
      aria-invalid={(isNumber && text.trim() !== '' && readNumber(text, region) === null) || undefined}
      placeholder="Value"
      value={text}
      onChange={(event) => setText(event.target.value)}
      onBlur={() => save.current()}
      onKeyDown={(event) => event.key === 'Enter' && save.current()}
    />
  )
}
