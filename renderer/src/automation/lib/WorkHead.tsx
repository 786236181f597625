// The head of what is open at the right: its name, which can be written over, and what can be done with it.
import { type ReactNode, useEffect, useRef } from 'react'
import styles from './WorkHead.module.css'

/** "New patient" is a name that somebody wrote. */
const GIVEN_NAMES = new Set(['New form', 'New flow', 'New app', 'New report'])

export interface WorkHeadProps {
  label: string
  value: string
  onChange: (value: string) => void
  onLeave: () => unknown
  readOnly?: boolean
  children?: ReactNode
}

export function WorkHead({ label, value, onChange, onLeave, readOnly, children }: WorkHeadProps) {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // What was just made is named next: typing takes the place of the name it came with.
    if (!field.current || !GIVEN_NAMES.has(field.current.value)) return
    field.current.focus({ preventScroll: true })
    field.current.select()
  }, [])
  return (
    <header className={styles.head}>
      <input
        ref={field}
        type="text"
        aria-label={label}
        placeholder={label}
        value={value}
        readOnly={readOnly}
        onChange={(event) => onChange(event.target.value)}
        onBlur={() => void onLeave()}
        onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      />
      {children}
    </header>
  )
}

/** Why something could not be saved or done. */
export const Trouble = ({ children }: { children: ReactNode }) =>
  children ? (
    <p className={styles.trouble} role="alert">
      {children}
    </p>
  ) : null
