// How far something has come, as a bar. Without a value it says that work is going on.
import styles from './Progress.module.css'

export interface ProgressProps {
  /** From 0 to 1. */
  value?: number
  label: string
  tone?: 'accent' | 'good' | 'warn' | 'bad'
}

export function Progress({ value, label, tone = 'accent' }: ProgressProps) {
  const part = value === undefined ? undefined : Math.min(1, Math.max(0, value))
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={part === undefined ? undefined : Math.round(part * 100)}
      className={styles.track}
    >
      <span
        className={`${styles.bar} ${styles[tone]} ${part === undefined ? styles.going : ''}`}
        style={{ transform: `scaleX(${part ?? 1})` }}
      />
    </div>
  )
}
