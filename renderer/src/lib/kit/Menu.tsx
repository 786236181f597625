// What menus are made of. Where a menu opens, and its keys, belong to whoever opens it.
import type { ComponentProps, ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from './join.ts'
import { spacedKeys } from './keyNames.ts'
import styles from './Menu.module.css'

export function MenuSurface({ className, ...rest }: ComponentProps<'div'>) {
  return <div role="menu" tabIndex={-1} className={join(styles.menu, className)} {...rest} />
}

export interface MenuRowProps extends Omit<ComponentProps<'button'>, 'children'> {
  label: ReactNode
  icon?: string
  /** Drawn in place of the icon. */
  picture?: ReactNode
  /** The shortcut as the platform writes it; for a disabled row the reason. */
  end?: ReactNode
  /** Why the row is disabled: in place of the shortcut while it is short, else on a line of its own. */
  hint?: string
  /** Red, and last in its menu. */
  danger?: boolean
  /** Set for rows that switch something; shows a check while true. */
  checked?: boolean
  /** The row the keys or the pointer are on. */
  active?: boolean
  /** Opens a further menu. */
  submenu?: boolean
}

const SHORT_HINT = 26

export function MenuRow(row: MenuRowProps) {
  const { label, icon, picture, end, hint, danger, checked, active, submenu, disabled, className, onClick, ...rest } = row
  const below = hint && hint.length > SHORT_HINT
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
      className={join(
        styles.row,
        active && styles.active,
        danger && styles.danger,
        disabled && styles.off,
        below && styles.tall,
        className,
      )}
      title={hint}
      onClick={disabled ? undefined : onClick}
      {...rest}
    >
      {(!checked && picture) || <SymbolIcon name={checked ? 'check' : (icon ?? '')} size={16} />}
      <span className={styles.label}>
        {label}
        {below && <small>{hint}</small>}
      </span>
      {(end || hint) && <span className={styles.end}>{hint && !below ? hint : spacedKeys(end)}</span>}
      {submenu && <SymbolIcon name="chevron_right" size={16} className={styles.further} />}
    </button>
  )
}

export const MenuTitle = ({ children }: { children: ReactNode }) => <p className={styles.title}>{children}</p>
export const MenuLine = () => <hr className={styles.line} />
