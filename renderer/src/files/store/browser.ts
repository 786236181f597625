// Looking around in Files: the folder, what lies in it, what is chosen. The screen and the panel beside it each have their own.
import type { FileEntry, FolderStep } from '../../../../shared/records/file.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { SORT_KEYS, type SortDir, type SortKey, type TypeFilter } from './kinds.ts'

export const VIEW_MODES = ['list', 'small', 'large', 'preview'] as const
export type ViewMode = (typeof VIEW_MODES)[number]
export interface ViewSettings {
  viewMode: ViewMode
  sortKey: SortKey
  sortDir: SortDir
}

export interface FileBrowserState extends ViewSettings {
  cwd: string | null
  /** From the top level down to the folder; without the root. */
  crumbs: FolderStep[]
  entries: FileEntry[]
  loading: boolean
  selectedId: string | null
  selectedIds: string[]
  typeFilter: TypeFilter
  search: string
  searchResults: FileEntry[]
  searching: boolean
  /** The first folder has been read. */
  started: boolean
  refresh(): Promise<void>
  runSearch(text: string): Promise<void>
  clearSearch(): void
  openFolder(id: string | null): Promise<void>
  select(id: string | null): void
  setSelection(ids: readonly string[], focus?: string | null): void
  setViewMode(mode: ViewMode): void
  setTypeFilter(filter: TypeFilter): void
  setSort(key: SortKey): void
}

const STORED = 'zv.files.view'
export function readViewSettings(): ViewSettings {
  const { viewMode, sortKey, sortDir } = (readStored(STORED) ?? {}) as Partial<ViewSettings>
  return {
    viewMode: VIEW_MODES.find((mode) => mode === viewMode) ?? 'list',
    sortKey: SORT_KEYS.find((key) => key === sortKey) ?? 'name',
    sortDir: sortDir === 'desc' ? 'desc' : 'asc',
  }
}

export const messageOf = (error: unknown): string => (error instanceof Error && error.message) || 'something went wrong.'

type Set = (part: Partial<FileBrowserState>) => void
export function createFileBrowserSlice(
  set: Set,
  get: () => FileBrowserState,
  { persist = false, initial }: { persist?: boolean; initial: ViewSettings },
): FileBrowserState {
  let newest = 0
  const change = (settings: Partial<ViewSettings>) => {
    set(settings)
    const { viewMode, sortKey, sortDir } = get()
    if (persist) writeStored(STORED, { viewMode, sortKey, sortDir })
  }
  return {
    ...initial,
    cwd: null,
    crumbs: [],
    entries: [],
    loading: false,
    selectedId: null,
    selectedIds: [],
    typeFilter: 'all',
    search: '',
    searchResults: [],
    searching: false,
    started: false,

    async refresh() {
      const { cwd } = get()
      const own = ++newest
      set({ loading: true })
      try {
        const [entries, crumbs] = await Promise.all([api.fileManager.list(cwd), api.fileManager.path(cwd)])
        if (own !== newest || get().cwd !== cwd) return
        const { search, selectedIds, selectedId } = get()
        const here = new Set(entries.map(({ id }) => id))
        const kept = search ? selectedIds : selectedIds.filter((id) => here.has(id))
        const focus = selectedId && kept.includes(selectedId) ? selectedId : (kept.at(-1) ?? null)
        set({ entries, crumbs, loading: false, started: true, selectedIds: kept, selectedId: focus })
        if (search) void get().runSearch(search)
      } catch (error) {
        if (own !== newest) return
        set({ loading: false, started: true })
        showNotice({ text: `The folder could not be read: ${messageOf(error)}`, icon: 'error' })
      }
    },

    async runSearch(text) {
      const wanted = text.trim()
      set({ search: text })
      if (!wanted) return set({ searchResults: [], searching: false })
      set({ searching: true })
      const isStillWanted = () => get().search.trim() === wanted
      try {
        const searchResults = await api.fileManager.search(wanted)
        if (isStillWanted()) set({ searchResults, searching: false })
      } catch (error) {
        if (!isStillWanted()) return
        set({ searching: false })
        showNotice({ text: `The search did not work: ${messageOf(error)}`, icon: 'error' })
      }
    },
    clearSearch: () => set({ search: '', searchResults: [], searching: false }),

    openFolder(id) {
      if (get().cwd !== id) set({ cwd: id, entries: [], loading: true })
      set({ selectedId: null, selectedIds: [] })
      return get().refresh()
    },

    select: (id) => set({ selectedId: id, selectedIds: id ? [id] : [] }),
    setSelection(ids, focus) {
      const selectedIds = [...new Set(ids)]
      set({ selectedIds, selectedId: focus === undefined ? (selectedIds.at(-1) ?? null) : focus })
    },
    setViewMode: (viewMode) => change({ viewMode }),
    setTypeFilter: (typeFilter) => set({ typeFilter }),
    setSort(sortKey) {
      const before = get()
      change({ sortKey, sortDir: before.sortKey === sortKey && before.sortDir === 'asc' ? 'desc' : 'asc' })
    },
  }
}

/** What the panel looks at; it writes through the store of the screen, so that both have one history. */
export const useFilesPanelBrowserStore = createWindowStore<FileBrowserState>((set, get) =>
  createFileBrowserSlice(set, get, { initial: { viewMode: 'list', sortKey: 'name', sortDir: 'asc' } }),
)
