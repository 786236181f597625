// The menus of an editor. They are used without taking the focus, so that the editor keeps its cursor and its selection.
import { useCallback, useEffect, useRef, useState } from 'react'
import { join } from '../../lib/kit/join.ts'
import { keepFocus } from './barState.ts'
import { leaveBar } from './beforeBar.ts'
import { answerMenuKeys } from './menuKeys.ts'
import { type MenuPosition, moveByKey, stepTo } from './menuMoves.ts'
import { withoutLooseLines } from './menuRows.ts'
import styles from './OfficeMenuBar.module.css'
import { OfficeMenuList } from './OfficeMenuList.tsx'
import type { OfficeMenu, OfficeMenuEntry } from './types.ts'

export interface OfficeMenuBarProps {
  menus: readonly OfficeMenu[]
  testid: string
  itemTestid?: string
}

interface Opened {
  id: string
  entries: readonly OfficeMenuEntry[]
  at: MenuPosition
}
const NOWHERE: MenuPosition = { row: -1, inner: null }

export function OfficeMenuBar({ menus, testid, itemTestid = testid }: OfficeMenuBarProps) {
  const bar = useRef<HTMLDivElement>(null)
  const lists = useRef<HTMLDivElement>(null)
  const [opened, setOpened] = useState<Opened | null>(null)
  const latest = useRef({ menus, opened })
  latest.current = { menus, opened }

  const close = useCallback(() => setOpened(null), [])
  const open = useCallback((menu: OfficeMenu | undefined, byKey = false) => {
    if (!menu) return
    const entries = withoutLooseLines(menu.build())
    setOpened({ id: menu.id, entries, at: byKey ? { row: stepTo(entries, -1, 1), inner: null } : NOWHERE })
  }, [])

  useEffect(() => {
    const element = bar.current
    if (element) return answerMenuKeys({ element, menus: () => latest.current.menus, close })
  }, [close])

  const isOpen = opened !== null
  useEffect(() => {
    if (!isOpen) return
    const onPress = (event: PointerEvent) => {
      const target = event.target as Node
      if (!bar.current?.contains(target) && !lists.current?.contains(target)) close()
    }
    const onKey = (event: KeyboardEvent) => {
      const { menus: all, opened: now } = latest.current
      if (!now || event.isComposing || ['Control', 'Meta', 'Alt', 'Shift'].includes(event.key)) return
      // The keys belong to the open menu, wherever the focus is; a shortcut closes it and goes on.
      if (event.ctrlKey || event.metaKey || event.altKey || event.key === 'Tab') return close()
      event.preventDefault()
      event.stopImmediatePropagation()
      const result = moveByKey(event.key, now.entries, now.at)
      if (result.at) setOpened({ ...now, at: result.at })
      else if (!result.side) close()
      if (result.chosen) {
        // As after a press with the mouse, the work has the keyboard.
        if (bar.current?.contains(document.activeElement)) leaveBar(bar.current)
        void result.chosen.run()
      }
      if (result.side) {
        const index = all.findIndex((menu) => menu.id === now.id)
        const next = all[(index + result.side + all.length) % all.length]
        open(next, true)
        if (next && bar.current?.contains(document.activeElement)) {
          bar.current.querySelector<HTMLElement>(`[data-menu="${CSS.escape(next.id)}"]`)?.focus()
        }
      }
    }
    addEventListener('pointerdown', onPress, true)
    addEventListener('keydown', onKey, true)
    addEventListener('blur', close)
    return () => {
      removeEventListener('pointerdown', onPress, true)
      removeEventListener('keydown', onKey, true)
      removeEventListener('blur', close)
    }
  }, [isOpen, close, open])

  const anchor = opened && bar.current?.querySelector<HTMLElement>(`[data-menu="${CSS.escape(opened.id)}"]`)
  return (
    <div ref={bar} role="menubar" aria-label="Menus" className={styles.bar} data-testid={testid}>
      {menus.map((menu) => {
        const here = opened?.id === menu.id
        return (
          <button
            key={menu.id}
            type="button"
            role="menuitem"
            aria-haspopup="menu"
            aria-expanded={here}
            data-menu={menu.id}
            data-testid={`${itemTestid}-${menu.id}`}
            className={join(styles.title, here && styles.open)}
            onMouseDown={keepFocus}
            onClick={(event) => (here ? close() : open(menu, event.detail === 0))}
            onPointerEnter={() => isOpen && !here && open(menu)}
            onKeyDown={(event) => {
              if (isOpen) return
              const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
              if (event.key === 'ArrowDown') open(menu, true)
              else if (step) {
                const titles = [...(bar.current?.querySelectorAll<HTMLElement>('[data-menu]') ?? [])]
                titles[(titles.indexOf(event.currentTarget) + step + titles.length) % titles.length]?.focus()
              } else if (event.key !== 'Escape' || !leaveBar(event.currentTarget)) return
              event.preventDefault()
              event.stopPropagation()
            }}
          >
            {menu.label}
          </button>
        )
      })}
      {opened && anchor && (
        <OfficeMenuList
          key={opened.id}
          listsRef={lists}
          anchor={anchor}
          entries={opened.entries}
          at={opened.at}
          label={menus.find((menu) => menu.id === opened.id)?.label ?? ''}
          testid={`${itemTestid}-${opened.id}-list`}
          onMove={(at) => setOpened((now) => now && { ...now, at })}
          onChoose={(item) => {
            close()
            void item.run()
          }}
        />
      )}
    </div>
  )
}
