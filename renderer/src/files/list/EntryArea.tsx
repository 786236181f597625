// biome-ignore-all lint/a11y/useSemanticElements: a table cannot hold lines that are placed by themselves, or tiles
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid has the focus and names the entry it is on
// A folder's entries as rows or tiles: choosing, opening, naming, dragging and dropping. Only what is near the view is drawn, so a
// folder may hold any number. One listener on the whole serves all entries.
import { useVirtualizer } from '@tanstack/react-virtual'
import {
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type ReactNode,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { FileDragSource } from '../../../../shared/interchange/fileDrag.ts'
import type { FileEntry } from '../../../../shared/records/file.ts'
import { join } from '../../lib/kit/join.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { currentFilesDrag, draggedEntries, setFilesDragChip, setFilesDragData } from '../drag/drag.ts'
import { canDropInFolder, dropInFolder } from '../drop/move.ts'
import styles from './EntryArea.module.css'
import { clickSelection, moveKeyboardSelection, type Selection, typeAhead } from './selection.ts'

const SPRING_MS = 700

export interface EntryAreaProps {
  label: string
  entries: readonly FileEntry[]
  selectedIds: readonly string[]
  selectedId: string | null
  onSelect: (ids: readonly string[], focus: string | null) => void
  onOpen: (entry: FileEntry) => void
  /** At the pointer, or beside the entry when the keyboard asks. */
  onMenu: (at: { x: number; y: number } | Element, entry: FileEntry) => void
  onRename: (entry: FileEntry) => void
  onTrash: (entries: readonly FileEntry[]) => void
  onUp?: () => void
  onPreview?: (entry: FileEntry) => void
  /** By Ctrl or Command with Enter. */
  onAdd?: (entries: readonly FileEntry[]) => void
  source: FileDragSource
  columns?: number
  lineHeight: number
  /** Above the rows; it stays when they scroll. */
  head?: ReactNode
  /** The cells of a row, or the one cell of a tile. */
  draw: (entry: FileEntry, state: { selected: boolean }) => ReactNode
  className?: string
}

/** While the list is scrolled, what is there already stays as it is. */
const Drawn = memo(({ entry, selected, draw }: { entry: FileEntry; selected: boolean; draw: EntryAreaProps['draw'] }) =>
  draw(entry, { selected }),
)

export function EntryArea(props: EntryAreaProps) {
  const { label, entries, selectedIds, selectedId, onSelect, onOpen, onMenu, columns = 1, lineHeight, head, draw, className } = props
  const own = useId()
  const scroller = useRef<HTMLDivElement>(null)
  const anchor = useRef<string | null>(null)
  const typed = useRef({ text: '', time: 0 })
  /** The entry that was chosen here, or has been brought into view. */
  const shownFocus = useRef<string | null>(null)
  const chosen = useMemo(() => new Set(selectedIds), [selectedIds])
  const byId = useMemo(() => new Map(entries.map((entry) => [entry.id, entry])), [entries])
  const visible = useMemo(() => entries.map(({ id }) => id), [entries])
  const { over, springs, leave } = useFolderDrops(byId, onOpen)
  const virtualizer = useVirtualizer({
    count: Math.ceil(entries.length / columns),
    getScrollElement: () => scroller.current,
    estimateSize: () => lineHeight,
    overscan: 6,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: lines of another height are measured anew
  useEffect(() => virtualizer.measure(), [lineHeight, columns])

  const entryOf = (event: { target: EventTarget }) =>
    byId.get((event.target as Element).closest?.<HTMLElement>('[data-entry]')?.dataset.entry ?? '')
  const chosenEntries = () => entries.filter(({ id }) => chosen.has(id))
  /** Thrown away by the keyboard, and where one is then. */
  const thrown = useRef<{ ids: readonly string[]; next: string } | null>(null)
  const choose = ({ ids, focus, anchor: from }: Selection, show = false) => {
    thrown.current = null
    anchor.current = from
    shownFocus.current = focus
    onSelect(ids, focus)
    const at = visible.indexOf(focus ?? '')
    if (show && at >= 0) virtualizer.scrollToIndex(Math.floor(at / columns))
  }
  // What was chosen from elsewhere, as by a search, may lie far below.
  useEffect(() => {
    const at = visible.indexOf(selectedId ?? '')
    if (at < 0 || shownFocus.current === selectedId) return
    shownFocus.current = selectedId
    virtualizer.scrollToIndex(Math.floor(at / columns), { align: 'center' })
  }, [selectedId, visible, columns, virtualizer])
  useEffect(() => {
    const { ids, next } = thrown.current ?? {}
    if (!next || !byId.has(next) || ids?.some((id) => byId.has(id)) || document.activeElement !== scroller.current) return
    choose({ ids: [next], focus: next, anchor: next }, true)
  })
  const trashChosen = () => {
    const kept = visible.filter((id) => !chosen.has(id))
    const last = visible.findLastIndex((id) => chosen.has(id))
    const next = visible[last + 1] ?? kept.at(-1)
    thrown.current = next ? { ids: [...chosen], next } : null
    props.onTrash(chosenEntries())
  }
  const selection = (): Selection => ({ ids: [...selectedIds], focus: selectedId, anchor: anchor.current })

  const onClick = (event: MouseEvent) => {
    if (isEditableTarget(event.target) || (event.target as Element).closest('button, a')) return
    const entry = entryOf(event)
    if (!entry) {
      if ((event.target as Element).closest('[role=grid]')) choose({ ids: [], focus: null, anchor: null })
      return
    }
    const keys = { toggle: event.ctrlKey || event.metaKey, extend: event.shiftKey }
    choose(clickSelection(visible, selection(), entry.id, keys))
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (isEditableTarget(event.target) || event.target !== event.currentTarget) return
    const { key, shiftKey } = event
    const mod = event.ctrlKey || event.metaKey
    const focused = byId.get(selectedId ?? '')
    const move = (step: number) => choose(moveKeyboardSelection(visible, selection(), step, shiftKey), true)
    const run = (): unknown => {
      if (mod && key === 'ArrowDown') return focused && onOpen(focused)
      if (mod && key === 'Enter') return props.onAdd?.(chosenEntries())
      if (mod && key.toLowerCase() === 'a') return choose({ ids: visible, focus: visible[0] ?? null, anchor: visible[0] ?? null })
      if (mod || event.altKey) return false
      if (key === 'ArrowDown') return move(columns)
      if (key === 'ArrowUp') return move(-columns)
      if (key === 'Home') return move(Number.NEGATIVE_INFINITY)
      if (key === 'End') return move(Number.POSITIVE_INFINITY)
      if (columns > 1 && (key === 'ArrowRight' || key === 'ArrowLeft')) return move(key === 'ArrowRight' ? 1 : -1)
      if (key === 'ArrowRight') return focused?.kind === 'folder' && onOpen(focused)
      if (key === 'ArrowLeft' || key === 'Backspace') return props.onUp?.()
      if (key === 'Enter') return focused && onOpen(focused)
      if (key === 'F2') return focused && props.onRename(focused)
      if (key === 'Delete') return chosen.size > 0 && trashChosen()
      if (key === 'ContextMenu' || (key === 'F10' && shiftKey))
        return focused && onMenu(elementOf(focused.id) ?? event.currentTarget, focused)
      if (key === ' ') return focused && props.onPreview?.(focused)
      if (key.length !== 1) return false
      typed.current = typeAhead(typed.current, key, Date.now())
      const found = entries.find(({ name }) => name.toLowerCase().startsWith(typed.current.text))
      return found && choose({ ids: [found.id], focus: found.id, anchor: found.id }, true)
    }
    if (run() === false) return
    event.preventDefault()
    event.stopPropagation()
  }
  const idOf = (id: string) => `${own}${id}`
  const elementOf = (id: string) => document.getElementById(idOf(id))

  const onDragStart = (event: DragEvent) => {
    const entry = entryOf(event)
    if (!entry || isEditableTarget(event.target)) return
    const dragged = draggedEntries(entry, selectedIds, entries)
    if (!chosen.has(entry.id)) choose({ ids: [entry.id], focus: entry.id, anchor: entry.id })
    setFilesDragData(event.dataTransfer, dragged, props.source)
    setFilesDragChip(event.dataTransfer, dragged)
  }

  const lines = virtualizer.getVirtualItems()
  const isDrawn = lines.some(({ index }) => Math.floor(visible.indexOf(selectedId ?? '') / columns) === index)
  const cell = (entry: FileEntry) => {
    const selected = chosen.has(entry.id)
    return {
      id: idOf(entry.id),
      'data-entry': entry.id,
      'aria-selected': selected,
      draggable: true,
      className: join(
        styles.entry,
        selected && styles.selected,
        entry.id === selectedId && styles.focused,
        entry.id === over && styles.over,
      ),
    }
  }
  return (
    <div
      ref={scroller}
      role="grid"
      tabIndex={0}
      aria-label={label}
      aria-multiselectable
      aria-rowcount={Math.ceil(entries.length / columns) + (head ? 1 : 0)}
      aria-activedescendant={selectedId && isDrawn ? idOf(selectedId) : undefined}
      className={join(styles.area, columns > 1 && styles.tiles, className)}
      onClick={onClick}
      onDoubleClick={(event) => {
        const entry = entryOf(event)
        if (entry && !isEditableTarget(event.target)) onOpen(entry)
      }}
      onContextMenu={(event) => {
        const entry = entryOf(event)
        if (!entry || isEditableTarget(event.target)) return
        event.preventDefault()
        if (!chosen.has(entry.id)) choose({ ids: [entry.id], focus: entry.id, anchor: entry.id })
        onMenu({ x: event.clientX, y: event.clientY }, entry)
      }}
      onKeyDown={onKeyDown}
      onDragStart={onDragStart}
      onDragOver={springs}
      onDragLeave={(event) => event.currentTarget.contains(event.relatedTarget as Element | null) || leave()}
      onDrop={(event) => {
        const folder = entryOf(event)
        leave()
        if (folder?.kind !== 'folder' || !dropInFolder(event.dataTransfer, folder.id)) return
        event.preventDefault()
        event.stopPropagation()
      }}
    >
      {head}
      <div role="presentation" className={styles.lines} style={{ height: virtualizer.getTotalSize() }}>
        {lines.map(({ index, start }) => {
          const line = entries.slice(index * columns, (index + 1) * columns)
          const place = { transform: `translateY(${start}px)`, height: lineHeight }
          const [first] = line
          if (columns > 1) {
            return (
              <div
                key={first?.id ?? index}
                role="row"
                aria-rowindex={index + 1}
                className={styles.line}
                style={{ ...place, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
              >
                {line.map((entry) => (
                  <div key={entry.id} role="gridcell" {...cell(entry)}>
                    <Drawn entry={entry} selected={chosen.has(entry.id)} draw={draw} />
                  </div>
                ))}
              </div>
            )
          }
          return (
            first && (
              <div key={first.id} role="row" aria-rowindex={index + (head ? 2 : 1)} style={place} {...cell(first)}>
                <Drawn entry={first} selected={chosen.has(first.id)} draw={draw} />
              </div>
            )
          )
        })}
      </div>
    </div>
  )
}

/** Folders take what is dropped on them, and open when something is held over them for a while. */
function useFolderDrops(byId: ReadonlyMap<string, FileEntry>, open: (entry: FileEntry) => void) {
  const [over, setOver] = useState<string | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const held = useRef<string | null>(null)
  const leave = () => {
    clearTimeout(timer.current)
    held.current = null
    setOver(null)
  }
  useEffect(() => () => clearTimeout(timer.current), [])
  const springs = (event: DragEvent) => {
    const id = (event.target as Element).closest?.<HTMLElement>('[data-entry]')?.dataset.entry ?? ''
    const folder = byId.get(id)
    const isOwn = currentFilesDrag()?.refs.some(({ entryId }) => entryId === id)
    if (folder?.kind !== 'folder' || isOwn || !canDropInFolder(event.dataTransfer)) return held.current && leave()
    event.preventDefault()
    event.stopPropagation()
    event.dataTransfer.dropEffect = currentFilesDrag() ? 'move' : 'copy'
    if (held.current === id) return
    leave()
    held.current = id
    setOver(id)
    timer.current = setTimeout(() => {
      leave()
      open(folder)
    }, SPRING_MS)
  }
  return { over, springs, leave }
}
