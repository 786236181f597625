// The one menu of the window: opens at a point, is used with the pointer, the keys or a screen reader, and gives the focus back.
import { type KeyboardEvent, type RefObject, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { EntityIcon } from '../catalogue/EntityIcon.tsx'
import { rememberFocus } from '../kit/focusBack.ts'
import { join } from '../kit/join.ts'
import { MenuLine, MenuRow, MenuSurface } from '../kit/Menu.tsx'
import { toStyleLength } from '../kit/place.ts'
import { useCommandPalette } from '../services/commandPalette.ts'
import { layers } from '../view/overlay.ts'
import styles from './ContextMenuPopup.module.css'
import type { ContextMenuItem, MenuAction } from './items.ts'
import { placeMenu, placeSubmenu, type Rect } from './placeMenu.ts'

export interface ContextMenuPopupProps {
  /** A point of the window, as pointer events give it. */
  x: number
  y: number
  items: readonly ContextMenuItem[]
  onClose: () => void
  testid?: string
  /** What a screen reader calls the menu. */
  label?: string
  /** For the menus of a bar: the arrow keys that lead out of this one to its neighbours. */
  onSide?: (step: 1 | -1) => void
}

/** Only one menu is open at a time: the next one puts it away. */
let closeOpen: (() => void) | null = null

export function ContextMenuPopup({ x, y, items, onClose, testid, label, onSide }: ContextMenuPopupProps) {
  const whole = useRef<HTMLDivElement>(null)
  const close = useRef(onClose)
  close.current = onClose
  // Before anything of the menu exists: its first list takes the focus as soon as it is there.
  const [giveBack] = useState(rememberFocus)

  useLayoutEffect(() => {
    const own = () => close.current()
    closeOpen?.()
    closeOpen = own
    const outside = (event: PointerEvent) => {
      if (event.button !== 2 && !whole.current?.contains(event.target as Node)) own()
    }
    // The press that opened the menu may still be on its way.
    const timer = setTimeout(() => {
      addEventListener('pointerdown', outside, true)
      // A press inside a web page on the desk reaches this window only as a loss of focus.
      addEventListener('blur', own)
    }, 50)
    // It would lie over the palette.
    const stopListening = useCommandPalette.subscribe(({ open }) => open && own())
    return () => {
      clearTimeout(timer)
      stopListening()
      removeEventListener('pointerdown', outside, true)
      removeEventListener('blur', own)
      if (closeOpen === own) closeOpen = null
      // What the chosen row opened may have taken the focus already.
      const at = document.activeElement
      if (!at || at === document.body || whole.current?.contains(at)) giveBack()
    }
  }, [giveBack])

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the browser's own menu away
    <div
      ref={whole}
      className={styles.whole}
      style={{ zIndex: layers.menu }}
      data-context-menu=""
      data-floating-menu=""
      onContextMenu={(event) => {
        event.preventDefault()
        event.stopPropagation()
      }}
    >
      <Level
        items={items}
        at={{ x, y }}
        whole={whole}
        close={() => close.current()}
        testid={testid}
        label={label}
        onSide={onSide}
        takesFocus
      />
    </div>,
    document.body,
  )
}

interface LevelProps {
  items: readonly ContextMenuItem[]
  /** A point for the first menu, the row it belongs to for a further one. */
  at: { x: number; y: number } | HTMLElement
  whole: RefObject<HTMLDivElement | null>
  close: () => void
  takesFocus: boolean
  /** Closes this further menu and goes back to the one before it. */
  back?: () => void
  onPointerEnter?: () => void
  onPointerLeave?: () => void
  testid?: string
  label?: string
  onSide?: (step: 1 | -1) => void
}

const isRow = (item: ContextMenuItem | null | undefined): item is MenuAction => !!item && !item.separator
const isLive = (item: ContextMenuItem | undefined): item is MenuAction => isRow(item) && !item.disabled

function Level({ items, at, whole, close, takesFocus, back, onPointerEnter, onPointerLeave, testid, label, onSide }: LevelProps) {
  const id = useId()
  const surface = useRef<HTMLDivElement>(null)
  const [active, setActive] = useState(-1)
  const [open, setOpen] = useState<{ index: number; row: HTMLElement; byKey: boolean } | null>(null)
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)
  const typed = useRef({ text: '', timer: undefined as ReturnType<typeof setTimeout> | undefined })

  const { x, y } = at instanceof HTMLElement ? { x: 0, y: 0 } : at
  const row = at instanceof HTMLElement ? at : null
  useLayoutEffect(() => {
    const menu = surface.current
    if (!menu) return
    const size = menu.getBoundingClientRect()
    const room = { width: innerWidth, height: innerHeight }
    const place = row ? placeSubmenu(row.getBoundingClientRect(), size, room) : placeMenu({ x, y }, size, room, obstacles(whole.current))
    menu.style.left = `${toStyleLength(place.left)}px`
    menu.style.top = `${toStyleLength(place.top)}px`
  }, [x, y, row, whole])

  useLayoutEffect(() => {
    if (takesFocus) surface.current?.focus({ preventScroll: true })
  }, [takesFocus])

  useEffect(() => {
    const typing = typed.current
    return () => {
      clearTimeout(leaving.current)
      clearTimeout(typing.timer)
    }
  }, [])

  const rowOf = (index: number) => document.getElementById(`${id}${index}`)
  const activate = (index: number) => {
    setActive(index)
    rowOf(index)?.scrollIntoView({ block: 'nearest' })
  }
  const unfold = (index: number, byKey: boolean) => {
    const element = rowOf(index)
    clearTimeout(leaving.current)
    if (element) setOpen({ index, row: element, byKey })
  }
  const foldSoon = () => {
    clearTimeout(leaving.current)
    leaving.current = setTimeout(() => setOpen(null), 140)
  }
  const run = (index: number, byKey: boolean) => {
    const item = items[index]
    if (!isLive(item)) return
    if (item.children) return unfold(index, byKey)
    close()
    item.onClick?.()
  }
  const step = (by: 1 | -1) => {
    const live = items.flatMap((item, index) => (isLive(item) ? [index] : []))
    if (!live.length) return
    const now = live.indexOf(active)
    activate(live[now < 0 ? (by > 0 ? 0 : live.length - 1) : (now + by + live.length) % live.length] ?? -1)
  }
  const search = (key: string) => {
    const typing = typed.current
    clearTimeout(typing.timer)
    typing.text += key.toLowerCase()
    typing.timer = setTimeout(() => {
      typing.text = ''
    }, 600)
    // A letter that stands beside a row leads there, whatever else begins with it.
    const keyed = items.findIndex((item) => isLive(item) && item.shortcut?.toLowerCase() === typing.text)
    const found = keyed < 0 ? items.findIndex((item) => isLive(item) && item.label.toLowerCase().startsWith(typing.text)) : keyed
    if (found >= 0) activate(found)
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const { key } = event
    const item = items[active]
    if (key === 'ArrowDown') step(1)
    else if (key === 'ArrowUp') step(-1)
    else if (key === 'ArrowRight') isLive(item) && item.children ? unfold(active, true) : onSide?.(1)
    else if (key === 'ArrowLeft') back ? back() : onSide?.(-1)
    else if (key === 'Escape') close()
    else if (key === 'Enter' || key === ' ') run(active, true)
    else if (key === 'Tab') close()
    else if (key === 'Home' || key === 'End') {
      const live = items.findLastIndex(isLive)
      activate(key === 'End' ? live : items.findIndex(isLive))
    } else if ([...key].length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey) search(key)
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  const further = open && items[open.index]
  const bare = !items.some((item) => isRow(item) && (item.icon || item.entity || item.checked !== undefined))
  return (
    <>
      <MenuSurface
        ref={surface}
        className={join(styles.menu, bare && styles.bare)}
        aria-label={label}
        aria-activedescendant={active >= 0 ? `${id}${active}` : undefined}
        data-testid={testid}
        onKeyDown={onKeyDown}
        // The keys stay with the menu when a row is pressed.
        onMouseDown={(event) => event.preventDefault()}
        onPointerEnter={onPointerEnter}
        onPointerLeave={onPointerLeave}
      >
        {items.map((item, index) => {
          const key = `${id}${index}`
          if (!isRow(item)) return <MenuLine key={key} />
          const submenu = !!item.children
          return (
            <MenuRow
              key={key}
              id={key}
              label={item.label}
              icon={item.icon}
              picture={item.entity && <EntityIcon kind={item.entity.kind} id={item.entity.id} size={16} fallback={item.icon} />}
              hint={item.disabled ? item.hint : undefined}
              end={item.shortcut}
              checked={item.checked}
              danger={item.danger}
              disabled={item.disabled}
              submenu={submenu}
              active={active === index}
              aria-expanded={submenu ? open?.index === index : undefined}
              data-testid={item.testid}
              // A list that scrolls under a resting pointer must not move the choice.
              onPointerMove={() => {
                setActive(item.disabled ? -1 : index)
                if (submenu && !item.disabled && open?.index !== index) unfold(index, false)
              }}
              onPointerEnter={submenu ? () => open?.index === index && clearTimeout(leaving.current) : undefined}
              onPointerLeave={submenu ? foldSoon : undefined}
              onClick={() => run(index, false)}
            />
          )
        })}
      </MenuSurface>
      {open && isRow(further) && further.children && (
        <Level
          key={open.index}
          items={further.children}
          at={open.row}
          whole={whole}
          close={close}
          onSide={onSide}
          takesFocus={open.byKey}
          label={further.label}
          back={() => {
            setOpen(null)
            surface.current?.focus({ preventScroll: true })
          }}
          // It lies beside this menu, not within it: whoever is there has left none of those before it.
          onPointerEnter={() => {
            clearTimeout(leaving.current)
            onPointerEnter?.()
          }}
          onPointerLeave={() => {
            foldSoon()
            onPointerLeave?.()
          }}
        />
      )}
    </>
  )
}

/** The other things that float above the desk. */
function obstacles(own: HTMLElement | null): Rect[] {
  return [...document.querySelectorAll('[data-floating-menu], [data-floating-panel]')].flatMap((element) => {
    if (own?.contains(element)) return []
    const { left, top, width, height } = element.getBoundingClientRect()
    return width && height ? [{ left, top, width, height }] : []
  })
}
