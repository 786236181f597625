// The start of a drag out of Files: what the target may read at the drop, what it may know before, and the label at the pointer.
import {
  FILE_DRAG_TYPE,
  type FileDragPayload,
  type FileDragSource,
  fileRefOf,
  parseFileDragPayload,
  writeFileDragPayload,
} from '../../../../shared/interchange/fileDrag.ts'
import type { FileEntry } from '../../../../shared/records/file.ts'
import { writeDocumentDrag } from '../../lib/services/dragTypes.ts'
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import styles from './drag.module.css'

/** The id of an entry that is dragged alone. */
export const FILE_ENTRY_DRAG_TYPE = 'application/x-zv-file-entry'
/** While something is dragged only the names of its types can be read, so one stands for each kind in it. */
const MARKER = `${FILE_DRAG_TYPE}-`

let current: FileDragPayload | null = null
/** What is being dragged out of Files in this window, before the drop reveals it. */
export const currentFilesDrag = (): FileDragPayload | null => current

export const hasFilesDrag = (data: DataTransfer | null): boolean => data?.types.includes(FILE_DRAG_TYPE) ?? false

let forget: (() => void) | null = null

/** Null when there is nothing to drag. */
export function setFilesDragData(data: DataTransfer, entries: readonly FileEntry[], source: FileDragSource): FileDragPayload | null {
  const [first] = entries
  if (!first) return null
  const text = writeFileDragPayload({ source, refs: entries.map(fileRefOf) })
  const only = entries.length === 1 ? first : null
  if (only?.kind === 'doc') writeDocumentDrag(data, { documentId: only.docId, docType: only.docType, title: only.name })
  if (only) data.setData(FILE_ENTRY_DRAG_TYPE, only.id)
  data.setData(FILE_DRAG_TYPE, text)
  for (const kind of new Set(entries.map((entry) => entry.kind))) data.setData(MARKER + kind, '1')
  data.setData('text/plain', entries.map(({ name }) => name).join('\n'))
  data.effectAllowed = 'copyMove'

  const read = parseFileDragPayload(text)
  current = read.ok ? read.payload : null
  useFilesPanelStore.getState().setDragging(true)
  forget?.()
  const { activeElement } = document
  // The window gets no movement of the pointer before the drag has ended, wherever that was.
  const end = (event: Event) => {
    forget?.()
    current = null
    useFilesPanelStore.getState().setDragging(false)
    // What was put down elsewhere is taken back there. What moved within Files is taken back here.
    const isElsewhere = (event as DragEvent).dataTransfer?.dropEffect === 'copy'
    if (isElsewhere && activeElement === document.activeElement) (activeElement as HTMLElement | null)?.blur()
  }
  const wait = setTimeout(() => addEventListener('pointermove', end, true))
  addEventListener('dragend', end, true)
  forget = () => {
    clearTimeout(wait)
    removeEventListener('pointermove', end, true)
    removeEventListener('dragend', end, true)
    forget = null
  }
  return current
}

const labelOf = (entries: readonly FileEntry[]) => (entries.length === 1 ? entries[0]?.name || 'Untitled' : `${entries.length} items`)

export function setFilesDragChip(data: DataTransfer, entries: readonly FileEntry[]) {
  if (!data.setDragImage || !entries.length) return
  const chip = document.createElement('div')
  chip.className = `${styles.chip} ${entries.length > 1 ? styles.pile : ''}`
  chip.textContent = labelOf(entries)
  document.body.append(chip)
  try {
    data.setDragImage(chip, -12, -12)
  } catch {
    // The browser's own picture does.
  }
  setTimeout(() => chip.remove())
}

/** What a drag that began at this entry takes along: the whole selection when the entry belongs to it. */
export function draggedEntries(entry: FileEntry, selectedIds: readonly string[], visible: readonly FileEntry[]): FileEntry[] {
  if (selectedIds.length < 2 || !selectedIds.includes(entry.id)) return [entry]
  const chosen = new Set(selectedIds)
  return visible.filter(({ id }) => chosen.has(id))
}
