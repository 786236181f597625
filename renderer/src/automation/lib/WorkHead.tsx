// The head of what is open at the right: its name, which can be written over, and what can be done with it.
import type { ReactNode } from 'react'
import styles from './WorkHead.module.css'

export interface WorkHeadProps {
  label: string
  value: string
  onChange: (value: string) => void
  onLeave: () => unknown
  readOnly?: boolean
  children?: ReactNode
}

export const WorkHead = ({ label, value, onChange, onLeave, readOnly, children }: WorkHeadProps) => (
  <header className={styles.head}>
    <input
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

/** Why something could not be saved or done. */
export const Trouble = ({ children }: { children: ReactNode }) =>
  children ? (
    <p className={styles.trouble} role="alert">
      {children}
    </p>
  ) : null
