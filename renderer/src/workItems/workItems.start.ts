import { useWorkItemStore } from '../lib/stores/workItems.ts'

export function loadWorkItems() {
  return useWorkItemStore.getState().refresh()
}
