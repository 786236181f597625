// What lies in the open live folders, with everybody's changes since they were opened.

import { parseSharedFolderManifest, type SharedFolderEntry } from '../../files/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import type { FolderEdit } from '../../sync/index.ts'

interface LiveFolderEntries {
  /** By the folder's id. */
  entries: Readonly<Record<string, readonly SharedFolderEntry[]>>
  seed(folderId: string, entries: readonly SharedFolderEntry[]): void
  applyCreate(folderId: string, entry: SharedFolderEntry): void
  applyName(folderId: string, id: string, name: string): void
  applyDelete(folderId: string, ids: readonly string[]): void
  /** What came over the line, all at once. */
  applyAll(folderId: string, edits: readonly FolderEdit[]): void
  forget(folderId: string): void
}

/** What others wrote is read like a stored folder. */
const readEntry = (value: unknown): SharedFolderEntry | undefined => {
  const entry = parseSharedFolderManifest({ entries: [value] })?.entries[0]
  const parentId = (value as { parentId?: unknown } | null)?.parentId
  return entry && { ...entry, parentId: typeof parentId === 'string' ? parentId : null }
}

function applyEdit(entries: readonly SharedFolderEntry[], edit: FolderEdit): readonly SharedFolderEntry[] {
  if (edit.act === 'name') return entries.map((entry) => (entry.id === edit.id ? { ...entry, name: edit.name } : entry))
  if (edit.act === 'delete') return entries.filter(({ id }) => !edit.ids.includes(id))
  const entry = readEntry(edit.entry)
  return !entry || entries.some(({ id }) => id === entry.id) ? entries : [...entries, entry]
}

export const useLiveFolderEntriesStore = createWindowStore<LiveFolderEntries>((set, get) => {
  const applyAll: LiveFolderEntries['applyAll'] = (folderId, edits) => {
    const before = get().entries[folderId]
    if (before) set({ entries: { ...get().entries, [folderId]: edits.reduce(applyEdit, before) } })
  }
  return {
    entries: {},
    seed: (folderId, entries) => set({ entries: { ...get().entries, [folderId]: entries } }),
    applyCreate: (folderId, entry) => applyAll(folderId, [{ act: 'create', entry }]),
    applyName: (folderId, id, name) => applyAll(folderId, [{ act: 'name', id, name }]),
    applyDelete: (folderId, ids) => applyAll(folderId, [{ act: 'delete', ids }]),
    applyAll,
    forget(folderId) {
      const { [folderId]: _, ...entries } = get().entries
      set({ entries })
    },
  }
})
