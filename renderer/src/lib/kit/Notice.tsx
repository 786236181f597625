// The surface of a notice: icon, one sentence, one action, close. Where and how long it shows belongs to the notices.
import type { ReactNode } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { Button } from './Button.tsx'
import { IconButton } from './IconButton.tsx'
import styles from './Notice.module.css'

export interface NoticeProps {
  tone?: 'good' | 'warn' | 'bad' | 'info' | 'quiet'
  icon?: string
  action?: { label: string; icon?: string; run: () => void }
  /** In place of `action`, where there is more than one. */
  actions?: ReactNode
  onClose?: () => void
  children: ReactNode
}

const icons = { good: 'check_circle', warn: 'warning', bad: 'error', info: 'info', quiet: 'info' }

export function Notice({ tone = 'good', icon = icons[tone], action, actions, onClose, children }: NoticeProps) {
  return (
    <div className={styles.notice} role={tone === 'bad' || tone === 'warn' ? 'alert' : 'status'}>
      <SymbolIcon name={icon} size={18} className={styles[tone]} />
      <span className={styles.words}>{children}</span>
      {actions}
      {action && (
        <Button tone="plain" icon={action.icon} onClick={action.run}>
          {action.label}
        </Button>
      )}
      {onClose && <IconButton small icon="close" label="Dismiss" onClick={onClose} />}
    </div>
  )
}
