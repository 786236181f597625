// The list that opens from a field: options, records, documents. Arrow keys move in it, letters find a row.
import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { join } from '../../lib/kit/join.ts'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import styles from './fields.module.css'

const ROWS = '[role^=menuitem]'

export interface ChoiceListProps {
  anchor: RefObject<Element | null>
  label: string
  onClose: () => void
  /** The letter that opened it: the first row that begins with it is the one to choose. */
  typed?: string
  /** Stands above the rows: a title, a search field. */
  head?: ReactNode
  /** Gets what is typed as soon as no row begins with it. */
  onUnknown?: (text: string) => void
  /** Takes the place of the rows. */
  empty?: ReactNode
  children?: ReactNode
}

interface ChoiceSearchProps {
  label: string
  value: string
  onChange: (text: string) => void
  /** Enter takes the first of what was found. */
  onEnter: () => void
  /** Enter with nothing looked for: whoever is done presses it once more, and means no further one. */
  onLeave?: () => void
  /** Whoever fills a row by typing goes on with the Tab key. */
  onTab?: () => void
}
/** For the head of a long list; arrow down goes on to its rows. */
export const ChoiceSearch = ({ label, value, onChange, onEnter, onLeave, onTab }: ChoiceSearchProps) => (
  <input
    // biome-ignore lint/a11y/noAutofocus: the list was opened to search in it
    autoFocus
    className={join('zv-field', styles.search)}
    placeholder={label}
    aria-label={label}
    value={value}
    onChange={(event) => onChange(event.target.value)}
    onKeyDown={(event) => {
      if (event.key === 'Enter' && !event.nativeEvent.isComposing) {
        // The rows may have the keyboard next, and the same key would press one.
        event.preventDefault()
        if (onLeave && !value.trim()) onLeave()
        else onEnter()
      }
      if (event.key === 'Tab' && !event.shiftKey) onTab?.()
      if (event.key !== 'ArrowDown') return
      event.preventDefault()
      event.currentTarget.parentElement?.querySelector<HTMLElement>(ROWS)?.focus()
    }}
  />
)

/** Under the rows of a list that shows only its beginning. */
export const FurtherChoices = ({ count }: { count: number }) =>
  count > 0 && <p className={styles.empty}>{`${count} more: type to find ${count === 1 ? 'it' : 'them'}.`}</p>

/** Without the character that draws the row's icon. */
const nameOf = (row: HTMLElement) =>
  (row.textContent ?? '')
    .replace(/[\ue000-\uf8ff]/g, '')
    .trim()
    .toLowerCase()
/** The letters of one word come at most this far apart. */
const PAUSE_MS = 1000
/** The row that begins with the text. A single letter leads on to the next such row, after the one with the focus. */
function findRow(list: HTMLElement, text: string): HTMLElement | undefined {
  const rows = [...list.querySelectorAll<HTMLElement>(ROWS)]
  const at = rows.indexOf(document.activeElement as HTMLElement)
  const from = text.length > 1 ? Math.max(at, 0) : at + 1
  return [...rows.slice(from), ...rows.slice(0, from)].find((row) => nameOf(row).startsWith(text.toLowerCase()))
}

export function ChoiceList({ anchor, label, onClose, typed, onUnknown, head, empty, children }: ChoiceListProps) {
  const list = useRef<HTMLDivElement>(null)
  // A cell opens at the first press of a double click: the second one lands anywhere on its editor, and must not close the list.
  const field = useMemo(
    () => ({
      get current() {
        return anchor.current?.closest('[data-cell-editor]') ?? anchor.current
      },
    }),
    [anchor],
  )
  const word = useRef({ text: typed?.trim() ?? '', at: performance.now() })
  // What is typed after a choice is the next name, however soon it comes.
  const endWord = () => {
    word.current.at = Number.NEGATIVE_INFINITY
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: when it opens, and when a field above has given way to its rows
  useEffect(() => {
    const own = list.current
    if (!own || own.parentElement?.querySelector('input')) return endWord
    if (typed?.trim()) word.current.text = typed.trim()
    const chosen = own.querySelector<HTMLElement>('[aria-checked=true]') ?? own.querySelector<HTMLElement>(ROWS)
    // With no such row none is chosen: Enter would take another one.
    const row = typed?.trim() ? (findRow(own, typed.trim()) ?? own) : chosen
    row?.focus()
    return endWord
  }, [!head])
  // A record that was linked leaves the list, and the keyboard with it.
  useLayoutEffect(() => {
    const own = list.current
    if (own && document.activeElement === document.body) (own.parentElement?.querySelector('input') ?? own).focus()
  })
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // Somebody who fills a row by typing has chosen with the letter, if there is such a row.
    const row = event.target as HTMLElement
    const isChosen = row.getAttribute('aria-checked') === 'true'
    const { text: name, at: lastTyped } = word.current
    const isNamed =
      (!!typed?.trim() && !!findRow(event.currentTarget, typed.trim())) ||
      (name !== '' && Number.isFinite(lastTyped) && nameOf(row).startsWith(name.toLowerCase()))
    if (event.key === 'Tab' && isNamed && !isChosen) row.click()
    // Nobody writes a name to take it away.
    if (event.key === 'Enter' && typed?.trim() && isChosen && nameOf(row).startsWith(word.current.text.toLowerCase())) {
      event.preventDefault()
      return onClose()
    }
    if (moveFocus(event, ROWS) || event.key.length !== 1 || event.ctrlKey || event.metaKey || event.altKey) return
    const now = performance.now()
    const begun = now - word.current.at < PAUSE_MS ? word.current.text : ''
    // A blank chooses, unless it belongs to the name that is being typed.
    if (event.key === ' ' && !(begun && findRow(event.currentTarget, `${begun} `))) return
    event.preventDefault()
    const text = begun + event.key
    word.current = { text, at: now }
    const isRepeated = [...text].every((letter) => letter === event.key)
    const found = findRow(event.currentTarget, text) ?? (isRepeated ? findRow(event.currentTarget, event.key) : undefined)
    if (found) found.focus()
    else if (onUnknown) onUnknown(text)
    else event.currentTarget.focus()
  }
  return (
    <Popover anchor={field} onClose={onClose} label={label} layer="menu" className={styles.popover}>
      {head}
      {empty ? (
        <p className={styles.empty}>{empty}</p>
      ) : (
        <div ref={list} role="menu" tabIndex={-1} aria-label={label} className={styles.list} onKeyDown={onKeyDown} onClick={endWord}>
          {children}
        </div>
      )}
    </Popover>
  )
}
