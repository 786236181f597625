// One line of a list that opens something: icon in its tone, label, and something short at the end.
import type { ComponentProps, ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from './join.ts'
import styles from './Row.module.css'
import { type Tone, toneStyle } from './tones.ts'

export interface RowProps extends Omit<ComponentProps<'button'>, 'children'> {
  label: ReactNode
  icon?: string
  tone?: Tone
  /** In place of an icon, such as an avatar. */
  lead?: ReactNode
  end?: ReactNode
  /** A second, quieter line. */
  detail?: ReactNode
  /** Where the user is. */
  current?: boolean
}

export function Row({ label, icon, tone, lead, end, detail, current, className, ...rest }: RowProps) {
  return (
    <button
      type="button"
      aria-current={current ? 'page' : undefined}
      className={join(styles.row, current && styles.current, detail ? styles.tall : undefined, className)}
      {...rest}
    >
      {lead}
      {icon && <SymbolIcon name={icon} size={18} style={current ? undefined : toneStyle(tone)} />}
      <span className={styles.words}>
        <span className={styles.label}>{label}</span>
        {detail && <span className={styles.detail}>{detail}</span>}
      </span>
      {end !== undefined && end !== null && <span className={styles.end}>{end}</span>}
    </button>
  )
}
