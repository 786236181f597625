import { api } from '../lib/api/index.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { openNotified } from './openItem.ts'

/** A click on a banner opens what it was about; a delivered one may be about an item that the core has changed. */
export function followNotifications() {
  api.notifications.onOpen(({ ref }) => void openNotified(ref))
  api.notifications.onDelivered(() => void useWorkItemStore.getState().refresh())
}
