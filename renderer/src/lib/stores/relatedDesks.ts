// Opens the dialog that says which other desks the assistant reads beside one desk.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

interface RelatedDesks {
  open: boolean
  taskId: string | null
  show(taskId: string): void
  hide(): void
}

export const useRelatedDesksStore = createWindowStore<RelatedDesks>((set) => ({
  open: false,
  taskId: null,
  show: (taskId) => set({ open: true, taskId }),
  hide: () => set({ open: false, taskId: null }),
}))
