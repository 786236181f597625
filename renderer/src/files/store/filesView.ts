// The Files screen's store, and every change that the window makes to the tree. After each, the folder is read again.
import type { EntryTag, FileEntry, SmartFolder } from '../../../../shared/records/file.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { scheduleChangeNotice } from '../../lib/storeKit/changeNotice.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { emitFileCreate, emitFileDelete, emitFileName, emitFileParent } from '../../lib/storeKit/syncEmitter.ts'
import { showDocumentName, useDocumentsStore } from '../../lib/stores/documents.ts'
import { tellFileNamed } from '../../lib/stores/fileNames.ts'
import { currentStep, forgetUndo, noteLeftTrash, recordUndo, type UndoEntry, useUndoStore } from '../../lib/undo/undo.ts'
import { createFileBrowserSlice, type FileBrowserState, messageOf, readViewSettings, useFilesPanelBrowserStore } from './browser.ts'

export interface FilesStep {
  label: string
  undo: () => Promise<unknown>
  redo: () => Promise<unknown>
  /** What is recorded under the same one belongs together. */
  step?: symbol | undefined
  /** What it threw away. */
  trashed?: readonly string[]
  /** It was taken back elsewhere. */
  isOver?: () => boolean
}
export interface NewFile {
  buffer: Uint8Array
  originalName: string
  mimeType?: string
}
export interface FolderImportCounts {
  files: number
  folders: number
  skipped: number
}

export interface FilesViewState extends FileBrowserState {
  past: FilesStep[]
  future: FilesStep[]
  trashed: FileEntry[]
  tags: { tag: string; count: number }[]
  activeTag: string | null
  tagEntries: FileEntry[]
  smartFolders: SmartFolder[]
  activeSmart: SmartFolder | null
  smartEntries: FileEntry[]
  loadTrash(): Promise<void>
  restoreFromTrash(id: string): Promise<void>
  purge(id: string): Promise<void>
  loadTags(): Promise<void>
  addTags(id: string, tags: readonly string[], source?: EntryTag['source']): Promise<void>
  removeTag(id: string, tag: string): Promise<void>
  openTag(tag: string): Promise<void>
  clearTag(): void
  loadSmartFolders(): Promise<void>
  createSmart(name: string, tags: readonly string[], search: string): Promise<void>
  deleteSmart(id: string): Promise<void>
  openSmart(folder: SmartFolder): Promise<void>
  clearSmart(): void
  createFolder(name: string, parent?: string | null): Promise<FileEntry>
  rename(id: string, name: string): Promise<void>
  move(id: string, target: string | null): Promise<void>
  /** How many moved. */
  moveMany(ids: readonly string[], target: string | null): Promise<number>
  moveToOrg(id: string, orgId: string, teamId?: string | null): Promise<void>
  removeMany(ids: readonly string[]): Promise<void>
  /** False when none was chosen. */
  importFiles(parent?: string | null): Promise<boolean>
  importFolder(parent?: string | null): Promise<FolderImportCounts | null>
  /** A step of the window's history that was made here: the keys of this screen take it back, too. */
  recordShared(entry: UndoEntry): void
  /** For entries that somebody else has just made. */
  recordAdded(ids: readonly string[], label: string): void
  /** Without a folder into the one that is shown. */
  fileExistingDocument(docId: string, folderId?: string | null): Promise<void>
  /** The newest step, or the given one while it stands. */
  undo(step?: FilesStep): Promise<void>
  redo(): Promise<void>
}

const MOST_STEPS = 100

/** Other devices are told what undoing and redoing do, as they are told of the change itself. */
async function trash(ids: readonly string[]): Promise<string[]> {
  const gone: string[] = []
  for (const id of ids) gone.push(...(await api.fileManager.delete(id)))
  for (const id of gone) emitFileDelete(id)
  return gone
}
async function bringBack(ids: readonly string[]): Promise<void> {
  await api.fileManager.restore([...ids])
  for (const id of ids) {
    const entry = await api.fileManager.get(id)
    if (entry) emitFileCreate(entry)
  }
}
async function moveTo(id: string, target: string | null): Promise<boolean> {
  const moved = await api.fileManager.move(id, target)
  if (moved) emitFileParent(id, target)
  return moved
}
async function renameTo(id: string, name: string): Promise<void> {
  const entry = await api.fileManager.rename(id, name)
  if (!entry) return
  emitFileName(id, entry.name)
  if (entry.kind === 'doc') showDocumentName(entry.docId, entry.name)
  if (entry.kind === 'file') tellFileNamed(id, entry.name)
}

export const useFilesViewStore = createWindowStore<FilesViewState>((set, get) => {
  const slice = createFileBrowserSlice(set, get, { persist: true, initial: readViewSettings() })
  const record = (step: FilesStep) => set(({ past }) => ({ past: [...past, step].slice(-MOST_STEPS), future: [] }))
  const changed = () => {
    scheduleChangeNotice()
    return get().refresh()
  }
  const recordAdded = (given: readonly string[], label: string) => {
    if (!given.length) return
    let gone: string[] = []
    record({
      label,
      undo: async () => {
        gone = await trash(given)
      },
      redo: () => bringBack(gone),
    })
  }
  const parentOr = (parent: string | null | undefined) => (parent === undefined ? get().cwd : parent)
  const tagsChanged = async () => {
    const { activeTag, loadTags } = get()
    scheduleChangeNotice()
    await loadTags()
    if (activeTag && get().activeTag === activeTag) set({ tagEntries: await api.fileManager.entriesByTag(activeTag) })
  }

  /** There is nothing left to bring back. */
  const leftTrash = (id: string, entry: FileEntry | null | undefined) => {
    set(({ past }) => ({ past: past.filter(({ trashed }) => !(trashed?.length === 1 && trashed[0] === id)) }))
    noteLeftTrash(entry?.kind === 'doc' ? [id, entry.docId] : [id])
  }
  /** Adding none gives those that are there. */
  const tagsOf = (id: string) => api.fileManager.addTags(id, [])
  /** It comes back under another id. */
  const smartStep = ({ id: first, name, tags, search }: SmartFolder) => {
    let id = first
    return {
      make: async () => {
        id = (await api.fileManager.createSmartFolder(name, tags, search)).id
        await get().loadSmartFolders()
      },
      remove: async () => {
        await api.fileManager.deleteSmartFolder(id)
        if (get().activeSmart?.id === id) get().clearSmart()
        await get().loadSmartFolders()
      },
    }
  }

  let stepping = false
  /** A step that fails stays where it was, so that it can be tried again. */
  const step = async (from: 'past' | 'future', to: 'past' | 'future', action: 'undo' | 'redo', own?: FilesStep) => {
    if (from === 'past') set({ past: get().past.filter(({ isOver }) => !isOver?.()) })
    const taken = own ?? get()[from].at(-1)
    if (!taken || stepping || !get()[from].includes(taken)) return
    stepping = true
    try {
      await taken[action]()
      set((state) => ({ [from]: state[from].filter((one) => one !== taken), [to]: [...state[to], taken] }))
    } catch (error) {
      const verb = action === 'undo' ? 'undone' : 'done again'
      showNotice({ text: `“${taken.label}” could not be ${verb}: ${messageOf(error)}`, icon: 'error' })
    } finally {
      stepping = false
    }
    await changed()
  }

  return {
    ...slice,
    past: [],
    future: [],
    trashed: [],
    tags: [],
    activeTag: null,
    tagEntries: [],
    smartFolders: [],
    activeSmart: null,
    smartEntries: [],

    async refresh() {
      const panel = useFilesPanelBrowserStore.getState()
      await Promise.all([slice.refresh(), panel.started && panel.refresh()])
    },

    async loadTrash() {
      set({ trashed: await api.fileManager.listTrashed() })
    },
    async restoreFromTrash(id) {
      await api.fileManager.restoreDeep(id)
      const entry = await api.fileManager.get(id)
      if (entry) emitFileCreate(entry)
      leftTrash(id, entry)
      // Whoever opens a document from here wants its tab to stay, and one that is still there stands as before.
      const { refresh, refreshTrashed } = useDocumentsStore.getState()
      await Promise.all([get().loadTrash(), refresh(), refreshTrashed()])
      await changed()
    },
    async purge(id) {
      const entry = get().trashed.find((one) => one.id === id)
      await api.fileManager.purge(id)
      leftTrash(id, entry)
      await get().loadTrash()
    },

    async loadTags() {
      set({ tags: await api.fileManager.allTags() })
    },
    async addTags(id, tags, source = 'user') {
      const before = await tagsOf(id)
      const add = () => api.fileManager.addTags(id, [...tags], source).then(tagsChanged)
      await add()
      const added = (await tagsOf(id)).filter(({ tag }) => !before.some((one) => one.tag === tag))
      const takeOff = async () => {
        for (const { tag } of added) await api.fileManager.removeTag(id, tag)
        await tagsChanged()
      }
      if (added.length) record({ label: 'Add tags', undo: takeOff, redo: add })
    },
    async removeTag(id, tag) {
      const own = (await tagsOf(id)).find((one) => one.tag === tag)
      const takeOff = () => api.fileManager.removeTag(id, tag).then(tagsChanged)
      await takeOff()
      if (!own) return
      record({ label: 'Remove tag', undo: () => api.fileManager.addTags(id, [tag], own.source).then(tagsChanged), redo: takeOff })
    },
    async openTag(tag) {
      const tagEntries = await api.fileManager.entriesByTag(tag)
      set({ activeTag: tag, tagEntries, activeSmart: null, smartEntries: [] })
    },
    clearTag: () => set({ activeTag: null, tagEntries: [] }),

    async loadSmartFolders() {
      set({ smartFolders: await api.fileManager.listSmartFolders() })
    },
    async createSmart(name, tags, search) {
      const step = smartStep({ id: '', name, tags: [...tags], search })
      await step.make()
      record({ label: 'Save a smart folder', undo: step.remove, redo: step.make })
    },
    async deleteSmart(id) {
      const folder = get().smartFolders.find((one) => one.id === id) ?? { id, name: '', tags: [], search: '' }
      const step = smartStep(folder)
      await step.remove()
      record({ label: `Remove “${folder.name}”`, undo: step.make, redo: step.remove })
    },
    async openSmart(folder) {
      const smartEntries = await api.fileManager.smartFolderEntries(folder.tags, folder.search)
      set({ activeSmart: folder, smartEntries, activeTag: null, tagEntries: [] })
    },
    clearSmart: () => set({ activeSmart: null, smartEntries: [] }),

    async createFolder(name, parent) {
      const folder = await api.fileManager.createFolder(parentOr(parent), name)
      emitFileCreate(folder)
      record({ label: 'Create folder', undo: () => trash([folder.id]), redo: () => bringBack([folder.id]) })
      await changed()
      return folder
    },

    async rename(id, name) {
      const step = currentStep()
      const before = await api.fileManager.get(id).catch(() => null)
      if (before && before.name === name.trim()) return
      await renameTo(id, name)
      const last = get().past.at(-1)
      // The name is stored while it is typed, and its first pause knows what it was before.
      const begun = step && last?.step === step ? last : null
      if (begun) set({ past: get().past.slice(0, -1) })
      // Without the old name there is nothing to go back to.
      const undo = begun?.undo ?? (before?.name ? () => renameTo(id, before.name) : null)
      if (undo) record({ label: 'Rename', undo, redo: () => renameTo(id, name), step })
      await changed()
    },

    async move(id, target) {
      const before = await api.fileManager.get(id)
      if (!before || before.parentId === target || !(await moveTo(id, target))) return
      record({ label: 'Move', undo: () => moveTo(id, before.parentId), redo: () => moveTo(id, target) })
      await changed()
    },

    async moveMany(ids, target) {
      const moved: { id: string; from: string | null }[] = []
      try {
        for (const id of new Set(ids)) {
          if (id === target) continue
          const entry = await api.fileManager.get(id)
          if (entry && entry.parentId !== target && (await moveTo(id, target))) moved.push({ id, from: entry.parentId })
        }
      } finally {
        if (moved.length) {
          record({
            label: moved.length === 1 ? 'Move' : `Move ${moved.length} items`,
            undo: async () => {
              for (const { id, from } of moved.toReversed()) await moveTo(id, from)
            },
            redo: async () => {
              for (const { id } of moved) await moveTo(id, target)
            },
          })
        }
        await changed()
      }
      return moved.length
    },

    async moveToOrg(id, orgId, teamId) {
      if ((await api.fileManager.moveToOrg(id, orgId, teamId)).length) await changed()
    },

    async removeMany(ids) {
      let gone: string[] = []
      try {
        for (const id of ids) gone.push(...(await trash([id])))
      } finally {
        if (gone.length) {
          record({
            label: ids.length === 1 ? 'Delete' : `Delete ${ids.length} items`,
            trashed: ids,
            undo: () => bringBack(gone),
            redo: async () => {
              gone = await trash(ids)
            },
          })
        }
        set({ selectedId: null })
        await changed()
      }
    },

    async importFiles(parent) {
      const added = await api.fileManager.pickEntries(parentOr(parent))
      recordAdded(added, 'Import files')
      await changed()
      return added.length > 0
    },

    async importFolder(parent) {
      const answer = await api.fileManager.importFolder(parentOr(parent))
      if (!answer.ok) return null
      const { files = 0, folders = 0, skipped = 0, stopped, rootId } = answer
      if (rootId) recordAdded([rootId], 'Import folder')
      await changed()
      api.brain.ingestWorkspace().catch(() => {})
      tellFolderImport({ files, skipped, stopped })
      return { files, folders, skipped }
    },

    recordShared(entry) {
      record({
        label: entry.label,
        undo: async () => {
          await entry.undo()
          forgetUndo(entry)
        },
        redo: async () => {
          await entry.redo()
          recordUndo(entry)
        },
        isOver: () => !useUndoStore.getState().past.includes(entry),
      })
    },
    recordAdded,

    async fileExistingDocument(docId, folderId = get().cwd) {
      const before = (await api.fileManager.locateDocument(docId).catch(() => null))?.parentId ?? null
      await api.fileManager.fileDocument(docId, folderId)
      if (before !== folderId) {
        const put = (place: string | null) => () => api.fileManager.fileDocument(docId, place)
        record({ label: 'File a document', undo: put(before), redo: put(folderId) })
      }
      await changed()
    },

    undo: (own) => step('past', 'future', 'undo', own),
    redo: () => step('future', 'past', 'redo'),
  }
})

/** Whoever deletes the original must know what is not here. */
export function tellFolderImport({ files, skipped, stopped }: { files: number; skipped: number; stopped: boolean }) {
  const stored = `${files.toLocaleString()} ${files === 1 ? 'file' : 'files'} added`
  const left = skipped ? `, ${skipped.toLocaleString()} left out (hidden, linked or larger than 100 MB)` : ''
  if (stopped) {
    const text = `${stored}${left}. The folder holds more than can be taken in at once, so the rest is missing. Keep the original.`
    showNotice({ text, icon: 'warning' })
  } else showNotice({ text: `${stored}${left}.`, icon: skipped ? 'info' : 'check_circle' }, 8000)
}
