// The rules for every guest page: where it may go, what it may use and what happens when it opens a window.
import { webview } from '../../bridge/families/webview.ts'
import { tellWindow } from '../calls/events.ts'
import { leadsOutside } from '../files/outside.ts'
import type { Guest, GuestRules, PopupRequest, Session } from '../platform/contract.ts'
import { decideDownload, decidePermission } from './permissions.ts'

const protocolOf = (address: string) => (URL.canParse(address) ? new URL(address).protocol : '')

type Prepare = (guest: Guest) => void
const preparations = new Set<Prepare>()
/** For services that want to see each guest before its first request. One that fails does not stop the others. */
export function onNewGuest(prepare: Prepare): () => void {
  preparations.add(prepare)
  return () => preparations.delete(prepare)
}

type Decide = (request: PopupRequest) => 'card' | 'window' | 'forward' | 'refuse'
let decidePopup: Decide = () => 'forward'
export function setPopupDecision(decide: Decide): void {
  decidePopup = decide
}

const guarded = new WeakSet<Session>()
function guardDownloads(session: Session): void {
  if (guarded.has(session)) return
  guarded.add(session)
  session.onDownload(decideDownload)
}

export const guestRules: GuestRules = {
  admit(address) {
    const refused = /^(file|blob):$/.test(protocolOf(address))
    if (refused) console.log(`[webview] refused a guest loading from ${address.trim().slice(0, 12)}`)
    return !refused
  },
  prepare(guest) {
    const { session } = guest
    for (const step of [
      () => guardDownloads(session),
      () => session.decide((permission, address, guest) => decidePermission(session.name, permission, address, guest)),
      ...preparations,
    ]) {
      try {
        step(guest)
      } catch (error) {
        console.error('[webview] a preparation failed:', error)
      }
    }
  },
  isInside: async (address) =>
    // A name that nobody knows leads nowhere.
    URL.canParse(address) && !(await leadsOutside(new URL(address)).catch(() => true)),
  openWindow(request) {
    const decision = decidePopup(request)
    if (decision !== 'forward') return decision
    const { opener, address, wants } = request
    const inBackground = wants === 'back-tab'
    if (/^https?:$/.test(protocolOf(address)))
      tellWindow(opener.window, webview.onLinkClicked, { sourceWebContentsId: opener.id, url: address, inBackground })
    return 'refuse'
  },
}
