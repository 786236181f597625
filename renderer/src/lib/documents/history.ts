// Whose earlier versions are being looked at.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

interface DocHistoryState {
  docId: string | null
  open(docId: string): void
  close(): void
}

export const useDocHistoryStore = createWindowStore<DocHistoryState>((set) => ({
  docId: null,
  open: (docId) => set({ docId }),
  close: () => set({ docId: null }),
}))
