// How much something has changed since it was last looked at. What is current says nothing unless asked to.
import type { HealthState } from '../../../../../shared/records/event.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { join } from '../../../lib/kit/join.ts'
import styles from './health.module.css'

const STATES: Readonly<Record<HealthState, { label: string; icon: string }>> = {
  changed: { label: 'Changed', icon: 'fiber_manual_record' },
  'attention-required': { label: 'Needs attention', icon: 'priority_high' },
  'decision-risk': { label: 'Decision risk', icon: 'gpp_maybe' },
  current: { label: 'Current', icon: 'check_circle' },
}

interface Props {
  state: HealthState
  count?: number
  title?: string
  showCurrent?: boolean
}

export function HealthBadge({ state, count = 0, title, showCurrent }: Props) {
  const { label, icon } = STATES[state]
  if (state === 'current' && !showCurrent) return null
  return (
    <span role="status" className={join(styles.badge, styles[state])} data-tip={title ?? (state === 'current' ? 'Up to date' : label)}>
      <SymbolIcon name={icon} size={12} filled />
      {label}
      {count > 0 && <b>{count}</b>}
    </span>
  )
}
