import type { FileEntry } from '../../../shared/records/file.ts'
import { useFilesViewStore } from './store/filesView.ts'

/** Opens the folder that holds it on the Files screen, with the entry chosen. */
export async function showEntry({ id, parentId }: Pick<FileEntry, 'id' | 'parentId'>): Promise<void> {
  const { clearSearch, clearTag, clearSmart, openFolder, select } = useFilesViewStore.getState()
  clearSearch()
  clearTag()
  clearSmart()
  await openFolder(parentId)
  select(id)
}
