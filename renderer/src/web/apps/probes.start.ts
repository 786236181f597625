// Looks into each connected application that shows an unread count, one pass after another, without showing it.
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import { type GuestPane, guestLayer, guestPanes } from '../../lib/guests/panes.ts'
import { isSignInPage, useAppLivenessStore } from '../../lib/stores/appLiveness.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { observeSignIn } from './signIn.ts'
import { LOOK, type Seen, unreadOf } from './unread.ts'

const FIRST_MS = 8000
const SETTLE_MS = 6000
const LONGEST_MS = 45_000
const AT_ONCE = 2
const BETWEEN_MS = 10 * 60_000
/** Ends the look into an application. */
const underWay = new Map<string, () => void>()

async function look(app: ConnectedApp, isOver: () => boolean): Promise<void> {
  const { report, reportCount, releaseMessageClaim, setLiveness } = useAppLivenessStore.getState()
  const pane = await guestPanes.open(app.url, `persist:connectedapp-${app.id}`, { popups: false, unseen: true })
  if (!pane) return setLiveness(app.id, 'asleep')
  // Within the window, since a page that is off screen draws no counts.
  pane.element.style.cssText =
    'position: absolute; right: 0; bottom: 0; width: 480px; height: 360px; opacity: 0; pointer-events: none; z-index: -1'
  pane.element.setAttribute('aria-hidden', 'true')
  pane.element.dataset.testid = `app-notification-probe-${app.id}`
  void pane.site.then((site) => site.setAudioMuted?.(true))
  let title = ''
  await new Promise<void>((done) => {
    let settle = setTimeout(done, LONGEST_MS)
    underWay.set(app.id, done)
    const again = () => {
      clearTimeout(settle)
      settle = setTimeout(done, SETTLE_MS)
    }
    pane.onTitle((name) => {
      title = name
      if (!isOver()) report(app.id, name)
      again()
    })
    pane.on('failed', () => {
      setLiveness(app.id, 'asleep')
      done()
    })
    pane.on('loaded', () => void read(pane, app).then((goesOn) => (goesOn ? again() : done())))
    setTimeout(done, LONGEST_MS)
    guestLayer().append(pane.element)
  })
  const isWanted = underWay.delete(app.id)
  if (isWanted && !isOver()) await observeSignIn(pane, app.id, title).catch(() => {})
  pane.element.remove()

  async function read(of: GuestPane, { id, url }: ConnectedApp): Promise<boolean> {
    const seen = await of.run<Seen>(LOOK).catch(() => undefined)
    if (isOver()) return false
    if (!seen) {
      setLiveness(id, 'asleep')
      return false
    }
    const address = of.address() || url
    const signedOut = isSignInPage({ url: address, title, hasPasswordField: seen.password })
    setLiveness(id, signedOut ? 'signed-out' : 'live', address)
    if (signedOut) return false
    const count = unreadOf(seen.labels)
    if (count === null) releaseMessageClaim(id)
    else reportCount(id, count, 'messages')
    return true
  }
}

const isProbed = ({ kind, notifications, url }: ConnectedApp) => notifications && kind !== 'local' && /^https?:/i.test(url)

export function probeConnectedApps(): void {
  if (!guestPanes.available) return
  let round = 0
  let timer: ReturnType<typeof setTimeout>
  let ids = ''
  const pass = async (own: number) => {
    const isOver = () => own !== round
    const { view } = useViewStore.getState()
    // The application's own screen reports already.
    const open = view.kind === 'connected-app' ? view.appId : null
    const queue = useConnectedAppStore.getState().apps.filter((app) => isProbed(app) && app.id !== open)
    const work = async () => {
      for (let app = queue.shift(); app && !isOver(); app = queue.shift()) await look(app, isOver).catch(() => {})
    }
    await Promise.all(Array.from({ length: AT_ONCE }, work))
    if (!isOver()) timer = setTimeout(() => void pass(own), BETWEEN_MS)
  }
  const follow = () => {
    const { apps } = useConnectedAppStore.getState()
    const now = apps.flatMap((app) => (isProbed(app) ? [app.id] : [])).join()
    if (now === ids) return
    ids = now
    clearTimeout(timer)
    const own = ++round
    // Each begins anew: one that was removed must not go on in its session.
    for (const end of [...underWay.values()]) end()
    underWay.clear()
    for (const app of apps) if (!isProbed(app)) useAppLivenessStore.getState().setLiveness(app.id, 'asleep')
    if (now) timer = setTimeout(() => void pass(own), FIRST_MS)
  }
  useConnectedAppStore.subscribe(follow)
  follow()
}
