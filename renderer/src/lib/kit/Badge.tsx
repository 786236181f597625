// A count at the corner of an icon. Filled it counts only what waits for the user; there is none for zero.
import styles from './Badge.module.css'
import { join } from './join.ts'

export function Badge({ count, look = 'filled' }: { count: number; look?: 'filled' | 'calm' | 'soft' }) {
  if (count <= 0) return null
  return <span className={join(styles.badge, count > 99 && styles.wide, styles[look])}>{count > 99 ? '99+' : count}</span>
}
