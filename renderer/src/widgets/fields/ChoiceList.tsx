// The list that opens from a field: options, records, documents. Arrow keys move in it, a letter finds a row.
import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import styles from './fields.module.css'

export interface ChoiceListProps {
  anchor: RefObject<Element | null>
  label: string
  onClose: () => void
  /** The letter that opened it: the first row that begins with it is the one to choose. */
  typed?: string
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

/** The next row that begins with the letter, after the one with the focus. */
function findRow(list: HTMLElement, letter: string): HTMLElement | undefined {
  const rows = [...list.querySelectorAll<HTMLElement>(ROWS)]
  const at = rows.indexOf(document.activeElement as HTMLElement)
  return [...rows.slice(at + 1), ...rows.slice(0, at + 1)].find((row) => nameOf(row).startsWith(letter.toLowerCase()))
}

export function ChoiceList({ anchor, label, onClose, typed, head, empty, children }: ChoiceListProps) {
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it opens
  useEffect(() => {
    const own = list.current
    if (!own || own.parentElement?.querySelector('input')) return
    const chosen = own.querySelector<HTMLElement>('[aria-checked=true]') ?? own.querySelector<HTMLElement>(ROWS)
    const row = (typed?.trim() && findRow(own, typed)) || chosen
    row?.focus()
  }, [])
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // Somebody who fills a row by typing has chosen with the letter.
    if (event.key === 'Tab' && typed?.trim()) (event.target as HTMLElement).click()
    if (moveFocus(event, ROWS) || event.key.length !== 1 || event.ctrlKey || event.metaKey || event.altKey || event.key === ' ') return
    findRow(event.currentTarget, event.key)?.focus()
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
