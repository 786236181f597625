import { api } from '../lib/api/index.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../lib/stores/wires.ts'

/** An outside program or another device has changed desks: the open one is read again, and what the user is writing stays. */
export function followOutsideChanges() {
  api.widgets.onExternalChange((deskIds) => {
    const { deskId, loadForTask } = useWidgetStore.getState()
    // Without names it may be any of them.
    if (!deskId || (deskIds.length > 0 && !deskIds.includes(deskId))) return
    Promise.all([loadForTask(deskId, { refresh: true }), useWidgetLinkStore.getState().loadForTask(deskId)]).catch((error: unknown) =>
      console.warn('[desk] outside changes were not read', error),
    )
  })
}
