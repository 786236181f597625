import type { FileEntry } from '../../../shared/records/file.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { isElsewhere, tellElsewhere } from '../lib/services/elsewhere.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { useFilesViewStore } from './store/filesView.ts'
import { passesTypeFilter } from './store/kinds.ts'

/** All that is in it, whatever was searched for before. */
export function showFolder(id: string | null): Promise<void> {
  const { clearSearch, clearTag, clearSmart, openFolder } = useFilesViewStore.getState()
  clearSearch()
  clearTag()
  clearSmart()
  return openFolder(id)
}

export const tellEntryElsewhere = (entry: FileEntry): void =>
  tellElsewhere(entry, () => useViewStore.getState().goFiles({ entryId: entry.id }))

/** Opens the folder that holds it on the Files screen, with the entry chosen. */
export async function showEntry(entry: FileEntry): Promise<void> {
  if (isElsewhere(entry)) {
    tellEntryElsewhere(entry)
    return useFilesViewStore.getState().refresh()
  }
  const { typeFilter, setTypeFilter, select } = useFilesViewStore.getState()
  if (!passesTypeFilter(entry, typeFilter)) setTypeFilter('all')
  await showFolder(entry.parentId)
  select(entry.id)
}

export async function showEntryById(id: string): Promise<void> {
  const entry = await api.fileManager.get(id)
  if (entry) return showEntry(entry)
  showNotice({ text: 'That file is no longer in Files. It may be in the Trash.', icon: 'info' }, 8000)
  await useFilesViewStore.getState().refresh()
}
