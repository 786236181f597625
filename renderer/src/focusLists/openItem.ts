// What a banner was about: an item, or else something in the calendar.
import { openFocusItem } from '../lib/services/focusItem.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

export async function openNotified(ref: string | null): Promise<void> {
  if (!ref) return
  const { items, refresh } = useWorkItemStore.getState()
  if (!items.some(({ id }) => id === ref)) await refresh()
  if (useWorkItemStore.getState().items.some(({ id }) => id === ref)) openFocusItem(ref)
  else useViewStore.getState().goCalendar()
}
