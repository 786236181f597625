// The state of an item as a pill. A press offers the other states and the way to close it.
import { type CSSProperties, useRef } from 'react'
import type { WorkItemState } from '../../../shared/workItems/states.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { join } from '../lib/kit/join.ts'
import { openMenu } from '../lib/menu/openMenu.ts'
import { workItemStateLabel, workItemStatusColors } from './itemContext.ts'
import styles from './WorkItemStatusPicker.module.css'

const STATUS_ROWS: readonly { state: WorkItemState; icon: string }[] = [
  { state: 'open', icon: 'radio_button_unchecked' },
  { state: 'in_progress', icon: 'pending' },
  { state: 'waiting', icon: 'hourglass_empty' },
  { state: 'blocked', icon: 'block' },
]

export interface WorkItemStatusPickerProps {
  state: string | null
  /** From `closeActionFor`. */
  closeChoice: { state: WorkItemState; label: string }
  onPick: (state: WorkItemState) => void
  disabled?: boolean
}

export function WorkItemStatusPicker({ state, closeChoice, onPick, disabled }: WorkItemStatusPickerProps) {
  const pill = useRef<HTMLButtonElement>(null)
  const current = state || 'open'
  const label = current === closeChoice.state ? closeChoice.label : workItemStateLabel(current)
  const open = () => {
    const rows = [...STATUS_ROWS.map((row) => ({ ...row, label: workItemStateLabel(row.state) })), { ...closeChoice, icon: 'check_circle' }]
    if (pill.current)
      openMenu(
        pill.current,
        rows.map((row) => ({ label: row.label, icon: row.icon, checked: row.state === current, onClick: () => onPick(row.state) })),
        { label: 'Status', testid: 'work-item-status-menu' },
      )
  }
  return (
    <button
      ref={pill}
      type="button"
      className={join('tinted', styles.pill)}
      style={{ '--tint': workItemStatusColors(current).fg } as CSSProperties}
      disabled={disabled}
      data-tip={disabled ? undefined : 'Change status'}
      aria-haspopup="menu"
      aria-label={`Status: ${label}`}
      onClick={(event) => {
        event.stopPropagation()
        open()
      }}
    >
      <i />
      {label}
      {!disabled && <SymbolIcon name="expand_more" size={14} />}
    </button>
  )
}
