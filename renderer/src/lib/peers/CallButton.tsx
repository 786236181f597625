// The round buttons of calls and meetings. Off is filled, so that a muted microphone is seen without reading.
import type { ComponentProps } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import styles from './peers.module.css'

interface Props extends Omit<ComponentProps<'button'>, 'children'> {
  icon: string
  label: string
  off?: boolean
  on?: boolean
  /** Ends the call: the only red. */
  ends?: boolean
}

export function CallButton({ icon, label, off, on, ends, className, ...rest }: Props) {
  return (
    <button
      type="button"
      aria-label={label}
      data-tip={label}
      className={join(styles.button, off && styles.off, on && styles.on, ends && styles.ends, className)}
      {...rest}
    >
      <SymbolIcon name={icon} size={20} filled />
    </button>
  )
}
