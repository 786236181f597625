// A small round mark on what is shared: by whom, or that the user shares it.
import type { CSSProperties } from 'react'
import type { Node } from '../../../shared/records/node.ts'
import styles from './rooms.module.css'

const SERIES = 8

export interface SharedBadgeProps {
  handle: string
  label?: string
  testId?: string
}

export function SharedBadge({ handle, label = `Shared by ${handle}`, testId }: SharedBadgeProps) {
  const name = handle.trim()
  const series = ([...name].reduce((sum, letter) => (sum * 31 + (letter.codePointAt(0) ?? 0)) % 9973, 7) % SERIES) + 1
  return (
    <span
      role="img"
      aria-label={label}
      data-tip={label}
      data-testid={testId}
      className={`tinted ${styles.badge}`}
      style={{ '--tint': `var(--series-${series})` } as CSSProperties}
    >
      {[...name][0]?.toUpperCase() ?? '?'}
    </span>
  )
}

export function badgeOf({ id, title, sharedRootId, sharedFromHandle }: Node, sharedOut: ReadonlySet<string>) {
  if (sharedRootId) {
    return <SharedBadge handle={sharedFromHandle ?? '?'} label={sharedFromHandle ? `Shared by ${sharedFromHandle}` : 'Shared with you'} />
  }
  if (sharedOut.has(id)) return <SharedBadge handle={title || 'Shared'} label="Shared with others" />
  return sharedFromHandle ? <SharedBadge handle={sharedFromHandle} label={`Copied from ${sharedFromHandle}`} /> : null
}
