// One of several: tabs change what stands below them, segments change how something looks or works.
import type { KeyboardEvent } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from './join.ts'
import { moveFocus } from './moveFocus.ts'
import styles from './Tabs.module.css'

export interface Option<T extends string> {
  value: T
  label: string
  icon?: string
  /** More than its label says. Only of segments. */
  tip?: string
  disabled?: boolean
}
interface Props<T extends string> {
  value: T
  options: readonly Option<T>[]
  onChange: (value: T) => void
  /** The name of the whole for assistive technology. */
  label: string
  className?: string
}

function chooseByKey(event: KeyboardEvent<HTMLElement>, selector: string) {
  if (moveFocus(event, selector)) (document.activeElement as HTMLElement | null)?.click()
}

/** The Tab key stops at the chosen one, or at the first while none is chosen. */
const reachable = <T extends string>(value: T, options: readonly Option<T>[]) =>
  options.some((option) => option.value === value) ? value : options[0]?.value

export function Tabs<T extends string>({ value, options, onChange, label, className }: Props<T>) {
  return (
    <div role="tablist" aria-label={label} className={join(styles.tabs, className)} onKeyDown={(event) => chooseByKey(event, '[role=tab]')}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          role="tab"
          aria-selected={option.value === value}
          tabIndex={option.value === reachable(value, options) ? 0 : -1}
          disabled={option.disabled}
          className={join(styles.tab, option.value === value && styles.on)}
          onClick={() => onChange(option.value)}
        >
          {option.icon && <SymbolIcon name={option.icon} size={16} />}
          {option.label}
        </button>
      ))}
    </div>
  )
}

/** With `iconsOnly` the labels are tooltips. */
export function Segmented<T extends string>({ value, options, onChange, label, className, iconsOnly }: Props<T> & { iconsOnly?: boolean }) {
  return (
    <div
      role="radiogroup"
      aria-label={label}
      className={join(styles.segments, className)}
      onKeyDown={(event) => chooseByKey(event, '[role=radio]')}
    >
      {options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: a radio input cannot hold an icon
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          aria-label={iconsOnly ? option.label : undefined}
          data-tip={option.tip ?? (iconsOnly ? option.label : undefined)}
          tabIndex={option.value === reachable(value, options) ? 0 : -1}
          disabled={option.disabled}
          className={join(styles.segment, option.value === value && styles.on)}
          onClick={() => onChange(option.value)}
        >
          {option.icon && <SymbolIcon name={option.icon} size={14} />}
          {!iconsOnly && option.label}
        </button>
      ))}
    </div>
  )
}
