// Signs a removed application out on this computer: everything that its sites have kept here goes.
import { api } from '../api/index.ts'
import { guestLayer, guestPanes } from './panes.ts'

/** What this browser can clear. An unknown name refuses all of them. */
const ALL = ['cache', 'cookies', 'fileSystems', 'indexedDB', 'localStorage', 'persistentCookies', 'sessionCookies']

export async function clearSession(appId: string): Promise<void> {
  const pane = await guestPanes.open('about:blank', `persist:connectedapp-${appId}`, { popups: false, unseen: true })
  if (!pane) return
  pane.element.style.cssText = 'position: absolute; width: 1px; height: 1px; opacity: 0; pointer-events: none'
  guestLayer().append(pane.element)
  try {
    await pane.id
    const site = await pane.site
    await site.clearData?.({ since: 0 }, Object.fromEntries(ALL.map((kind) => [kind, true])))
    await api.sessions.forget(appId)
  } finally {
    pane.element.remove()
  }
}
