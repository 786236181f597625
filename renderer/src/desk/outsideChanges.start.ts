import { api } from '../lib/api/index.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'

/** An outside program or another device has changed desks: the open one is read again, and what the user is writing stays. */
export function followOutsideChanges() {
  api.widgets.onExternalChange((deskIds) => {
    const { deskId, loadForTask } = useWidgetStore.getState()
    if (deskId && deskIds.includes(deskId)) {
      loadForTask(deskId, { refresh: true }).catch((error: unknown) => console.warn('[desk] outside changes were not read', error))
    }
  })
}
