// A small round mark on what is shared: by whom, or that the user shares it.
import type { CSSProperties } from 'react'
import type { Node } from '../../../shared/records/node.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import styles from './rooms.module.css'

const SERIES = 8

export interface SharedBadgeProps {
  handle: string
  label?: string
  testId?: string
}

/**
 * The round mark shows the first character of the trimmed handle in upper case, or a question mark
 * when nothing is left after trimming. The label is both the accessible name and the tooltip, so
 * callers whose mark does not mean "Shared by" must pass their own.
 */
export function SharedBadge({ handle, label = `Shared by ${handle}`, testId }: SharedBadgeProps) {
  const name = handle.trim()
  // The same name gets the same tint on every render: a rolling hash is kept below 9973 at each
  // step and then brought into 1 to 8. For "A" it is 7 * 31 + 65 = 282, 282 % 8 = 2, so series 3.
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

/**
 * Three cases in a fixed order: inside a shared root with a known owner, the owner; inside one
 * without, or when the id is in `sharedOut`, the user's own sharing; otherwise a copy, or no badge
 * at all. The store is read without subscribing, so a later change of the owner shows only when
 * the caller renders again.
 */
export function badgeOf({ id, title, sharedRootId, sharedFromHandle }: Node, sharedOut: ReadonlySet<string>) {
  // What lies in a shared room names its owner there only.
  const owner =
    sharedFromHandle ?? (sharedRootId && useNodeStore.getState().nodes.find((node) => node.id === sharedRootId)?.sharedFromHandle)
  if (sharedRootId && owner) return <SharedBadge handle={owner} />
  if (sharedRootId || sharedOut.has(id)) return <SharedBadge handle={title || 'Shared'} label="Shared with others" />
  return sharedFromHandle ? <SharedBadge handle={sharedFromHandle} label={`Copied from ${sharedFromHandle}`} /> : null
}
