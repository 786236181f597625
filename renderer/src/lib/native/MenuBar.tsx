// The application's menu bar, hidden until the Alt key is pressed and released alone.
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { rememberFocus } from '../kit/focusBack.ts'
import { ContextMenuPopup } from '../menu/ContextMenuPopup.tsx'
import { chooseFromBar, useAsked } from './asked.ts'
import { toMenuItems } from './menuItems.ts'
import styles from './native.module.css'

export default function MenuBar() {
  const [shown, setShown] = useState(false)

  useEffect(() => {
    let alone = false
    let held = false
    const down = (event: globalThis.KeyboardEvent) => {
      alone = event.key === 'Alt' && !event.ctrlKey && !event.shiftKey && !event.metaKey
    }
    const up = (event: globalThis.KeyboardEvent) => {
      if (event.key === 'Alt' && alone && !held) setShown((before) => !before)
      alone = false
    }
    // Pressed or released while something is dragged, the key is part of that.
    const other = ({ type }: Event) => {
      alone = false
      held = type === 'pointerdown'
    }
    const pointer = ['pointerdown', 'pointerup', 'pointercancel']
    addEventListener('keydown', down, true)
    addEventListener('keyup', up, true)
    for (const name of pointer) addEventListener(name, other, true)
    addEventListener('blur', other)
    return () => {
      removeEventListener('keydown', down, true)
      removeEventListener('keyup', up, true)
      for (const name of pointer) removeEventListener(name, other, true)
      removeEventListener('blur', other)
    }
  }, [])

  return shown && <Bar close={() => setShown(false)} />
}

function Bar({ close }: { close: () => void }) {
  const menus = useAsked((asked) => asked.menuBar)
  const bar = useRef<HTMLDivElement>(null)
  const [at, setAt] = useState(0)
  const [open, setOpen] = useState(false)
  const [giveBack] = useState(rememberFocus)

  // Before the chosen entry runs: it acts on whatever has the focus.
  useLayoutEffect(() => giveBack, [giveBack])
  useLayoutEffect(() => {
    if (!open) bar.current?.querySelectorAll('button')[at]?.focus()
  }, [at, open])

  const step = (by: number) => setAt((now) => (now + by + menus.length) % menus.length)
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'ArrowRight') step(1)
    else if (event.key === 'ArrowLeft') step(-1)
    else if (event.key === 'ArrowDown') setOpen(true)
    else if (event.key === 'Escape' || event.key === 'Tab') close()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  const menu = menus[at]
  const below = bar.current?.querySelectorAll('button')[at]?.getBoundingClientRect()

  return (
    <>
      <div className={styles.behind} onPointerDown={close} />
      <div ref={bar} role="menubar" aria-label="Application menu" tabIndex={-1} className={styles.bar} onKeyDown={onKeyDown}>
        {menus.map((menu, index) => (
          <button
            key={menu.label}
            type="button"
            role="menuitem"
            tabIndex={index === at ? 0 : -1}
            aria-haspopup="menu"
            aria-expanded={open && index === at}
            onClick={() => {
              setAt(index)
              setOpen(true)
            }}
            onPointerEnter={() => open && setAt(index)}
          >
            {menu.label}
          </button>
        ))}
      </div>
      {open && menu && below && (
        <ContextMenuPopup
          key={at}
          x={below.left}
          y={below.bottom + 2}
          label={menu.label}
          items={toMenuItems(menu.entries, (id) => {
            close()
            setTimeout(() => void chooseFromBar(id))
          })}
          onClose={() => setOpen(false)}
          onSide={step}
        />
      )}
    </>
  )
}
