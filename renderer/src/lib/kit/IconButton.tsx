// A button that shows only its icon. Its label is the tooltip and the name for assistive technology.
import type { ComponentProps, ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import styles from './IconButton.module.css'
import { join } from './join.ts'
import { spacedKeys } from './keyNames.ts'

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: string
  label: string
  /** The shortcut as the platform writes it: "Ctrl O". */
  keys?: string
  /** Pressed in: for buttons that switch something on and off. */
  on?: boolean
  /** Where the user is. */
  current?: boolean
  /** 24 pixels, for headers of widgets and rows. */
  small?: boolean
  round?: boolean
  iconSize?: number
  filled?: boolean
  /** A `Badge` at its corner. */
  badge?: ReactNode
}

export function IconButton({
  icon,
  label,
  keys,
  on,
  current,
  small,
  round,
  iconSize = small ? 16 : 18,
  filled,
  badge,
  className,
  ...rest
}: IconButtonProps) {
  const name = keys ? `${label} (${spacedKeys(keys)})` : label
  return (
    <button
      type="button"
      aria-label={name}
      aria-pressed={on}
      aria-current={current || undefined}
      data-tip={name}
      className={join(styles.button, small && styles.small, round && styles.round, on && styles.on, current && styles.current, className)}
      {...rest}
    >
      <SymbolIcon name={icon} size={iconSize} filled={filled} />
      {badge}
    </button>
  )
}
