// Every edit that a store tells of names a row; the core knows what in it is new. Edits of one moment go out together.
import type { SyncItemType } from '../../../../shared/sync/items.ts'
import { scheduleChangeNotice } from '../../lib/storeKit/changeNotice.ts'
import type { SyncEmitter } from '../../lib/storeKit/syncEmitter.ts'
import type { FolderEntries } from './folderEntries.ts'

export interface EditedRow {
  itemType: SyncItemType
  id: string
}

/** `wires`: something about them was noted in the core's log. */
export function makeEmitter(send: (rows: EditedRow[]) => void, sendWires: () => void, folders: FolderEntries): SyncEmitter {
  let waiting = new Map<string, EditedRow>()
  const edited = (itemType: SyncItemType, id: string) => {
    scheduleChangeNotice()
    // Some stores tell right before they write: by then the write is on its way to the core.
    if (!waiting.size)
      setTimeout(() => {
        const rows = [...waiting.values()]
        waiting = new Map()
        send(rows)
      })
    waiting.set(`${itemType} ${id}`, { itemType, id })
  }
  /** What comes or goes as a whole travels as a row. */
  const asRow = () => scheduleChangeNotice()
  const wire = () => void setTimeout(sendWires)
  return {
    geom: ({ id }) => edited('widget', id),
    membership: (id) => edited('widget', id),
    widgetFields: (id) => edited('widget', id),
    widgetCreate: asRow,
    widgetDelete: asRow,
    widgetRestore: asRow,
    nodeTitle: (id) => edited('node', id),
    nodeParent: (id) => edited('node', id),
    nodeAttrs: (id) => edited('node', id),
    nodeCreate: asRow,
    nodeDelete: asRow,
    nodeRestore: asRow,
    rowCells: (id) => edited('row', id),
    rowOrder: (id) => edited('row', id),
    rowCreate: asRow,
    rowDelete: asRow,
    tableCreate: asRow,
    tableAttrs: (id) => edited('table', id),
    timeBlock: (id) => edited('timeblock', id),
    timeBlockCreate: asRow,
    timeBlockDelete: asRow,
    fileName: (id) => edited('file', id),
    fileParent: (id) => edited('file', id),
    fileCreate: asRow,
    fileDelete: asRow,
    documentCreate: asRow,
    documentDelete: asRow,
    documentAttrs: (id) => edited('document', id),
    liveFolderOpen: (folderId) => folders.open(folderId),
    liveFolderClose: (folderId) => folders.close(folderId),
    folderEntryCreate: (folderId, entry) => folders.note(folderId, { act: 'create', entry }),
    folderEntryDelete: (folderId, ids) => folders.note(folderId, { act: 'delete', ids: [ids].flat() }),
    folderEntryName: (folderId, id, name) => folders.note(folderId, { act: 'name', id, name }),
    linkCreate: wire,
    linkDelete: wire,
    linkAttrs: wire,
    seedDeskLinks: wire,
  }
}
