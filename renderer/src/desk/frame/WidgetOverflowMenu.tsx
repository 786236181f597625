// The "More actions" menu in the header of a widget.
import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { MenuRow, MenuSurface } from '../../lib/kit/Menu.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import styles from './WidgetOverflowMenu.module.css'

export interface OverflowItem {
  id: string
  label: string
  ariaLabel?: string
  title?: string
  icon: string
  iconFilled?: boolean
  onSelect: () => void
  testId?: string
}

interface Props {
  widgetId: string
  items: readonly OverflowItem[]
  trigger: RefObject<HTMLButtonElement | null>
}

export function WidgetOverflowMenu({ widgetId, items, trigger }: Props) {
  const [open, setOpen] = useState(false)
  const menu = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!open) return
    menu.current?.querySelector<HTMLElement>('[role=menuitem]')?.focus()
    const close = () => setOpen(false)
    addEventListener('resize', close)
    addEventListener('scroll', close, true)
    addEventListener('wheel', close, { capture: true, passive: true })
    return () => {
      removeEventListener('resize', close)
      removeEventListener('scroll', close, true)
      removeEventListener('wheel', close, true)
    }
  }, [open])

  const onKeyDown = (event: KeyboardEvent) => {
    const rows = [...(menu.current?.querySelectorAll<HTMLElement>('[role=menuitem]') ?? [])]
    const at = rows.indexOf(document.activeElement as HTMLElement)
    const to = { ArrowDown: (at + 1) % rows.length, ArrowUp: (at - 1 + rows.length) % rows.length, Home: 0, End: rows.length - 1 }[
      event.key
    ]
    if (event.key === 'Tab') setOpen(false)
    if (to === undefined) return
    event.preventDefault()
    event.stopPropagation()
    rows[to]?.focus()
  }
  return (
    <>
      <IconButton
        ref={trigger}
        small
        iconSize={14}
        icon="more_horiz"
        label="More actions"
        aria-haspopup="menu"
        aria-expanded={open}
        className="widget-nodrag"
        data-testid={`widget-overflow-${widgetId}`}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <Popover anchor={trigger} align="end" layer="menu" onClose={() => setOpen(false)} className={styles.bare}>
          <MenuSurface
            ref={menu}
            aria-label="More work widget actions"
            className={styles.menu}
            data-testid={`widget-overflow-menu-${widgetId}`}
            onKeyDown={onKeyDown}
          >
            {items.map(({ id, label, ariaLabel, title, icon, onSelect, testId }) => (
              <MenuRow
                key={id}
                label={label}
                aria-label={ariaLabel}
                title={title}
                icon={icon}
                danger={id === 'remove'}
                data-action={id}
                data-testid={testId}
                onClick={() => {
                  setOpen(false)
                  onSelect()
                }}
              />
            ))}
          </MenuSurface>
        </Popover>
      )}
    </>
  )
}
