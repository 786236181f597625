// One line that is finished by Enter or by leaving it, and given up by Escape.
import { useEffect, useRef } from 'react'
import { join } from '../../../lib/kit/join.ts'
import styles from './living.module.css'

interface QueryFieldProps {
  value: string
  placeholder: string
  onChange: (text: string) => void
  onCommit: () => void
  onCancel: () => void
}

export function QueryField({ value, placeholder, onChange, onCommit, onCancel }: QueryFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  const isDone = useRef(false)
  useEffect(() => field.current?.select(), [])
  const finish = (run: () => void) => {
    if (isDone.current) return
    isDone.current = true
    run()
  }
  return (
    <input
      ref={field}
      className={join('zv-field', styles.field)}
      value={value}
      placeholder={placeholder}
      aria-label={placeholder}
      onChange={(event) => onChange(event.target.value)}
      onBlur={() => finish(onCommit)}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') finish(onCommit)
        if (event.key === 'Escape') finish(onCancel)
      }}
    />
  )
}
