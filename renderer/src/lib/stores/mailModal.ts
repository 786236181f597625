// The message that is read over whatever screen is showing: widgets, notices and search results open it here.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

interface MailModalState {
  uid: number | null
  open(uid: number): void
  close(): void
}
export const useMailModalStore = createWindowStore<MailModalState>((set) => ({
  uid: null,
  open: (uid) => set({ uid }),
  close: () => set({ uid: null }),
}))
