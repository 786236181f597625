// One line of a list or tree, of whatever element the list needs.
import { type CSSProperties, createElement, type ElementType, type ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import styles from './ListRow.module.css'

export interface ListRowProps {
  as?: ElementType
  icon?: string
  /** How deep in a tree. */
  depth?: number
  active?: boolean
  title?: ReactNode
  trailing?: ReactNode
  onClick?: () => void
  className?: string
  style?: CSSProperties
  children?: ReactNode
}

export function ListRow({ as = 'div', icon, depth = 0, active, title, trailing, onClick, className, style, children }: ListRowProps) {
  return createElement(
    as,
    {
      onClick,
      className: join(styles.row, active && styles.active, onClick && styles.pressable, className),
      style: depth > 0 ? { paddingLeft: depth * 14 + 8, ...style } : style,
      ...(as === 'button' && { type: 'button' }),
      ...(active && { 'aria-current': true }),
    },
    icon && <SymbolIcon name={icon} size={16} className={styles.icon} />,
    title !== undefined && <span className={styles.title}>{title}</span>,
    children,
    trailing && <span className={styles.trailing}>{trailing}</span>,
  )
}
