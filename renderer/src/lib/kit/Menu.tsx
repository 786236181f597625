// What menus are made of. Where a menu opens, and its keys, belong to whoever opens it.
import type { ComponentProps, ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from './join.ts'
import styles from './Menu.module.css'

export function MenuSurface({ className, ...rest }: ComponentProps<'div'>) {
  return <div role="menu" tabIndex={-1} className={join(styles.menu, className)} {...rest} />
}

export interface MenuRowProps extends Omit<ComponentProps<'button'>, 'children'> {
  label: ReactNode
  icon?: string
  /** The shortcut as the platform writes it; for a disabled row the reason. */
  end?: ReactNode
  /** Red, and last in its menu. */
  danger?: boolean
  /** Set for rows that switch something; shows a check while true. */
  checked?: boolean
  /** The row the keys or the pointer are on. */
  active?: boolean
  /** Opens a further menu. */
  submenu?: boolean
}

export function MenuRow({ label, icon, end, danger, checked, active, submenu, disabled, className, onClick, ...rest }: MenuRowProps) {
  return (
    // A disabled row keeps its focus and its reason, so it is no disabled button.
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: a checked row has the role that supports it
    <button
      type="button"
      role={checked === undefined ? 'menuitem' : 'menuitemcheckbox'}
      aria-checked={checked}
      aria-disabled={disabled || undefined}
      aria-haspopup={submenu ? 'menu' : undefined}
      tabIndex={-1}
      className={join(styles.row, active && styles.active, danger && styles.danger, disabled && styles.off, className)}
      onClick={disabled ? undefined : onClick}
      {...rest}
    >
      <SymbolIcon name={checked ? 'check' : (icon ?? '')} size={16} />
      <span className={styles.label}>{label}</span>
      {end && <span className={styles.end}>{end}</span>}
      {submenu && <SymbolIcon name="chevron_right" size={16} className={styles.further} />}
    </button>
  )
}

export const MenuTitle = ({ children }: { children: ReactNode }) => <p className={styles.title}>{children}</p>
export const MenuLine = () => <hr className={styles.line} />
