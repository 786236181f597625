// What a link shows, read from the workspace at the moment it is made. Private widgets leave a note in their place.

import { isReference } from '../../../../shared/cells/references.ts'
import { FIGURE_KINDS } from '../../../../shared/charts/shownFigures.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { Cells, TableColumn } from '../../../../shared/records/table.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { DOCUMENT_KINDS, FILE_KINDS, fileIdFromContent } from '../../../../shared/sharing/bundle.ts'
import { keptBack, PRIVATE_WIDGET_KINDS, placeholderReasonFor } from '../../../../shared/sharing/privateKinds.ts'
import { publicContent, publicTitle } from '../../../../shared/sharing/publicWidget.ts'
import {
  type DocFolderItem,
  type KeptBack,
  type ShareSnapshot,
  SNAPSHOT_VERSION,
  type SnapshotColumn,
  type SnapshotDesk,
  type SnapshotWidget,
  type TableSnapshot,
} from '../../../../shared/sharing/snapshot.ts'
import { everyIdIn } from '../../../../shared/widgetContent/names.ts'
import { api } from '../../lib/api/index.ts'
import { readFigures } from '../../lib/charts/readFigures.ts'
import { canOthersChange } from '../../lib/services/othersOnDesk.ts'
import { taskListContent } from './deskTasks.ts'
import type { FileBlob } from './shareServiceClient.ts'

const MOST_SHARED_ROWS = 200
const PICTURE_EDGE = 800
/** Of all pictures of a link together: the request may hold no more than the service takes. */
const MOST_PICTURE_LETTERS = 6_000_000

export const FILE_BLOB_LIMIT = 50 * 2 ** 20

const captured = (fromHandle: string) => ({ _version: SNAPSHOT_VERSION, fromHandle, capturedAt: Date.now() }) as const

const WITH_OPTIONS = new Set(['single-select', 'multi-select'])
export function snapshotTableColumn({ id, type, label, config }: TableColumn): SnapshotColumn {
  const given: unknown[] = Array.isArray(config?.options) ? config.options : []
  const options = given
    .filter(isObject)
    .flatMap(({ id: own, label: name, color }) =>
      typeof own === 'string' && typeof name === 'string' ? [{ id: own, label: name, ...(typeof color === 'string' && { color }) }] : [],
    )
  return { id, type, label, ...(WITH_OPTIONS.has(type) && { options }) }
}

const asTexts = (columns: readonly TableColumn[], cells: Cells): Cells => ({
  ...cells,
  ...Object.fromEntries(columns.filter(isReference).map(({ id }) => [id, [cells[id] ?? []].flat().join(', ')])),
})

async function tableOf(tableId: string): Promise<TableSnapshot | null> {
  const [table, rows] = await Promise.all([api.tables.get(tableId), api.tables.listNamedRows(tableId, MOST_SHARED_ROWS, true)])
  if (!table) return null
  return {
    title: table.title,
    // What they refer to stays here: their names are all that there is of it elsewhere.
    columns: table.schema.columns.map((column) => snapshotTableColumn(isReference(column) ? { ...column, type: 'text-short' } : column)),
    rows: rows.slice(0, MOST_SHARED_ROWS).map(({ id, cells }) => ({ id, cells: asTexts(table.schema.columns, cells) })),
  }
}

/** How many letters of pictures a link may still take. */
interface Room {
  letters: number
}
async function pictureOf(content: string, room: Room): Promise<string | null> {
  const id = fileIdFromContent(content)
  if (!id) return null
  const small = await api.files.thumbnail(id, { size: PICTURE_EDGE, isNeeded: true })
  const address = small ? `data:${small.mimeType};base64,${small.base64}` : ''
  if (!/^data:image\/(?:png|jpeg|webp);base64,/.test(address) || address.length > room.letters) return null
  room.letters -= address.length
  return address
}

export function snapshotWidgetEntry(widget: Widget, kept: KeptBack): SnapshotWidget {
  const { id, kind, title, content, x, y, width, height, parentSectionId } = widget
  const place = { x, y, width, height }
  if (PRIVATE_WIDGET_KINDS.has(kind)) {
    kept.push(keptBack(widget))
    return { id, kind: 'sticky', title: '', content: placeholderReasonFor(kind), ...place, color: null, parentSectionId, layout: null }
  }
  return {
    id,
    kind,
    title: publicTitle(kind, title, content),
    content: publicContent(kind, content),
    ...place,
    color: widget.color,
    parentSectionId,
    layout: widget.layout,
  }
}

/** What the content only names goes along; what cannot be read is left out. */
async function withNamed(entry: SnapshotWidget, room: Room, deskId: string): Promise<SnapshotWidget> {
  const { kind, content } = entry
  try {
    // Others may have put its name there.
    const ids = canOthersChange(deskId) ? everyIdIn(content) : []
    if (ids.length && (await api.liveDesk.keptOff(deskId, ids)).length) return entry
    if (kind === 'task-list') return { ...entry, content: await taskListContent(content, deskId) }
    if (FIGURE_KINDS.has(kind)) return { ...entry, figures: await readFigures(kind, content, true) }
    if (kind === 'table' && content) {
      const tableSnapshot = await tableOf(content.trim())
      return tableSnapshot ? { ...entry, tableSnapshot } : entry
    }
    if (DOCUMENT_KINDS.has(kind) && content) {
      const found = await api.documents.get(content.trim())
      return found ? { ...entry, documentSnapshot: { docType: found.docType, title: found.title, body: found.body } } : entry
    }
    if (FILE_KINDS.has(kind)) {
      const picture = await pictureOf(content, room)
      return picture ? { ...entry, picture } : entry
    }
  } catch (error) {
    console.error('[sharing] a widget goes without what it names:', error)
  }
  return entry
}

async function captureDesk({ id, title, description, dueDate, estimateMinutes }: Node, kept: KeptBack, room: Room): Promise<SnapshotDesk> {
  const widgets: SnapshotWidget[] = []
  for (const widget of await api.widgets.listByTask(id))
    if (!widget.archived) widgets.push(await withNamed(snapshotWidgetEntry(widget, kept), room, id))
  return { kind: 'task', title, description, dueDate, estimateMinutes, widgets }
}
const newRoom = (): Room => ({ letters: MOST_PICTURE_LETTERS })

export async function captureDeskShareSnapshot(desk: Node, fromHandle: string, kept: KeptBack): Promise<ShareSnapshot> {
  return { ...captured(fromHandle), kind: 'task', task: await captureDesk(desk, kept, newRoom()) }
}

/** The desks of a room in their order, those of its rooms in the place of each. */
function desksOf(roomId: string, nodes: readonly Node[], depth = 0): Node[] {
  if (depth > 100) return []
  return nodes
    .filter(({ parentId, archived }) => parentId === roomId && !archived)
    .flatMap((node) => (node.kind === 'folder' ? desksOf(node.id, nodes, depth + 1) : node.kind === 'task' ? [node] : []))
}
export async function captureFolderShareSnapshot(
  room: Node,
  nodes: readonly Node[],
  fromHandle: string,
  kept: KeptBack,
): Promise<ShareSnapshot> {
  const pictures = newRoom()
  const tasks: SnapshotDesk[] = []
  for (const desk of desksOf(room.id, nodes)) tasks.push(await captureDesk(desk, kept, pictures))
  return { ...captured(fromHandle), kind: 'folder', folder: { title: room.title, description: room.description }, tasks }
}

export async function captureWidgetShareSnapshot(widget: Widget, fromHandle: string, kept: KeptBack): Promise<ShareSnapshot> {
  return { ...captured(fromHandle), kind: 'widget', widget: await withNamed(snapshotWidgetEntry(widget, kept), newRoom(), widget.taskId) }
}

export async function captureDocumentShareSnapshot(id: string, fromHandle: string): Promise<ShareSnapshot | null> {
  const found = await api.documents.get(id)
  if (!found) return null
  const { documentHtml } = await import('./documentHtml.ts')
  const { title, docType, body } = found
  return {
    ...captured(fromHandle),
    kind: 'document',
    document: { title: title || 'Untitled', docType, html: documentHtml(docType, body), body },
  }
}

const DEEPEST = 20
export async function captureDocFolderTree(folderId: string, depth = 0): Promise<DocFolderItem[]> {
  if (depth > DEEPEST) return []
  const { documentHtml } = await import('./documentHtml.ts')
  const items: DocFolderItem[] = []
  for (const entry of await api.fileManager.list(folderId)) {
    if (entry.kind === 'folder') items.push({ type: 'folder', name: entry.name, items: await captureDocFolderTree(entry.id, depth + 1) })
    if (entry.kind !== 'doc' || !entry.docId) continue
    const found = await api.documents.get(entry.docId)
    // A widget kept in Files is no document, and may be a private one.
    if (!found || found.docType === 'widget') continue
    const { docType, body, title } = found
    items.push({ type: 'document', name: title || 'Untitled', docType, html: documentHtml(docType, body), body })
  }
  return items
}

export async function captureDocFolderShareSnapshot(id: string, name: string, fromHandle: string): Promise<ShareSnapshot | null> {
  if (!(await api.fileManager.get(id))) return null
  return { ...captured(fromHandle), kind: 'docfolder', folder: { name }, items: await captureDocFolderTree(id) }
}

export interface FileShare {
  snapshot: ShareSnapshot
  fileBlob: FileBlob
}
/** Fails with a whole sentence when its bytes cannot go along. */
export async function captureFileShare(id: string, fromHandle: string): Promise<FileShare | null> {
  const file = await api.files.get(id)
  if (!file) return null
  const { originalName: name, mimeType, ext, sizeBytes } = file
  if (sizeBytes > FILE_BLOB_LIMIT) throw new Error(`“${name}” is too large for a link, which takes files of up to 50 MB.`)
  const read = await api.files.read(id).catch(() => null)
  if (!read) throw new Error(`The contents of “${name}” are not on this computer, so a link could not show them.`)
  return {
    snapshot: { ...captured(fromHandle), kind: 'file', file: { name, mimeType, ext, sizeBytes } },
    fileBlob: { bytes: read.buffer, mimeType: read.mimeType ?? mimeType ?? '', ext },
  }
}
