// The list that opens from a field: options, records, documents. Arrow keys move in it, a letter finds a row.
import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import styles from './fields.module.css'

export interface ChoiceListProps {
  anchor: RefObject<Element | null>
  label: string
  onClose: () => void
  /** Stands above the rows: a title, a search field. */
  head?: ReactNode
  /** Takes the place of the rows. */
  empty?: ReactNode
  children?: ReactNode
}

/** Without the character that draws the row's icon. */
const nameOf = (row: HTMLElement) =>
  (row.textContent ?? '')
    .replace(/[\ue000-\uf8ff]/g, '')
    .trim()
    .toLowerCase()
const ROWS = '[role^=menuitem]'

export function ChoiceList({ anchor, label, onClose, head, empty, children }: ChoiceListProps) {
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const own = list.current
    if (own?.parentElement?.querySelector('input')) return
    const row = own?.querySelector<HTMLElement>('[aria-checked=true]') ?? own?.querySelector<HTMLElement>(ROWS)
    row?.focus()
  }, [])
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (moveFocus(event, ROWS) || event.key.length !== 1 || event.ctrlKey || event.metaKey || event.altKey || event.key === ' ') return
    const rows = [...event.currentTarget.querySelectorAll<HTMLElement>(ROWS)]
    const at = rows.indexOf(document.activeElement as HTMLElement)
    const starts = (row: HTMLElement) => nameOf(row).startsWith(event.key.toLowerCase())
    ;[...rows.slice(at + 1), ...rows.slice(0, at + 1)].find(starts)?.focus()
  }
  return (
    <Popover anchor={anchor} onClose={onClose} label={label} layer="menu" className={styles.popover}>
      {head}
      {empty ? (
        <p className={styles.empty}>{empty}</p>
      ) : (
        <div ref={list} role="menu" tabIndex={-1} aria-label={label} className={styles.list} onKeyDown={onKeyDown}>
          {children}
        </div>
      )}
    </Popover>
  )
}
