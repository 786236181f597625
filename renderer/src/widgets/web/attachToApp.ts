import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { api } from '../../lib/api/index.ts'
import { guestIdOfWidget } from '../../lib/guests/deskWebviews.ts'
import { guestPanes } from '../../lib/guests/panes.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { readPlace } from '../../web/index.ts'

const TYPED = {
  title: 'Add this site to your apps?',
  body: 'It loads anew there, and what you have typed into it is lost.',
  confirmLabel: 'Add it',
}

/** Links the site to the connected application of its host, which is made when there is none. */
export async function attachToConnectedApp(widgetId: string): Promise<void> {
  const widget = widgetById(widgetId)
  const url = widget && toHttpUrl(widget.content)
  if (!widget || !url || widget.sourceAppId) return
  const guest = guestIdOfWidget(widgetId)
  const pane = guest === null ? null : guestPanes.card(guest)
  // An application has a session of its own, so the site begins anew there.
  if (pane && !(await readPlace(pane)) && !(await askToConfirm(TYPED))) return
  const host = url.hostname.replace(/^www\./, '')
  const { create, refresh } = useConnectedAppStore.getState()
  const known = await api.connectedApps.findByHostname(host)
  if (!known) await create({ title: widget.title.trim() || host, url: url.href, icon: 'apps', kind: 'web' })
  const app = known ?? (await api.connectedApps.findByHostname(host))
  await refresh()
  if (!app) return
  await api.sessions.takeAlong(app.id, url.href).catch((error: unknown) => console.warn('[apps] the sign-in stayed behind:', error))
  await useWidgetStore.getState().update(widgetId, { sourceAppId: app.id })
}
