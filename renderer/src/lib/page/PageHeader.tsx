// The head of a page: its title or a greeting, one quiet line, and what can be done at the right.
import type { ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import styles from './PageHeader.module.css'

export interface PageHeaderProps {
  title: string
  /** Takes the place of the title, which then moves to the second line. */
  greeting?: string
  subtitle?: string
  actions?: ReactNode
}

export function PageHeader({ title, greeting, subtitle, actions }: PageHeaderProps) {
  const second = subtitle ?? (greeting ? title : undefined)
  return (
    <header className={styles.header}>
      <div className={styles.words}>
        <h1>
          {greeting ?? title}
          {greeting && (
            // Drawn, since not every system has a font with this sign.
            <span className={styles.wave}>
              <span> 👋</span>
              <SymbolIcon name="waving_hand" size={20} />
            </span>
          )}
        </h1>
        {second && <p>{second}</p>}
      </div>
      {actions && <div className={styles.actions}>{actions}</div>}
    </header>
  )
}
