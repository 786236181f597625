// The application's menu bar, hidden until the Alt key is pressed and released alone.
import { useEffect, useState } from 'react'
import { chooseFromBar, useAsked } from './asked.ts'
import { MenuList } from './MenuList.tsx'
import styles from './native.module.css'

export default function MenuBar() {
  const menus = useAsked((asked) => asked.menuBar)
  const [shown, setShown] = useState(false)
  const [open, setOpen] = useState<{ index: number; at: { x: number; y: number } } | null>(null)
  const close = () => {
    setShown(false)
    setOpen(null)
  }

  useEffect(() => {
    let alone = false
    const down = (event: globalThis.KeyboardEvent) => {
      alone = event.key === 'Alt' && !event.ctrlKey && !event.shiftKey && !event.metaKey
    }
    const up = (event: globalThis.KeyboardEvent) => {
      if (event.key === 'Alt' && alone) setShown((before) => !before)
      alone = false
    }
    const other = () => {
      alone = false
    }
    addEventListener('keydown', down, true)
    addEventListener('keyup', up, true)
    addEventListener('pointerdown', other, true)
    addEventListener('blur', other)
    return () => {
      removeEventListener('keydown', down, true)
      removeEventListener('keyup', up, true)
      removeEventListener('pointerdown', other, true)
      removeEventListener('blur', other)
    }
  }, [])

  if (!shown) return null
  const unfold = (index: number, button: HTMLElement) => {
    const { left, bottom } = button.getBoundingClientRect()
    setOpen({ index, at: { x: left, y: bottom } })
  }
  const entries = open && menus[open.index]?.entries
  return (
    <>
      <div className={styles.behind} onPointerDown={close} />
      <div role="menubar" tabIndex={-1} className={styles.bar} onKeyDown={(event) => event.key === 'Escape' && close()}>
        {menus.map((menu, index) => (
          <button
            key={menu.label}
            type="button"
            role="menuitem"
            // biome-ignore lint/a11y/noAutofocus: the key that shows the bar also leads into it
            autoFocus={index === 0}
            aria-haspopup="menu"
            aria-expanded={open?.index === index}
            onClick={(event) => unfold(index, event.currentTarget)}
            onPointerEnter={(event) => open && unfold(index, event.currentTarget)}
            onKeyDown={(event) => event.key === 'ArrowDown' && unfold(index, event.currentTarget)}
          >
            {menu.label}
          </button>
        ))}
      </div>
      {open && entries && (
        <MenuList
          key={open.index}
          entries={entries}
          at={open.at}
          choose={(id) => {
            close()
            if (id !== null) void chooseFromBar(id)
          }}
        />
      )}
    </>
  )
}
