// The live pages on the desk, by the number of their guest and by the widget that shows them.
import { api } from '../api/index.ts'
import { guestPanes } from './panes.ts'

interface DeskWebview {
  widgetId: string
  element: HTMLElement
}
const MOST_TEXT = 12_000
const shown = new Map<number, DeskWebview>()
const tellCore = (guest: number, surface: 'desk' | null) => void api.webMenu.setSurface(guest, surface).catch(() => {})

export function registerDeskWebview(guestId: number, widgetId: string, element: HTMLElement) {
  shown.set(guestId, { widgetId, element })
  tellCore(guestId, 'desk')
}

export function unregisterDeskWebview(widgetId: string) {
  for (const [guest, entry] of shown) {
    if (entry.widgetId !== widgetId) continue
    shown.delete(guest)
    tellCore(guest, null)
  }
}

export const deskWebviewByGuest = (guestId: number): DeskWebview | null => shown.get(guestId) ?? null
export const guestIdOfWidget = (widgetId: string): number | null => [...shown].find(([, entry]) => entry.widgetId === widgetId)?.[0] ?? null

/** What can be read on the page; null when there is none, or it is blank. */
export async function readWebviewText(widgetId: string): Promise<string | null> {
  const guest = guestIdOfWidget(widgetId)
  const pane = guest === null ? null : guestPanes.card(guest)
  const text = await pane?.run<string>("document.body ? document.body.innerText : ''").catch(() => null)
  return typeof text === 'string' && text.trim() ? text.slice(0, MOST_TEXT) : null
}
