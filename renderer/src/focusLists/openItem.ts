// Opens the editor of one item, from anywhere.
import { api } from '../lib/api/index.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'

interface OpenItemState {
  itemId: string | null
}
export const useOpenItemStore = createWindowStore<OpenItemState>(() => ({ itemId: null }))

export function openFocusItem(itemId: string): void {
  useOpenItemStore.setState({ itemId })
  api.workItems.markRead(itemId).catch(() => {})
}

/** What a banner was about, when it is an item. */
export async function openNotified(ref: string | null): Promise<void> {
  if (!ref) return
  const { items, refresh } = useWorkItemStore.getState()
  if (!items.some(({ id }) => id === ref)) await refresh()
  if (useWorkItemStore.getState().items.some(({ id }) => id === ref)) openFocusItem(ref)
}
