// The frame of every card of a dashboard.
import type { ReactNode } from 'react'
import { Card, type CardProps } from '../../lib/kit/Card.tsx'
import { join } from '../../lib/kit/join.ts'
import styles from './HomeCard.module.css'

export interface HomeCardProps extends Omit<CardProps, 'more'> {
  count?: number
  /** One quiet thing at the right of the title. */
  action?: { label: string; tip?: string; run: () => unknown }
  trailing?: ReactNode
}

export function HomeCard({ count = 0, action, trailing, className, children, ...card }: HomeCardProps) {
  const more = (action || trailing || count > 0) && (
    <>
      {count > 0 && <span className={styles.count}>{count}</span>}
      {trailing}
      {action && (
        <button type="button" className={styles.action} data-tip={action.tip} onClick={action.run}>
          {action.label}
        </button>
      )}
    </>
  )
  return (
    <Card className={join(styles.card, className)} more={more} {...card}>
      <div className={styles.body}>{children}</div>
    </Card>
  )
}

/** What a card says while it has nothing to show. */
export const Empty = ({ children, testid }: { children: ReactNode; testid?: string }) => (
  <p className={styles.empty} data-testid={testid}>
    {children}
  </p>
)
