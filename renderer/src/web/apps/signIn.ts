// Whether a site wants its user to sign in, as far as it can be seen from outside.
import type { GuestPane } from '../../lib/guests/panes.ts'
import { useAppLivenessStore } from '../../lib/stores/appLiveness.ts'

const WAIT_MS = 3000
const HAS_PASSWORD_FIELD = "[...document.querySelectorAll('input[type=password]')].some((field) => field.offsetParent)"

/** A page that does not answer has none. */
export async function hasPasswordField(pane: GuestPane): Promise<boolean> {
  const late = new Promise<false>((done) => {
    setTimeout(done, WAIT_MS, false)
  })
  return Promise.race([pane.run<boolean>(HAS_PASSWORD_FIELD).then(Boolean, () => false), late])
}

export async function observeSignIn(pane: GuestPane, appId: string, title: string): Promise<void> {
  const url = pane.address()
  if (!/^https?:/i.test(url)) return
  const found = await hasPasswordField(pane)
  useAppLivenessStore.getState().observeSignIn(appId, { url, title, hasPasswordField: found })
}
