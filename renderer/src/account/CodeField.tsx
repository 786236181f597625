// Six boxes for a code that are one field to the keyboard: it takes a pasted code whole and sends itself when it is full.
import { useId, useState } from 'react'
import { join } from '../lib/kit/join.ts'
import styles from './Account.module.css'

const LENGTH = 6
const PLACES = Array.from({ length: LENGTH }, (_, place) => place)

interface CodeFieldProps {
  label?: string
  value: string
  onChange: (code: string) => void
  /** With the whole code. */
  onFull?: (code: string) => void
  error?: string | null
  hint?: React.ReactNode
  autoFocus?: boolean
}

export function CodeField({ label, value, onChange, onFull, error, hint, autoFocus }: CodeFieldProps) {
  const id = useId()
  const [focused, setFocused] = useState(false)
  const change = (typed: string) => {
    const code = typed.replace(/\D/g, '').slice(0, LENGTH)
    onChange(code)
    if (code.length === LENGTH && code !== value) onFull?.(code)
  }
  return (
    <div>
      {label && (
        <label className={styles.label} htmlFor={id}>
          {label}
        </label>
      )}
      <div className={join(styles.boxes, error && styles.wrong)}>
        {PLACES.map((place) => (
          <span key={place} aria-hidden="true" data-at={(focused && place === Math.min(value.length, LENGTH - 1)) || undefined}>
            {value[place]}
          </span>
        ))}
        <input
          id={id}
          // biome-ignore lint/a11y/noAutofocus: it is what the step asks for
          autoFocus={autoFocus}
          aria-label={label ? undefined : 'Code'}
          aria-invalid={error ? true : undefined}
          aria-describedby={error || hint ? `${id}-note` : undefined}
          inputMode="numeric"
          autoComplete="one-time-code"
          value={value}
          onChange={(event) => change(event.target.value)}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
        />
      </div>
      {(error || hint) && (
        <p id={`${id}-note`} className={join(styles.note, error && styles.bad)} role={error ? 'alert' : undefined}>
          {error || hint}
        </p>
      )}
    </div>
  )
}
