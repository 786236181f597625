// The rows and buttons of the sidebar. Each offers by its menu what a press does.
import type { ComponentProps, MouseEvent } from 'react'
import { MENU } from '../../../../shared/commands.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import type { Tone } from '../../lib/kit/tones.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import styles from './NavItems.module.css'

export interface NavItem {
  icon: string
  label: string
  tone?: Tone
  active: boolean
  onClick: () => void
}

export function openNavItemMenu(event: MouseEvent, { label, onClick }: Pick<NavItem, 'label' | 'onClick'>) {
  event.preventDefault()
  openMenu(event, [{ label: MENU.open.label, icon: MENU.open.icon, onClick }], { label })
}

/** A full row with icon and label, and a short count at its end. */
export function NavRow({ badge, active, ...item }: NavItem & { badge?: number }) {
  return (
    <li>
      <Row {...item} current={active} end={badge || undefined} onContextMenu={(event: MouseEvent) => openNavItemMenu(event, item)} />
    </li>
  )
}

/** The same as one square button, for the collapsed sidebar. There only the current place has a colour. */
export function RailIconButton({
  active,
  ...item
}: Omit<NavItem, 'tone'> & Pick<ComponentProps<'button'>, 'draggable' | 'onDragStart' | 'onContextMenu'>) {
  return (
    <IconButton
      onContextMenu={(event) => openNavItemMenu(event, item)}
      {...item}
      className={styles.rail}
      current={active}
      aria-current={active ? 'page' : undefined}
    />
  )
}
