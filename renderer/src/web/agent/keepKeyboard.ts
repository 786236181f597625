// A press on a page takes the keyboard there. What the user is writing meanwhile must not go to the site, so it is given back.
import { api } from '../../lib/api/index.ts'
import { guestPanes } from '../../lib/guests/panes.ts'

const PRESS_MS = 1500

export function keepKeyboard(): void {
  api.browserAgent.onPress((wcId) => {
    const own = document.activeElement
    const page = guestPanes.card(wcId)?.element
    if (!page || !(own instanceof HTMLElement) || own === document.body || own.localName === 'controlledframe') return
    const giveBack = ({ target }: FocusEvent) => {
      if (target === page && own.isConnected) own.focus({ preventScroll: true })
    }
    addEventListener('focusin', giveBack)
    setTimeout(() => removeEventListener('focusin', giveBack), PRESS_MS)
  })
}
