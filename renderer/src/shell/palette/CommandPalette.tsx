// Type to do: run a command of the open editor, jump to any place, or search everything.
import { type KeyboardEvent, useEffect, useId, useMemo, useRef, useState } from 'react'
import { shortcutLabel } from '../../../../shared/commands.ts'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { api } from '../../lib/api/index.ts'
import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Kbd } from '../../lib/kit/Kbd.tsx'
import { openPanels, pressEscapeIn } from '../../lib/kit/lostFocus.ts'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import {
  closeCommandPalette,
  endTypingAhead,
  enterAhead,
  isEntered,
  type PaletteRow,
  takeEntered,
  useCommandPalette,
  useEditorCommandStore,
} from '../../lib/services/commandPalette.ts'
import { useComposerPaste } from '../../lib/services/composerPaste.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { layers } from '../../lib/view/overlay.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './CommandPalette.module.css'
import { companionCommands } from './commands.ts'
import { buildPaletteRows, entityOfRow, fitsWords, indexNodes } from './rows.ts'

export interface CommandPaletteProps {
  onOpenBodyDouble: (() => unknown) | null
  onOpenSmartStack: (() => unknown) | null
  canSmartStack: boolean
}

const WAIT = 160
const LEAST = 2

export function CommandPalette(props: CommandPaletteProps) {
  const { open, opening } = useCommandPalette()
  return open && <Opened key={opening} {...props} />
}

function Opened({ onOpenBodyDouble, onOpenSmartStack, canSmartStack }: CommandPaletteProps) {
  const [query, setQuery] = useState(() => useCommandPalette.getState().text)
  const [chosen, setChosen] = useState(0)
  const [entered, setEntered] = useState(false)
  const [dialogsBelow] = useState(openPanels)
  const run = (row: PaletteRow | undefined) => void runOver(dialogsBelow, row)
  const { scope, commands } = useEditorCommandStore()
  const nodes = useNodeStore((state) => state.nodes)
  const hasDesk = useNodeStore((state) => state.activeTaskId !== null)
  const places = useMemo(() => indexNodes(nodes), [nodes])
  const counts = useTwinCounts(places.twins)
  const { hits, isSearching } = useSearch(query.trim())
  const paste = useComposerPaste()
  const listId = useId()
  const companions = useMemo(
    () => companionCommands(onOpenBodyDouble, canSmartStack ? onOpenSmartStack : null),
    [onOpenBodyDouble, onOpenSmartStack, canSmartStack],
  )
  const rows = useMemo(
    () => buildPaletteRows({ query, places, counts, scope, editorCommands: commands, companions, hasDesk, hits }),
    [query, places, counts, scope, commands, companions, hasDesk, hits],
  )
  useEffect(() => {
    // The first time it may be shown long after it was begun, and letters came meanwhile.
    setQuery(useCommandPalette.getState().text)
    if (isEntered()) setEntered(true)
    else endTypingAhead()
  }, [])
  const at = Math.max(0, Math.min(chosen, rows.length - 1))
  if (at !== chosen) setChosen(at)
  const row = rows[at]
  // What stands there may have been found for fewer letters, or be a guess.
  const isAwaited = isSearching && at === 0 && !(row && fitsWords(row, query))
  useEffect(() => {
    if (!entered || isAwaited) return
    setEntered(false)
    const giveOn = takeEntered()
    run(row)
    giveOn()
  })

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'ArrowDown') setChosen(Math.max(0, Math.min(at + 1, rows.length - 1)))
    else if (event.key === 'ArrowUp') setChosen(Math.max(at - 1, 0))
    else if (event.key === 'Enter' && (event.ctrlKey || event.metaKey) && query.trim()) captureTyped(query.trim())
    else if (event.key === 'Enter' && isAwaited) {
      enterAhead()
      setEntered(true)
    } else if (event.key === 'Enter') run(row)
    else return
    event.preventDefault()
  }
  const drives = scope !== '' && commands.length > 0
  const noun = scope.toLowerCase()
  return (
    <ModalDialog
      onClose={closeCommandPalette}
      label="Command palette"
      // Its key works in dialogs too, and it would open below the higher ones.
      z={layers.overlay}
      className={styles.card}
      testId="command-palette"
    >
      <div className={styles.line}>
        <SymbolIcon name="search" size={18} />
        {drives && (
          <span className={styles.scope} data-tip={`Commands here drive the active ${noun}`}>
            <SymbolIcon name="bolt" size={14} />
            {scope}
          </span>
        )}
        <input
          value={query}
          role="combobox"
          aria-expanded
          aria-controls={listId}
          aria-activedescendant={rows.length ? `${listId}-${at}` : undefined}
          aria-label="Search or run a command"
          spellCheck={false}
          autoComplete="off"
          placeholder={drives ? `Command the ${noun}, or search everything…` : 'Search everything — tasks, notes, docs, files, actions…'}
          onChange={(event) => {
            setQuery(event.target.value)
            setChosen(0)
          }}
          onKeyDown={onKeyDown}
          onPaste={paste.onPaste}
        />
        <Kbd>Esc</Kbd>
      </div>
      <div id={listId} role="listbox" aria-label="Results" className={styles.list}>
        {rows.map((row, index) => (
          <Row
            key={row.id}
            id={`${listId}-${index}`}
            row={row}
            isChosen={index === at}
            onPoint={() => setChosen(index)}
            onRun={() => run(row)}
          />
        ))}
        {!rows.length && (
          <p className={styles.none}>Nothing matches "{query}". Try a folder name, task name, or "body double", "calendar", "vault".</p>
        )}
      </div>
      {query.trim() !== '' && (
        <Button tone="plain" icon="lightbulb" className={styles.capture} onClick={() => captureTyped(query.trim())}>
          <span>Capture “{query.trim()}”</span>
          <Kbd>{shortcutLabel(['mod', 'enter'], api.platform)}</Kbd>
        </Button>
      )}
      <div className={styles.foot}>
        <Kbd>↑↓</Kbd> navigate · <Kbd>↵</Kbd> run
        <span role="status">
          {rows.length} {rows.length === 1 ? 'result' : 'results'}
        </span>
      </div>
    </ModalDialog>
  )
}

/** Whoever goes elsewhere from a dialog has left it: it would lie over the next screen, whose text has the keys. */
async function runOver(dialogs: readonly HTMLElement[], row: PaletteRow | undefined) {
  const { view } = useViewStore.getState()
  await row?.run()
  if (useViewStore.getState().view === view) return
  for (const dialog of dialogs.toReversed()) if (dialog.isConnected && !dialog.hasAttribute('data-beside-work')) pressEscapeIn(dialog)
}

/** What was typed to find something was a thought. */
function captureTyped(text: string) {
  closeCommandPalette()
  useCaptureConsoleStore.getState().openConsole(text)
}

interface RowProps {
  id: string
  row: PaletteRow
  isChosen: boolean
  onPoint: () => void
  onRun: () => void
}

function Row({ id, row, isChosen, onPoint, onRun }: RowProps) {
  const element = useRef<HTMLDivElement>(null)
  const entity = entityOfRow(row)
  useEffect(() => {
    if (isChosen) element.current?.scrollIntoView?.({ block: 'nearest' })
  }, [isChosen])
  return (
    // The keys belong to the text field, which names the chosen row to assistive technology.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      ref={element}
      id={id}
      role="option"
      tabIndex={-1}
      aria-selected={isChosen}
      className={styles.row}
      // A list that changes under a resting pointer must not move the choice.
      onMouseMove={isChosen ? undefined : onPoint}
      onMouseDown={(event) => event.preventDefault()}
      onClick={onRun}
    >
      <span className={styles.icon} style={toneStyle(row.tone)}>
        {entity ? <EntityIcon {...entity} size={18} fallback={row.icon} /> : <SymbolIcon name={row.icon} size={14} />}
      </span>
      <span className={styles.words}>
        <b>{row.label}</b>
        {row.hint && <small>{row.hint}</small>}
      </span>
      {row.shortcut && <Kbd>{row.shortcut}</Kbd>}
      {isChosen && <Kbd>↵</Kbd>}
    </div>
  )
}

const NONE: SearchHit[] = []

/** What the core finds, once the typing has paused. A failed search leaves what was found before. */
function useSearch(words: string): { hits: SearchHit[]; isSearching: boolean } {
  const [hits, setHits] = useState(NONE)
  const [answered, setAnswered] = useState('')
  useEffect(() => {
    if (words.length < LEAST) return setHits(NONE)
    let isCurrent = true
    const timer = setTimeout(async () => {
      const found = await api.search.query(words).catch(() => null)
      if (isCurrent && found) setHits(found)
      if (isCurrent) setAnswered(words)
    }, WAIT)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [words])
  return { hits, isSearching: words.length >= LEAST && answered !== words }
}

/** Desks with the same name are told apart by how much stands on them. */
function useTwinCounts(twins: readonly string[]): Readonly<Record<string, number>> {
  const [counts, setCounts] = useState<Record<string, number>>({})
  useEffect(() => {
    if (!twins.length) return setCounts((before) => (Object.keys(before).length ? {} : before))
    let isCurrent = true
    api.widgets.countsByTask([...twins]).then(
      (answer) => isCurrent && setCounts(answer),
      () => {},
    )
    return () => {
      isCurrent = false
    }
  }, [twins])
  return counts
}
