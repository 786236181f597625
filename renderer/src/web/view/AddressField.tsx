// Where a site is, and where to go next: an address, a search, a page seen before, or a place in the workspace.
import { type KeyboardEvent, type RefObject, useId, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { HistoryEntry } from '../../../../shared/records/focus.ts'
import { readTypedAddress, type TitledTarget } from '../../../../shared/webAddress/addressIntents.ts'
import { findSearchEngine, searchAddress } from '../../../../shared/webAddress/searchEngines.ts'
import { api } from '../../lib/api/index.ts'
import { MenuRow, MenuSurface } from '../../lib/kit/Menu.tsx'
import { placeBeside, toStyleLength } from '../../lib/kit/place.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { runLauncherAction } from '../../lib/services/launcher.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { isWritingOn } from '../../lib/writingOn.ts'
import styles from './browser.module.css'
import { listSuggestions, type Suggestion } from './suggestions.ts'

interface Props {
  field: RefObject<HTMLInputElement | null>
  address: string
  autoFocus?: boolean
  /** Also to where the site is already: then it comes anew. */
  onGo(to: string): void
}

/** An address, or else the search for it; null when there is nothing to go to. */
export function whereTo(typed: string, engine: string): string | null {
  const text = typed.trim()
  if (!text) return null
  if (/^https?:\/\//i.test(text) && URL.canParse(text)) return new URL(text).href
  return readTypedAddress(text) ?? searchAddress(text, engine)
}

const MOST_OF_HOST = 32

/** The end of a host says whose it is, so that is what stays of a long one. */
export const shortForm = (address: string) =>
  address
    .replace(/^https?:\/\/(www\.)?/i, '')
    .replace(/^[^/?#]+/, (host) => (host.length > MOST_OF_HOST ? `…${host.slice(1 - MOST_OF_HOST)}` : host))
    .replace(/\/$/, '')

/** Pages looked through for what is typed. */
const MOST_REMEMBERED = 500

function findTargets(): TitledTarget[] {
  const desks = useNodeStore.getState().nodes.filter(({ kind, archived }) => kind === 'task' && !archived)
  const documents = useDocumentsStore.getState().list.filter(({ title }) => title.trim())
  return [
    ...desks.map(({ id, title }) => ({ kind: 'desk' as const, id, title })),
    ...documents.map(({ id, title }) => ({ kind: 'document' as const, id, title })),
  ]
}

export function AddressField({ field, address, autoFocus, onGo }: Props) {
  const engine = useWebPanel((state) => state.engine)
  const listId = useId()
  const editing = useRef(false)
  const [typed, setTyped] = useState<string | null>(null)
  const [seen, setSeen] = useState<readonly HistoryEntry[]>([])
  const [isOpen, setOpen] = useState(false)
  const [active, setActive] = useState(-1)
  const text = typed === address ? '' : (typed ?? '')
  const rows = useMemo(
    () => (isOpen ? listSuggestions(text, seen, findTargets()).filter((row) => !('url' in row) || row.url !== address) : []),
    [isOpen, text, seen, address],
  )

  function end() {
    editing.current = false
    setTyped(null)
    setOpen(false)
    setActive(-1)
  }
  function go(to: string | null) {
    end()
    if (to) onGo(to)
  }
  // Leaving the field commits as well: ended first, it goes nowhere twice. Whoever only looked at the address stays where they are.
  function commit(isLeaving: boolean) {
    if (!editing.current) return
    const to = whereTo(typed ?? '', engine)
    if (isLeaving && to === address) end()
    else go(to)
  }
  function choose(row: Suggestion) {
    if (row.kind === 'url' || row.kind === 'page') go(row.url)
    else if (row.kind === 'search') go(searchAddress(row.url, engine))
    else {
      end()
      if (row.kind === 'ask') assistant()?.begin?.(text.trim())
      else runLauncherAction({ kind: 'goto', label: row.target.title, url: row.target.id, target: row.target })
    }
    field.current?.blur()
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const { key } = event
    if (event.nativeEvent.isComposing) return
    if (key === 'ArrowDown' || key === 'ArrowUp') {
      event.preventDefault()
      event.stopPropagation()
      if (!isOpen) return setOpen(true)
      // Before the first row stands what was typed.
      const count = rows.length + 1
      return setActive(((active + 1 + (key === 'ArrowDown' ? 1 : -1) + count) % count) - 1)
    }
    if (key !== 'Enter' && key !== 'Escape') return
    event.stopPropagation()
    const row = rows[active]
    if (key === 'Escape') end()
    else if (row) return choose(row)
    else commit(false)
    event.currentTarget.blur()
  }
  return (
    <>
      <input
        ref={field}
        type="text"
        role="combobox"
        aria-label="Address"
        aria-expanded={rows.length > 0}
        aria-controls={listId}
        aria-activedescendant={active >= 0 ? `${listId}-${active}` : undefined}
        placeholder="Search or enter address"
        autoComplete="off"
        spellCheck={false}
        // biome-ignore lint/a11y/noAutofocus: an empty browser waits for an address
        autoFocus={autoFocus && !isWritingOn()}
        value={typed ?? shortForm(address)}
        onMouseDown={(event) => event.stopPropagation()}
        onPointerDown={(event) => event.stopPropagation()}
        onFocus={({ currentTarget }) => {
          editing.current = true
          setTyped(address)
          currentTarget.value = address
          currentTarget.select()
          // A press puts the caret somewhere after this. What has been typed by then stays.
          requestAnimationFrame(() => currentTarget.value === address && currentTarget.select())
          // Without them the field still works.
          api.history.recent(MOST_REMEMBERED).then(setSeen, () => {})
        }}
        onChange={(event) => {
          setTyped(event.target.value)
          setOpen(true)
          setActive(-1)
        }}
        onBlur={() => commit(true)}
        onKeyDown={onKeyDown}
      />
      {rows.length > 0 && <Suggestions id={listId} field={field} rows={rows} active={active} engine={engine} onChoose={choose} />}
    </>
  )
}

interface ListProps {
  id: string
  field: { current: HTMLInputElement | null }
  rows: readonly Suggestion[]
  active: number
  engine: string
  onChoose(row: Suggestion): void
}

function Suggestions({ id, field, rows, active, engine, onChoose }: ListProps) {
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const [own, beside] = [list.current, field.current?.getBoundingClientRect()]
    if (!own || !beside) return
    own.style.width = `${toStyleLength(Math.max(360, beside.width))}px`
    const at = placeBeside(beside, own.getBoundingClientRect(), 'below', 4)
    own.style.translate = `${toStyleLength(at.left)}px ${toStyleLength(at.top)}px`
  })
  return createPortal(
    <MenuSurface ref={list} id={id} role="listbox" aria-label="Suggestions" className={styles.suggestions}>
      {rows.map((row, index) => (
        <MenuRow
          key={row.kind === 'goto' ? row.target.id : `${row.kind} ${'url' in row ? row.url : ''}`}
          id={`${id}-${index}`}
          role="option"
          aria-selected={index === active}
          active={index === active}
          {...wordsFor(row, engine)}
          // The text keeps the keyboard.
          onPointerDown={(event) => event.preventDefault()}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onChoose(row)}
        />
      ))}
    </MenuSurface>,
    document.body,
  )
}

function wordsFor(row: Suggestion, engine: string): { icon: string; label: string; end?: string } {
  switch (row.kind) {
    case 'url':
      return { icon: 'public', label: shortForm(row.url), end: 'Open' }
    case 'search':
      return { icon: 'search', label: row.url, end: findSearchEngine(engine).label }
    case 'page':
      return { icon: 'history', label: row.title || shortForm(row.url), end: URL.parse(row.url)?.hostname.replace(/^www\./, '') }
    case 'goto':
      return { icon: row.target.kind === 'desk' ? 'desk' : 'description', label: row.target.title, end: 'Go there' }
    case 'ask':
      return { icon: 'auto_awesome', label: 'Ask Ombrix', end: 'Assistant' }
  }
}
