// A site that was allowed the camera or the microphone goes on with them when its user goes elsewhere, as in a call. They are told.
import { api } from '../../lib/api/index.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { showNotice, useNoticeStore, type WindowNotice } from '../../lib/notice/notices.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

/** Another view of the same desk takes it over within a moment. */
const SETTLED_MS = 800

async function goTo(slotId: string): Promise<void> {
  const view = useViewStore.getState()
  const [, appId] = /^connected-app-(.+)$/.exec(slotId) ?? []
  if (appId) return view.goConnectedApp(appId)
  const widget = await api.widgets.get(slotId)
  if (!widget?.taskId) return view.go({ kind: 'browser' })
  await view.goTask(widget.taskId)
  useWidgetStore.getState().focusOn(slotId)
}

let told: { slotId: string; notice: WindowNotice | null } | null = null

/** Its user is back. */
export function endFilmingNotice(slotId: string): void {
  if (told?.slotId !== slotId) return
  useNoticeStore.getState().clear(told.notice)
  told = null
}

export function tellOfFilming(slotId: string, pane: GuestPane, isAway: () => boolean): void {
  if (!pane.films()) return
  setTimeout(() => {
    if (!isAway() || !pane.films()) return
    const host = URL.parse(pane.address())?.host ?? 'A site'
    showNotice({ text: `${host} may still see and hear you.`, icon: 'videocam', action: { label: 'Back to it', run: () => goTo(slotId) } })
    told = { slotId, notice: useNoticeStore.getState().notice }
  }, SETTLED_MS)
}
