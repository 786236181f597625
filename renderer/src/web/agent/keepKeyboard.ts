// A press on a page takes the keyboard there. What the user is writing meanwhile must not go to the site, so it is given back.
import { api } from '../../lib/api/index.ts'
import { guestPanes } from '../../lib/guests/panes.ts'

const PRESS_MS = 1500
const LOOK_MS = 20

export function keepKeyboard(): void {
  api.browserAgent.onPress((wcId) => {
    const own = document.activeElement
    const page = guestPanes.card(wcId)?.element
    if (!page || !(own instanceof HTMLElement) || own === document.body || own.localName === 'iframe') return
    // Nothing tells when a guest takes it.
    const timer = setInterval(() => {
      if (document.activeElement !== page) return
      clearInterval(timer)
      if (own.isConnected) own.focus({ preventScroll: true })
    }, LOOK_MS)
    setTimeout(clearInterval, PRESS_MS, timer)
  })
}
