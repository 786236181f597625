// Entries of Files that are dropped on a folder move into it.
import { FILE_DRAG_TYPE, type FileRef, parseFileDragPayload } from '../../../../shared/interchange/fileDrag.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { FILE_ENTRY_DRAG_TYPE, hasFilesDrag } from '../drag/drag.ts'
import { messageOf } from '../store/browser.ts'
import { useFilesViewStore } from '../store/filesView.ts'
import { takeFilesIn } from '../store/takeIn.ts'
import { decideFileDrop } from './decide.ts'

export async function moveEntriesToFolder(
  refs: readonly FileRef[],
  folderId: string | null,
): Promise<{ moved: number; notice: string | null }> {
  const told: string[] = []
  let moved = 0
  try {
    const above = (await api.fileManager.path(folderId)).map(({ id }) => id)
    const fitting = refs.filter((ref) => {
      const { route, notice } = decideFileDrop(ref, { to: 'folder', folderId, above })
      if (notice) told.push(notice)
      return route === 'move'
    })
    const ids = fitting.map(({ entryId }) => entryId)
    if (ids.length) moved = await useFilesViewStore.getState().moveMany(ids, folderId)
  } catch (error) {
    told.push(`The move did not work: ${messageOf(error)}`)
  }
  const notice = told.join(' ') || null
  if (notice) showNotice({ text: notice, icon: 'info' }, 8000)
  return { moved, notice }
}

export const canDropInFolder = (data: DataTransfer | null): boolean =>
  hasFilesDrag(data) || (data?.types.includes('Files') ?? false) || (data?.types.includes(FILE_ENTRY_DRAG_TYPE) ?? false)

/** Everything that a folder takes. False when the drop holds nothing of it. The event must still be under way. */
export function dropInFolder(data: DataTransfer, folderId: string | null): boolean {
  // What is read here is gone after the first wait.
  const dragged = parseFileDragPayload(data.getData(FILE_DRAG_TYPE))
  const single = data.getData(FILE_ENTRY_DRAG_TYPE)
  const files = [...data.files]
  if (dragged.ok) void moveEntriesToFolder(dragged.payload.refs, folderId)
  else if (dragged.reason) showNotice({ text: dragged.reason, icon: 'info' }, 8000)
  else if (single) {
    useFilesViewStore
      .getState()
      .move(single, folderId)
      .catch((error: unknown) => showNotice({ text: `The move did not work: ${messageOf(error)}`, icon: 'error' }))
  } else if (files.length) void takeFilesIn(files, folderId)
  else return false
  return true
}
