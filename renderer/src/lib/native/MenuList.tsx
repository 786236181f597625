// A menu with its further menus, moved through with the pointer or the keys.
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { MenuLine, MenuRow, MenuSurface } from '../kit/Menu.tsx'
import { moveFocus } from '../kit/moveFocus.ts'
import type { MenuEntry } from './asked.ts'
import styles from './native.module.css'

interface Props {
  entries: readonly MenuEntry[]
  /** Where the upper left corner goes when there is room. */
  at: { x: number; y: number }
  choose: (id: string | null) => void
  back?: () => void
}

const rows = ':scope > [role=menuitem]'

export function MenuList({ entries, at, choose, back }: Props) {
  const surface = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState<{ index: number; at: Props['at'] } | null>(null)

  useLayoutEffect(() => {
    const menu = surface.current
    if (!menu) return
    const { width, height } = menu.getBoundingClientRect()
    // Both are measured as drawn, while styles are lengths before the interface's zoom.
    const zoom = width / menu.offsetWidth || 1
    menu.style.left = `${Math.max(4, Math.min(at.x, innerWidth - width - 4)) / zoom}px`
    menu.style.top = `${Math.max(4, Math.min(at.y, innerHeight - height - 4)) / zoom}px`
    menu.focus()
  }, [at])

  const unfold = (index: number, row: HTMLElement) => {
    const { right, top } = row.getBoundingClientRect()
    setOpen({ index, at: { x: right, y: top - 5 } })
  }
  const fold = () => {
    setOpen(null)
    surface.current?.focus()
  }
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    event.stopPropagation()
    if (event.key === 'Escape') choose(null)
    else if (event.key === 'ArrowLeft' && back) back()
    else if (event.key === 'ArrowRight' && document.activeElement?.getAttribute('aria-haspopup'))
      (document.activeElement as HTMLElement).click()
    else if (!/^Arrow(Up|Down)$|^Home$|^End$/.test(event.key) || moveFocus(event, rows)) return
    event.preventDefault()
  }
  const shown = entries.filter((entry) => entry === 'separator' || !('hidden' in entry && entry.hidden))
  const further = open && shown[open.index]

  return (
    <>
      <MenuSurface ref={surface} className={styles.menu} onKeyDown={onKeyDown}>
        {shown.map((entry, index) => {
          const key = `${index}`
          if (entry === 'separator') return <MenuLine key={key} />
          if ('entries' in entry) {
            return (
              <MenuRow
                key={key}
                label={entry.label}
                submenu
                active={open?.index === index}
                onPointerEnter={(event) => unfold(index, event.currentTarget)}
                onClick={(event) => unfold(index, event.currentTarget)}
              />
            )
          }
          return (
            <MenuRow
              key={key}
              label={entry.label}
              disabled={!entry.enabled}
              end={entry.enabled ? entry.shortcut : (entry.hint ?? entry.shortcut)}
              onPointerEnter={() => setOpen(null)}
              onClick={() => choose(entry.id)}
            />
          )
        })}
      </MenuSurface>
      {open && further && further !== 'separator' && 'entries' in further && (
        <MenuList entries={further.entries} at={open.at} choose={choose} back={fold} />
      )}
    </>
  )
}
