import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { api } from '../../lib/api/index.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'

/** Links the site to the connected application of its host, which is made when there is none. */
export async function attachToConnectedApp(widgetId: string): Promise<void> {
  const widget = widgetById(widgetId)
  const url = widget && toHttpUrl(widget.content)
  if (!widget || !url || widget.sourceAppId) return
  const host = url.hostname.replace(/^www\./, '')
  const { create, refresh } = useConnectedAppStore.getState()
  const known = await api.connectedApps.findByHostname(host)
  if (!known) await create({ title: widget.title.trim() || host, url: url.href, icon: 'apps', kind: 'web' })
  const app = known ?? (await api.connectedApps.findByHostname(host))
  await refresh()
  if (app) await useWidgetStore.getState().update(widgetId, { sourceAppId: app.id })
}
