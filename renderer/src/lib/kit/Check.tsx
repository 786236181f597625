// Choices: square checks for options, round ones for tasks, switches for what takes effect at once.
import type { ComponentProps, ReactNode } from 'react'
import styles from './Check.module.css'
import { join } from './join.ts'

interface Choice extends Omit<ComponentProps<'input'>, 'type' | 'checked' | 'onChange' | 'children'> {
  checked: boolean
  onChange: (checked: boolean) => void
  /** Words beside it; without them it needs an `aria-label`. */
  label?: ReactNode
}

function Labelled({ label, className, children }: { label: ReactNode; className?: string; children: ReactNode }) {
  if (!label) return children
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is in children
    <label className={join(styles.labelled, className)}>
      {children}
      <span>{label}</span>
    </label>
  )
}

export function Check({ label, round, onChange, className, ...rest }: Choice & { round?: boolean }) {
  return (
    <Labelled label={label} className={className}>
      <input
        type="checkbox"
        className={join(styles.check, round && styles.round, !label && className)}
        {...rest}
        onChange={(event) => onChange(event.target.checked)}
      />
    </Labelled>
  )
}

export function Radio({ label, onChange, className, ...rest }: Choice) {
  return (
    <Labelled label={label} className={className}>
      <input
        type="radio"
        className={join(styles.check, styles.round, styles.radio, !label && className)}
        {...rest}
        onChange={(event) => onChange(event.target.checked)}
      />
    </Labelled>
  )
}

export function Switch({ label, onChange, className, ...rest }: Choice) {
  return (
    <Labelled label={label} className={className}>
      <input
        type="checkbox"
        role="switch"
        aria-checked={rest.checked}
        className={join(styles.switch, !label && className)}
        {...rest}
        onChange={(event) => onChange(event.target.checked)}
      />
    </Labelled>
  )
}
