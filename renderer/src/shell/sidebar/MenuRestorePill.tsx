// Brings back a menu that was put away.
import { Button } from '../../lib/kit/Button.tsx'
import styles from './MenuRestorePill.module.css'

export interface MenuRestorePillProps {
  onClick: () => void
  label?: string
  title?: string
}

export const MenuRestorePill = ({ onClick, label = 'Menu', title = 'Show the menu' }: MenuRestorePillProps) => (
  <Button small icon="menu" className={styles.pill} aria-label={title} data-tip={title} onClick={onClick}>
    {label}
  </Button>
)
