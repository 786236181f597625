// Hands each local edit to the replication of the workspace, while there is one. Stores call these right after their own write.
import type { Document, DocumentMeta } from '../../../../shared/records/document.ts'
import type { FileEntry } from '../../../../shared/records/file.ts'
import type { Node, NodePatch } from '../../../../shared/records/node.ts'
import type { Cells, Table, TableRow } from '../../../../shared/records/table.ts'
import type { Widget, WidgetLink } from '../../../../shared/records/widget.ts'
import type { WorkItemAttributes } from '../../../../shared/records/workItemColumns.ts'

export type WidgetFields = Partial<Pick<Widget, 'content' | 'title' | 'color' | 'status' | 'zIndex'>>
export interface TimeBlockPatch {
  startMs?: number
  durationMin?: number
  title?: string
  status?: string
}

export interface SyncEmitter {
  geom(widget: Widget): void
  membership(widgetId: string, left: string | null, joined: string | null): void
  widgetCreate(widget: Widget): void
  widgetDelete(widgetId: string): void
  widgetRestore(widgetId: string): void
  widgetFields(widgetId: string, changed: WidgetFields): void
  nodeTitle(nodeId: string, title: string): void
  nodeParent(nodeId: string, parentId: string | null): void
  nodeCreate(node: Node): void
  nodeDelete(nodeIds: string[]): void
  nodeRestore(nodeIds: string[]): void
  nodeAttrs(nodeId: string, changed: NodePatch & Partial<WorkItemAttributes>): void
  rowCells(rowId: string, changed: Cells): void
  rowOrder(rowId: string, index: number): void
  rowCreate(row: TableRow): void
  rowDelete(rowId: string): void
  tableCreate(table: Table): void
  tableAttrs(tableId: string, changed: Partial<Table>): void
  timeBlock(blockId: string, changed: TimeBlockPatch): void
  timeBlockCreate(block: object): void
  timeBlockDelete(blockId: string): void
  fileName(entryId: string, name: string): void
  fileParent(entryId: string, parentId: string | null): void
  fileCreate(entry: FileEntry): void
  fileDelete(entryId: string): void
  documentCreate(document: Document | DocumentMeta): void
  documentDelete(documentId: string): void
  documentAttrs(documentId: string, changed: { title?: string }): void
  liveFolderOpen(folderId: string, detail: unknown): void
  liveFolderClose(folderId: string): void
  folderEntryCreate(folderId: string, entry: unknown): void
  folderEntryDelete(folderId: string, entryIds: string | readonly string[]): void
  folderEntryName(folderId: string, entryId: string, name: string): void
  linkCreate(link: WidgetLink): void
  linkDelete(linkId: string, deskId: string): void
  linkAttrs(linkId: string, deskId: string, changed: Partial<Pick<WidgetLink, 'type' | 'verb' | 'enabled'>>): void
  seedDeskLinks(deskId: string): void
}

let emitter: SyncEmitter | null = null

export function setSyncEmitter(next: SyncEmitter | null) {
  emitter = next
}

const hook =
  <K extends keyof SyncEmitter>(member: K) =>
  (...args: Parameters<SyncEmitter[K]>): void => {
    if (emitter) (emitter[member] as (...args: Parameters<SyncEmitter[K]>) => void)(...args)
  }

export const emitGeom = hook('geom')
export const emitMembership = hook('membership')
export const emitWidgetCreate = hook('widgetCreate')
export const emitWidgetDelete = hook('widgetDelete')
export const emitWidgetRestore = hook('widgetRestore')
export const emitWidgetFields = hook('widgetFields')
export const emitNodeTitle = hook('nodeTitle')
export const emitNodeParent = hook('nodeParent')
export const emitNodeCreate = hook('nodeCreate')
export const emitNodeDelete = hook('nodeDelete')
export const emitNodeRestore = hook('nodeRestore')
export const emitNodeAttrs = hook('nodeAttrs')
export const emitRowCells = hook('rowCells')
export const emitRowOrder = hook('rowOrder')
export const emitRowCreate = hook('rowCreate')
export const emitRowDelete = hook('rowDelete')
export const emitTableCreate = hook('tableCreate')
export const emitTableAttrs = hook('tableAttrs')
export const emitTimeBlock = hook('timeBlock')
export const emitTimeBlockCreate = hook('timeBlockCreate')
export const emitTimeBlockDelete = hook('timeBlockDelete')
export const emitFileName = hook('fileName')
export const emitFileParent = hook('fileParent')
export const emitFileCreate = hook('fileCreate')
export const emitFileDelete = hook('fileDelete')
export const emitDocumentCreate = hook('documentCreate')
export const emitDocumentDelete = hook('documentDelete')
export const emitDocumentAttrs = hook('documentAttrs')
export const emitLiveFolderOpen = hook('liveFolderOpen')
export const emitLiveFolderClose = hook('liveFolderClose')
export const emitFolderEntryCreate = hook('folderEntryCreate')
export const emitFolderEntryDelete = hook('folderEntryDelete')
export const emitFolderEntryName = hook('folderEntryName')
export const emitLinkCreate = hook('linkCreate')
export const emitLinkDelete = hook('linkDelete')
export const emitLinkAttrs = hook('linkAttrs')
export const emitSeedDeskLinks = hook('seedDeskLinks')
