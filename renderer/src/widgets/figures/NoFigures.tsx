// A card that shows nothing yet. Small enough for the smallest card.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './figures.module.css'

interface NoFiguresProps {
  icon: string
  children: string
  /** What the button says, and does. */
  action: string
  onAction?: () => void
}

export const NoFigures = ({ icon, children, action, onAction }: NoFiguresProps) => (
  <div className={styles.nothing}>
    <h3>
      <SymbolIcon name={icon} size={16} /> No figures yet
    </h3>
    <p>{children}</p>
    {onAction && (
      <Button small onClick={onAction}>
        {action}
      </Button>
    )}
  </div>
)
