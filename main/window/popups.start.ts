// Windows that sites open. A sign-in or a real pop-up stays a page of its own, with its opener, and lies as a card over the desk;
// a plain new tab is only a link.
import { deskPopups } from '../../bridge/families/deskPopups.ts'
import { isAuthUrl } from '../../shared/webAddress/signInAddress.ts'
import { tellWindow } from '../calls/events.ts'
import { type Guest, type PopupRequest, platform } from '../platform/contract.ts'
import { isAgentDriven } from '../web/agent/runs.ts'
import { setPopupDecision } from './guests.ts'

export interface DeskPopupInfo {
  id: string
  /** The guest that shows it. */
  guest: number
  url: string
  title: string
  preferredWidth: number
  preferredHeight: number
}
/** In the order in which they lie over each other. */
const open = new Map<string, { guest: Guest; info: DeskPopupInfo }>()

export function decidePopup({ opener, address, frameName, size, wants, hasOpener }: PopupRequest): 'card' | 'forward' | 'refuse' {
  // An agent goes on in the page that it was given.
  if (!hasOpener || isAgentDriven(opener.id)) return 'forward'
  // A window that is written to by its opener begins blank.
  if (!/^https?:/i.test(address) && !/^(about:blank.*)?$/.test(address)) return 'refuse'
  if (isAuthUrl(address) || frameName || size.width || size.height || wants === 'window') return 'card'
  return 'forward'
}

function show(guest: Guest, { size, wants }: PopupRequest) {
  const { window } = guest
  const isCompact = wants === 'window' || !!size.width || !!size.height
  const id = `dp-${guest.id}`
  const info = {
    id,
    guest: guest.id,
    url: guest.address(),
    title: guest.title(),
    preferredWidth: size.width || (isCompact ? 520 : 1180),
    preferredHeight: size.height || (isCompact ? 720 : 820),
  }
  open.set(id, { guest, info })
  let wasWeb = /^https?:/.test(info.url)
  const tell = () => tellWindow(window, deskPopups.onUpdated, info)
  guest.onMove((url) => {
    // The sign-in has handed back.
    if (wasWeb && /^about:blank([?#]|$)/.test(url)) return void guest.close()
    wasWeb ||= /^https?:/.test(url)
    info.url = url
    tell()
  })
  guest.onTitle((title) => {
    info.title = title
    tell()
  })
  guest.onKey((key, repeated) => {
    const isTop = [...open.keys()].at(-1) === id
    if (key !== 'Escape' || repeated || !isTop) return false
    void guest.close()
    return true
  })
  guest.onGone(() => {
    open.delete(id)
    tellWindow(window, deskPopups.onClosed, { id })
  })
  tellWindow(window, deskPopups.onOpened, info)
}

/** A window of its own would lose its opener, and no sign-in could end there. */
export const popupMode = () => ({ native: false, forcedByEnv: false, cardsOnly: true })
export const listPopups = () => [...open.values()].map(({ info }) => info)
export const closePopup = (id: string) => open.get(id)?.guest.close()
export function raisePopup(id: string) {
  const popup = open.get(id)
  if (!popup) return
  open.delete(id)
  open.set(id, popup)
}
export async function popupToBrowser(id: string) {
  const popup = open.get(id)
  if (popup && (await platform().system.openAddress(popup.info.url)).ok) await popup.guest.close()
}

export function startDeskPopups(): void {
  setPopupDecision(decidePopup)
  platform().guests.onCard(show)
}
