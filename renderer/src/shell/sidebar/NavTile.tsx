// A square button with its icon above a short name, and what is known of the application behind it.
import type { DragEvent, MouseEvent, ReactNode } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import type { AppLiveness, UnreadUnit } from '../../lib/stores/appLiveness.ts'
import styles from './NavTile.module.css'

export interface NavTileProps {
  label: string
  /** What stands below the icon where the heading above already names the family. */
  short?: string
  active: boolean
  onClick: () => void
  onContextMenu?: (event: MouseEvent) => void
  badge?: number
  liveness?: AppLiveness | null
  unit?: UnreadUnit
  /** A quiet second line, such as the organisation. */
  note?: string
  signedOut?: boolean
  hint?: string
  /** Of the work widget it stands for, when tiles can be put before it. */
  kind?: string
  onDragStart?: (event: DragEvent) => void
  children: ReactNode
}

const livenessTips: Record<AppLiveness, string> = {
  live: 'Signed in — counts are arriving live',
  'signed-out': 'Signed out — sign in to this app for live counts',
  asleep: 'Asleep — not being checked right now',
}

export function unreadTip(count: number, unit: UnreadUnit, liveness: AppLiveness | null | undefined): string {
  const one = count === 1
  const base =
    unit === 'messages'
      ? `${count} unread ${one ? 'message' : 'messages'}`
      : unit === 'conversations'
        ? `${count} ${one ? 'conversation' : 'conversations'} with unread`
        : `${count} unread`
  // The application's own messages are always current.
  if (liveness === undefined) return base
  if (liveness === 'live') return `${base} — signed in, checked just now`
  if (liveness === 'signed-out') return `${base} when last seen — signed out, so this is not current`
  return `${base} when last seen — not being checked right now`
}

export function NavTile({
  label,
  short = label,
  active,
  onClick,
  onContextMenu,
  badge = 0,
  liveness,
  unit = 'unknown',
  note,
  signedOut = false,
  hint,
  kind,
  onDragStart,
  children,
}: NavTileProps) {
  const title = note ? `${label} — ${note}` : label
  const unread = badge > 0 ? unreadTip(badge, unit, liveness) : ''
  const signIn = `${note ? `${label} (${note})` : label} was signed out — click to open it and sign in`
  const name = short === label ? title : `${short} (${title})`
  const said = [name, unread, signedOut ? 'Signed out — sign in' : ''].filter(Boolean).join(', ')
  return (
    <li data-kind={kind}>
      <button
        type="button"
        className={join(styles.tile, active && styles.active, onDragStart && styles.draggable)}
        aria-label={said}
        aria-current={active ? 'page' : undefined}
        data-tip={hint ? `${title}\n${hint}` : title}
        draggable={Boolean(onDragStart)}
        onDragStart={onDragStart}
        onClick={onClick}
        onContextMenu={onContextMenu}
      >
        <span className={styles.icon}>
          {children}
          {badge > 0 && (
            <span className={join(styles.badge, liveness === 'live' && styles.live)} data-tip={unread}>
              {badge > 99 ? '99+' : badge}
            </span>
          )}
          {liveness && (
            <span className={join(styles.mark, liveness === 'live' && styles.sun)} data-tip={livenessTips[liveness]}>
              <SymbolIcon name={liveness === 'live' ? 'wb_sunny' : 'bedtime'} size={10} />
            </span>
          )}
          {signedOut && (
            <span className={styles.key}>
              <SymbolIcon name="key" size={10} />
            </span>
          )}
        </span>
        <span className={styles.label}>{short}</span>
        {signedOut ? (
          <span className={join(styles.note, styles.warn)} data-tip={signIn}>
            Signed out — sign in
          </span>
        ) : (
          note && <span className={styles.note}>{note}</span>
        )}
      </button>
    </li>
  )
}

/** `lasting`: the same at every start. */
export const NavTiles = ({ children, className, lasting }: { children: ReactNode; className?: string; lasting?: boolean }) => (
  <ul className={join(styles.tiles, className)} data-lasting={lasting || undefined}>
    {children}
  </ul>
)
