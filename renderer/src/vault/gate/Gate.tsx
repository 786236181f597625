// What stands before the vault: its icon, a heading, and a card with fields.
import type { FormEvent, ReactNode } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import styles from './gate.module.css'

interface GateProps {
  title: string
  text?: string
  note?: string
  onSubmit: () => unknown
  children: ReactNode
}

export function Gate({ title, text, note, onSubmit, children }: GateProps) {
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSubmit()
  }
  return (
    <div className={styles.gate}>
      <form onSubmit={submit}>
        <span className={styles.mark}>
          <SymbolIcon name="lock" size={28} />
        </span>
        <h1>{title}</h1>
        {text && <p>{text}</p>}
        <div className={styles.fields}>{children}</div>
        {note && <small>{note}</small>}
      </form>
    </div>
  )
}
