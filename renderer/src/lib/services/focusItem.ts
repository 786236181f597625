// Opens the editor of one item of Focus, from anywhere.
import { api } from '../api/index.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export const useOpenItemStore = createWindowStore<{ itemId: string | null }>(() => ({ itemId: null }))

export function openFocusItem(itemId: string): void {
  useOpenItemStore.setState({ itemId })
  api.workItems.markRead(itemId).catch(() => {})
}
