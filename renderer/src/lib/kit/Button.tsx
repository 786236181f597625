// Buttons with words. At most one "primary" in a view; "danger" only inside the question that confirms.
import type { ComponentProps } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import styles from './Button.module.css'
import { join } from './join.ts'

export type ButtonTone = 'normal' | 'primary' | 'plain' | 'soft' | 'danger'

export interface ButtonProps extends ComponentProps<'button'> {
  tone?: ButtonTone
  /** An icon before the words. */
  icon?: string
  iconEnd?: string
  small?: boolean
}

export function Button({ tone = 'normal', icon, iconEnd, small, className, children, ...rest }: ButtonProps) {
  return (
    <button type="button" className={join(styles.button, styles[tone], small && styles.small, className)} {...rest}>
      {icon && <SymbolIcon name={icon} size={16} />}
      {children}
      {iconEnd && <SymbolIcon name={iconEnd} size={14} />}
    </button>
  )
}
