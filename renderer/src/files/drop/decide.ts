// What an entry of Files becomes where it is dropped.
import type { FileRef } from '../../../../shared/interchange/fileDrag.ts'
import { MAX_SYNCED_FILE_BYTES } from '../../../../shared/records/file.ts'
import { sizeLabel } from '../store/kinds.ts'

export type FileDropRoute = 'file-widget' | 'drive-widget' | 'office-widget' | 'linked-instance' | 'move' | 'noop' | 'refuse'
export interface FileDrop {
  route: FileDropRoute
  /** The kind of the widget that shows it; for the file of a work widget, that of the widget in it. */
  widgetKind?: string
  /** Why nothing happens. */
  notice?: string
  warning?: string
}
export type FileDropTarget =
  | { to: 'desk' }
  /** `above`: the folders that the target lies in. */
  | { to: 'folder'; folderId: string | null; above: readonly string[]; currentParentId?: string | null }

export function decideFileDrop(ref: FileRef, target: FileDropTarget): FileDrop {
  const { entryId, kind, name, docId, docType, widgetKind, sizeBytes = 0 } = ref
  if (target.to === 'folder') {
    if (kind === 'folder' && (entryId === target.folderId || target.above.includes(entryId)))
      return { route: 'refuse', notice: `“${name}” cannot be moved into itself.` }
    return { route: target.currentParentId !== undefined && target.currentParentId === target.folderId ? 'noop' : 'move' }
  }
  if (kind === 'folder') return { route: 'drive-widget', widgetKind: 'drive' }
  if (kind === 'file') {
    const isLarge = sizeBytes > MAX_SYNCED_FILE_BYTES
    const warning = `“${name}” is larger than ${sizeLabel(MAX_SYNCED_FILE_BYTES)}, so its contents stay on this device.`
    return { route: 'file-widget', widgetKind: 'file', ...(isLarge && { warning }) }
  }
  if (!docId || !docType) return { route: 'refuse', notice: `“${name}” cannot be placed on a desk.` }
  return docType === 'widget' ? { route: 'linked-instance', widgetKind } : { route: 'office-widget', widgetKind: docType }
}
