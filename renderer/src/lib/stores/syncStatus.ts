// How the synchronisation of the workspace is doing. The sync client reports here; the footer and the sidebar show it.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export type SyncState = 'disabled' | 'ok' | 'syncing' | 'offline' | 'error'

interface SyncStatus {
  state: SyncState
  lastOkAt: number
  lastError: string | null
  consecutiveErrors: number
  /** What stays on this computer although all is well, in a whole sentence. */
  note: string | null
  /** The personal workspace takes no part: the state is that of the others. */
  isPersonalApart: boolean
  setSyncing(): void
  setOk(): void
  setOffline(): void
  setError(message: string): void
  setDisabled(): void
  setNote(note: string | null, isPersonalApart: boolean): void
  /** Something written here has waited for longer than a moment. */
  setBehind(): void
}

/** So many failures in a row are no longer a passing trouble of the connection. */
const patience = 3

export const useSyncStatusStore = createWindowStore<SyncStatus>((set) => ({
  state: 'disabled',
  lastOkAt: 0,
  lastError: null,
  consecutiveErrors: 0,
  note: null,
  isPersonalApart: false,
  // A pass that starts from a good state is nothing the user needs to see.
  setSyncing: () => set(({ state }) => ({ state: state === 'ok' ? 'ok' : 'syncing' })),
  setOk: () => set({ state: 'ok', lastOkAt: Date.now(), lastError: null, consecutiveErrors: 0 }),
  setOffline: () => set(({ state }) => ({ state: state === 'error' ? 'error' : 'offline' })),
  setError: (message) =>
    set(({ consecutiveErrors }) => ({
      state: consecutiveErrors + 1 >= patience ? 'error' : 'offline',
      consecutiveErrors: consecutiveErrors + 1,
      lastError: message,
    })),
  setDisabled: () => set({ state: 'disabled', lastError: null, consecutiveErrors: 0, note: null }),
  setNote: (note, isPersonalApart) => set({ note, isPersonalApart }),
  setBehind: () => set(({ state }) => ({ state: state === 'ok' ? 'syncing' : state })),
}))
