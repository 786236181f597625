// One figure with its name, and how it has changed.
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import { type Accent, accentStyle } from './accents.ts'
import styles from './MetricTile.module.css'
import { Sparkline } from './Sparkline.tsx'

export interface MetricTileProps {
  icon: string
  label: string
  value: string | number
  tone?: Accent
  delta?: { dir: 'up' | 'down' | 'flat'; text: string }
  hint?: string
  /** How it went, small in the corner. */
  sparkline?: readonly number[]
  /** In one line, where the figure only goes along with the work. */
  small?: boolean
}

export function MetricTile({ icon, label, value, tone, delta, hint, sparkline = [], small }: MetricTileProps) {
  return (
    <div className={join(styles.tile, small && styles.small)}>
      <div className={styles.top}>
        <span className={styles.chip} style={accentStyle(tone)}>
          <SymbolIcon name={icon} size={17} />
        </span>
        {delta && (
          <span className={styles[delta.dir]}>
            {delta.dir !== 'flat' && <SymbolIcon name={`trending_${delta.dir}`} size={13} />}
            {delta.text}
          </span>
        )}
      </div>
      <b>{value}</b>
      <span>{label}</span>
      {hint && <small>{hint}</small>}
      {sparkline.length > 1 && (
        <span className={styles.line}>
          <Sparkline points={sparkline} width={56} height={20} tone={tone} />
        </span>
      )}
    </div>
  )
}
