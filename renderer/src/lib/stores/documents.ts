// The documents of the active organisation, without their bodies.
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../store/createWindowStore.ts'

interface DocumentsState {
  list: DocumentMeta[]
  loadingList: boolean
  refresh(): Promise<void>
}

export const useDocumentsStore = createWindowStore<DocumentsState>((set) => ({
  list: [],
  loadingList: false,
  async refresh() {
    set({ loadingList: true })
    try {
      set({ list: await api.documents.list() })
    } finally {
      set({ loadingList: false })
    }
  },
}))
