// The open list of a menu bar with its further list. Which row is active is known to the bar, which hears the keys.
import { type RefObject, useEffect, useId, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { join } from '../../lib/kit/join.ts'
import { MenuLine, MenuRow, MenuSurface } from '../../lib/kit/Menu.tsx'
import { toStyleLength } from '../../lib/kit/place.ts'
import { placeSubmenu } from '../../lib/menu/placeMenu.ts'
import { layers } from '../../lib/view/overlay.ts'
import { keepFocus } from './barState.ts'
import { itemsOf, type MenuPosition } from './menuMoves.ts'
import styles from './OfficeMenuBar.module.css'
import type { OfficeMenuEntry, OfficeMenuItem } from './types.ts'

interface OfficeMenuListProps {
  listsRef: RefObject<HTMLDivElement | null>
  anchor: HTMLElement
  entries: readonly OfficeMenuEntry[]
  at: MenuPosition
  label: string
  testid: string
  onMove: (at: MenuPosition) => void
  onChoose: (item: OfficeMenuItem) => void
}

/** How long the pointer may stray over other rows on its way into the further list. */
const STRAY = 140

export function OfficeMenuList({ listsRef, anchor, entries, at, label, testid, onMove, onChoose }: OfficeMenuListProps) {
  const id = useId()
  const list = useRef<HTMLDivElement>(null)
  const further = useRef<HTMLDivElement>(null)
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)
  /** The row that the pointer may only cross. */
  const crossed = useRef(-1)
  const open = entries[at.row]
  const inner = open?.kind === 'submenu' ? itemsOf(open) : null

  useLayoutEffect(() => {
    const own = list.current
    if (!own) return
    const { left, bottom } = anchor.getBoundingClientRect()
    const below = innerHeight - bottom - 8
    // Over its own title it would take the second press of a double click.
    if (below > innerHeight / 2) own.style.maxHeight = `${toStyleLength(below)}px`
    const { width, height } = own.getBoundingClientRect()
    own.style.left = `${toStyleLength(Math.max(4, Math.min(left, innerWidth - width - 4)))}px`
    own.style.top = `${toStyleLength(Math.max(4, Math.min(bottom + 4, innerHeight - height - 4)))}px`
  }, [anchor])

  useLayoutEffect(() => {
    const row = list.current?.querySelector<HTMLElement>(`[data-row="${at.row}"]`)
    row?.scrollIntoView?.({ block: 'nearest' })
    const own = further.current
    if (!own || !row) return
    const place = placeSubmenu(row.getBoundingClientRect(), own.getBoundingClientRect(), { width: innerWidth, height: innerHeight })
    own.style.left = `${toStyleLength(place.left)}px`
    own.style.top = `${toStyleLength(place.top)}px`
  }, [at.row])

  useEffect(() => () => clearTimeout(leaving.current), [])

  const stay = () => {
    clearTimeout(leaving.current)
    crossed.current = -1
  }
  // A list that scrolls under a resting pointer must not move the choice: only a move of the pointer does.
  const moveTo = (row: number) => {
    if (row === crossed.current) return
    stay()
    if (row === at.row) return
    const move = () => {
      crossed.current = -1
      onMove({ row, inner: null })
    }
    if (!inner) return move()
    crossed.current = row
    leaving.current = setTimeout(move, STRAY)
  }
  const rowOf = (entry: OfficeMenuItem, index: number, isInner: boolean) => (
    <MenuRow
      key={`${id}${index}`}
      data-row={isInner ? undefined : index}
      label={
        <>
          {entry.label}
          {entry.hint && <small>{entry.hint}</small>}
        </>
      }
      className={entry.hint ? styles.tall : undefined}
      title={entry.hint}
      {...(!isInner && entry.icon && { icon: entry.icon })}
      {...(entry.active !== undefined && { checked: entry.active })}
      end={entry.shortcut}
      disabled={entry.disabled}
      danger={entry.danger}
      active={isInner ? at.inner === index : at.row === index}
      onPointerMove={() => (isInner ? at.inner !== index && onMove({ ...at, inner: index }) : moveTo(index))}
      onClick={() => onChoose(entry)}
    />
  )
  return createPortal(
    <div ref={listsRef} className={styles.lists} style={{ zIndex: layers.menu }}>
      <MenuSurface ref={list} aria-label={label} className={styles.list} data-testid={testid} onMouseDown={keepFocus}>
        {entries.map((entry, index) => {
          const key = `${id}${index}`
          if (entry.kind === 'sep') return <MenuLine key={key} />
          if (entry.kind === 'item') return rowOf(entry, index, false)
          return (
            <MenuRow
              key={key}
              data-row={index}
              label={entry.label}
              {...(entry.icon && { icon: entry.icon })}
              submenu
              aria-expanded={at.row === index}
              active={at.row === index}
              onPointerMove={() => moveTo(index)}
              onClick={() => onMove({ row: index, inner: null })}
            />
          )
        })}
      </MenuSurface>
      {inner && (
        <MenuSurface
          ref={further}
          aria-label={open?.kind === 'submenu' ? open.label : undefined}
          className={join(styles.list, styles.further)}
          onMouseDown={keepFocus}
          onPointerEnter={stay}
        >
          {inner.map((entry, index) => rowOf(entry, index, true))}
        </MenuSurface>
      )}
    </div>,
    document.body,
  )
}
