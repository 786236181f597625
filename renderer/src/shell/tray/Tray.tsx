// The places opened lately as tabs. Closing a tab deletes nothing.
import { type DragEvent, type KeyboardEvent, type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import { toStyleLength } from '../../lib/kit/place.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { hasDocumentDrag, readDocumentDragPayload, writeDocumentDrag } from '../../lib/services/dragTypes.ts'
import { useDesksNamed } from '../../lib/services/openDesk.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { type OpenTrayEntry, useOpenTrayStore } from './openTray.ts'
import { useEntriesHere } from './otherWorkspaces.ts'
import styles from './Tray.module.css'
import { shownTrayKey } from './trayKeys.ts'
import { useTrayDocument, useTrayLabel } from './trayLabels.ts'
import { sendToDesk, trayMenuItems } from './trayMenu.ts'

/** From here on the names need the room of the buttons that close. */
const CROWDED = 9
/** Of a tab whose name can be read, with the gap beside it. */
const READABLE = 114
/** Of the edges and of the button for the tabs that do not fit. */
const ENDS = 64

export function Tray() {
  const all = useOpenTrayStore((state) => state.entries)
  const current = useViewStore((state) => shownTrayKey(state.view))
  const strip = useRef<HTMLElement>(null)
  const isNamed = useNames(all)
  const entries = useEntriesHere(all, current, isNamed)
  const shown = entries.length > 0
  const most = useRoom(strip, shown)
  useTrashedDocuments(all)
  if (!shown) return null
  const ordered = [...entries.filter((entry) => entry.pinned), ...entries.filter((entry) => !entry.pinned)]
  const { fitting, others } = shareRoom(ordered, most, current)
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => void moveFocus(event, `.${styles.go}`)
  return (
    <nav
      ref={strip}
      className={styles.tray}
      aria-busy={!isNamed}
      data-crowded={fitting.length >= CROWDED || others.length > 0 || undefined}
      aria-label="Open items"
      data-testid="open-tray"
      onKeyDown={onKeyDown}
    >
      {fitting.map((entry) => (
        <Tab key={entry.key} entry={entry} active={entry.key === current} />
      ))}
      {/* Going to one of them closes the panel. */}
      {others.length > 0 && <Others key={current} entries={others} />}
    </nav>
  )
}

/** The current tab is always among those that are shown. */
export function shareRoom(entries: readonly OpenTrayEntry[], most: number, current: string | null) {
  const last = entries.find(({ key }, at) => key === current && at >= most)
  const fitting = last ? [...entries.slice(0, most - 1), last] : entries.slice(0, most)
  return { fitting, others: entries.filter((entry) => !fitting.includes(entry)) }
}

function Others({ entries }: { entries: readonly OpenTrayEntry[] }) {
  const [isOpen, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  return (
    <>
      <button
        ref={button}
        type="button"
        className={join(styles.go, styles.others)}
        aria-label={`+${entries.length} more open items`}
        aria-expanded={isOpen}
        onMouseDown={keepFocus}
        onClick={() => setOpen(!isOpen)}
      >
        +{entries.length}
      </button>
      {isOpen && (
        <Popover anchor={button} side="above" align="end" label="More open items" className={styles.panel} onClose={() => setOpen(false)}>
          {entries.map((entry) => (
            <Tab key={entry.key} entry={entry} active={false} />
          ))}
        </Popover>
      )}
    </>
  )
}

/** Keeps the assistant's button above the tray. Returns how many tabs can be read side by side. */
function useRoom(strip: React.RefObject<HTMLElement | null>, shown: boolean): number {
  const [most, setMost] = useState(Number.POSITIVE_INFINITY)
  useLayoutEffect(() => {
    const own = strip.current
    if (!own || !shown) return
    const { style } = document.documentElement
    const measure = () => {
      const { top, width } = own.getBoundingClientRect()
      if (width) setMost(Math.max(1, Math.floor((toStyleLength(width) - ENDS) / READABLE)))
      const value = `${Math.round(toStyleLength(innerHeight - top) + 14)}px`
      if (style.getPropertyValue('--zv-pill-bottom') !== value) style.setProperty('--zv-pill-bottom', value)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(own)
    addEventListener('resize', measure)
    return () => {
      observer.disconnect()
      removeEventListener('resize', measure)
      style.removeProperty('--zv-pill-bottom')
    }
  }, [strip, shown])
  return most
}

/** At the start the tabs wait for their names, whose widths would push each other aside. */
function useNames(entries: readonly OpenTrayEntry[]): boolean {
  const areDesksNamed = useDesksNamed()
  const areDocumentsNamed = useDocumentNames(entries)
  const [isNamed, setNamed] = useState(false)
  // A tab that opens later hides no others.
  if (!isNamed && areDesksNamed && areDocumentsNamed) setNamed(true)
  return isNamed
}

/** Titles of documents are read when a tab needs one that is not known yet. Returns whether that is done. */
function useDocumentNames(entries: readonly OpenTrayEntry[]): boolean {
  const wanted = entries.filter((entry) => entry.key.startsWith('document:')).map((entry) => entry.key)
  const known = useDocumentsStore((state) => state.list)
  const missing = wanted.filter((key) => !known.some(({ id }) => key === `document:${id}`)).join(' ')
  const [isRead, setRead] = useState(false)
  useEffect(() => {
    if (!missing) return
    useDocumentsStore
      .getState()
      .refresh()
      .catch((error) => console.warn('[tray] documents could not be listed', error))
      .finally(() => setRead(true))
  }, [missing])
  return !missing || isRead
}

/** What lies in the trash is not open any more. */
function useTrashedDocuments(entries: readonly OpenTrayEntry[]) {
  const trashed = useDocumentsStore((state) => state.trashed)
  useEffect(() => {
    const gone = new Set(trashed.map(({ id }) => `document:${id}`))
    for (const { key } of entries) if (gone.has(key)) useOpenTrayStore.getState().close(key)
  }, [entries, trashed])
}

function Tab({ entry, active }: { entry: OpenTrayEntry; active: boolean }) {
  const { key, view, pinned } = entry
  const { label, icon, tone, missing, app } = useTrayLabel(view)
  const { document } = useTrayDocument(view)
  const [target, setTarget] = useState(false)
  // Twelve tabs that all begin with the family's name cannot be told apart.
  const isApplication = view.kind === 'messages' || (view.kind === 'office' && !view.doc)
  const payload = document && { documentId: document.id, docType: document.docType, title: document.title || 'Untitled' }
  const deskId = view.kind === 'task' ? view.taskId : null

  const drop = deskId && {
    onDragOver(event: DragEvent) {
      if (!hasDocumentDrag(event.dataTransfer)) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
      setTarget(true)
    },
    onDragLeave: () => setTarget(false),
    onDrop(event: DragEvent) {
      setTarget(false)
      const dropped = readDocumentDragPayload(event.dataTransfer)
      if (!dropped) return
      event.preventDefault()
      void sendToDesk(dropped, deskId)
    },
  }
  const showMenu = (event: MouseEvent) => {
    event.preventDefault()
    openMenu(event, trayMenuItems(entry, payload), { label })
  }
  const short = isApplication ? label.replace(/^Ombrix(?=[A-Z])/, '') : label
  const tip = missing ? `${label} — no longer there` : payload ? `${label} — drag onto a desk to put it there, or right-click` : label
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons do the same by key; this only takes what is dropped
    <div
      className={join(styles.tab, active && styles.active, target && styles.target, missing && styles.missing)}
      data-testid={`tray-item-${key}`}
      {...drop}
      onContextMenu={showMenu}
      onAuxClick={(event) => event.button === 1 && useOpenTrayStore.getState().close(key)}
    >
      {active && <span className={styles.bar} data-testid={`tray-active-${key}`} />}
      <button
        type="button"
        className={styles.go}
        aria-current={active ? 'page' : undefined}
        aria-label={short === label ? undefined : `${short} (${label})${pinned ? ', pinned' : ''}`}
        data-tip={tip}
        // Of the desk one is on. A document could not be dragged any more.
        onMouseDown={active && !payload ? keepFocus : undefined}
        draggable={Boolean(payload)}
        onDragStart={(event) => payload && writeDocumentDrag(event.dataTransfer, payload)}
        onClick={() => useViewStore.getState().go(view)}
      >
        {pinned && <SymbolIcon name="push_pin" size={12} className={styles.pin} />}
        {app ? <ConnectedAppIcon app={app} size={16} /> : <SymbolIcon name={icon} size={16} style={toneStyle(tone)} />}
        <span className={styles.label}>{short}</span>
        {pinned && <span className="visually-hidden">, pinned</span>}
      </button>
      <button
        type="button"
        className={styles.close}
        aria-label={`Close ${label}`}
        data-tip={`Close ${label} — removes it from here, nothing is deleted`}
        data-testid={`tray-close-${key}`}
        onMouseDown={keepFocus}
        onClick={() => useOpenTrayStore.getState().close(key)}
      >
        <SymbolIcon name="close" size={14} />
      </button>
    </div>
  )
}
