// The line over the rows of a group: opens and closes it.
import { type CSSProperties, useMemo } from 'react'
import { filledRows } from '../../../../../shared/cells/filledRows.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import type { RowGroup } from '../types.ts'
import styles from './filters.module.css'

interface GroupHeaderProps {
  group: RowGroup
  isCollapsed: boolean
  onToggle: () => void
}
export function GroupHeader({ group: { label, colour, rows }, isCollapsed, onToggle }: GroupHeaderProps) {
  const count = useMemo(() => filledRows(rows, []).length, [rows])
  return (
    <button type="button" className={styles.group} aria-expanded={!isCollapsed} onClick={onToggle}>
      <SymbolIcon name={isCollapsed ? 'chevron_right' : 'expand_more'} size={16} />
      {colour && <i className={`tinted ${styles.dot}`} style={{ '--tint': colour } as CSSProperties} />}
      <span title={label}>{label}</span>
      <small>{count}</small>
    </button>
  )
}
