// Controls that belong together, switched off as one.
import { type ReactNode, useContext, useMemo } from 'react'
import styles from './Bar.module.css'
import { BarGroupState, barTooltip, RibbonReadOnly } from './barState.ts'
import { READ_ONLY_REASON } from './commands.ts'

export interface BarGroupProps {
  label?: string
  testid?: string
  semantic?: string
  readOnlySafe?: boolean
  children: ReactNode
}

export function BarGroup({ label, testid, semantic, readOnlySafe, children }: BarGroupProps) {
  const disabled = useContext(RibbonReadOnly) && !readOnlySafe
  const state = useMemo(() => ({ disabled, label, ...(disabled && { reason: READ_ONLY_REASON }) }), [disabled, label])
  return (
    <fieldset
      role={label ? 'group' : 'presentation'}
      aria-label={label}
      disabled={disabled}
      className={styles.group}
      data-bar-kind="custom"
      data-bar-semantic={semantic}
      data-read-only-safe={readOnlySafe ? 'true' : undefined}
      data-testid={testid}
      data-tip={disabled && label ? barTooltip(label, undefined, READ_ONLY_REASON) : undefined}
    >
      <BarGroupState value={state}>{children}</BarGroupState>
    </fieldset>
  )
}
