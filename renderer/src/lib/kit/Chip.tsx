// A small label with ground and words of one colour.
import type { CSSProperties, ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import styles from './Chip.module.css'
import { join } from './join.ts'

export interface ChipProps {
  tone?: 'accent' | 'good' | 'warn' | 'bad' | 'info'
  /** A colour that is data: a queue, an option, a calendar. */
  tint?: string
  icon?: string
  /** Words alone, without ground. */
  bare?: boolean
  className?: string
  children: ReactNode
}

export function Chip({ tone, tint, icon, bare, className, children }: ChipProps) {
  return (
    <span
      className={join(styles.chip, tone && styles[tone], tint && `tinted ${styles.tinted}`, bare && styles.bare, className)}
      style={tint ? ({ '--tint': tint } as CSSProperties) : undefined}
    >
      {icon && <SymbolIcon name={icon} size={13} />}
      {children}
    </span>
  )
}
