// The frame of a card that shows a piece of the workspace live, and what stands in it while there is nothing to show.
import type { ReactNode } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './live.module.css'

/** A press inside belongs to what is shown there, not to the card. */
export const LiveCard = ({ children }: { children: ReactNode }) => (
  <section className={styles.card} data-live-card>
    {children}
  </section>
)

interface Props {
  icon: string
  title: string
  hint?: string
  /** Offered only where the card can be pointed at something else. */
  action?: string
  onChoose?: () => unknown
}

export const EmbedEmptyState = ({ icon, title, hint, action, onChoose }: Props) => (
  <LiveCard>
    <div className={styles.empty}>
      <SymbolIcon name={icon} size={24} />
      <b>{title}</b>
      {hint && <p>{hint}</p>}
      {action && onChoose && (
        <Button small onClick={onChoose}>
          {action}
        </Button>
      )}
    </div>
  </LiveCard>
)

export const EmbedLoading = () => <EmbedEmptyState icon="hourglass_empty" title="Loading…" />
