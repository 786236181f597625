// Right-clicks in web pages are answered with our own menu.
import { listNodes } from '../db/nodes.ts'
import { type Guest, type MenuClick, platform } from '../platform/contract.ts'
import { onNewGuest } from '../window/guests.ts'
import { runWebItem } from './runWebItem.ts'
import { forgetSurface, markPopup, surfaceOf } from './surfaces.ts'
import { buildWebMenu, type DeskChoice, isWorkSurface } from './webEntries.ts'

/** The desks on which something was done last come first. */
function listDesks(): DeskChoice[] {
  try {
    return listNodes()
      .filter((node) => node.kind === 'task' && !node.archived)
      .sort((a, b) => b.updatedAt - a.updatedAt)
      .map(({ id, title }) => ({ id, title }))
  } catch (error) {
    console.warn('[web-menu] the desks could not be listed:', error)
    return []
  }
}

async function answer(guest: Guest, click: MenuClick): Promise<void> {
  const surface = surfaceOf(guest)
  const history = await guest.canGo()
  const context = {
    surface,
    canGoBack: history.back,
    canGoForward: history.forward,
    development: !platform().host.packaged && process.env.NODE_ENV !== 'test',
    ...(isWorkSurface(surface) && { desks: listDesks() }),
  }
  if (guest.gone || guest.window.gone) return
  const entries = buildWebMenu(click, context, platform().host.os)
  if (!entries.length) return
  const chosen = await guest.window.showMenu(entries, await guest.pointInWindow(click))
  if (chosen) await runWebItem(guest, chosen, click)
}

export function startWebMenus(): void {
  onNewGuest((guest) => {
    guest.onMenuWanted((click) => {
      answer(guest, click).catch((error) => console.error('[web-menu] failed:', error))
    })
    guest.onGone(() => forgetSurface(guest.id))
  })
  platform().guests.onCard(markPopup)
}
