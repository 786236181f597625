// Where nothing is yet: what it is, one sentence, and one button when there is something to do.
import type { ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import styles from './EmptyState.module.css'
import { join } from './join.ts'

export interface EmptyStateProps {
  icon: string
  title: ReactNode
  children?: ReactNode
  action?: ReactNode
  className?: string
}

export function EmptyState({ icon, title, children, action, className }: EmptyStateProps) {
  return (
    <div className={join(styles.empty, className)}>
      <span className={styles.mark}>
        <SymbolIcon name={icon} size={28} />
      </span>
      <h2>{title}</h2>
      {children && <p>{children}</p>}
      {action && <div className={styles.action}>{action}</div>}
    </div>
  )
}
