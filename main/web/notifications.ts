// Notifications of sites, by the system and in the site's own name, for those that may.
import { cutText } from '../../shared/cutText.ts'
import { type Guest, platform, type Session } from '../platform/contract.ts'
import { onNewGuest } from '../window/guests.ts'
import { notificationsAllowed } from './notificationSites.ts'
import page from './pageNotifications.js?raw'

const MOST_TITLE = 120
const MOST_BODY = 400
const offered = new WeakSet<Session>()

const textOf = (value: unknown, most: number) => cutText(typeof value === 'string' ? value.trim() : '', most)

/** What the site hears: true when it was pressed, null when it may not notify. */
function answer(guest: Guest, value: unknown, reply: (value: unknown) => void): void {
  const { notify, title, body } = (value ?? {}) as Record<string, unknown>
  if (notify !== 'state' && notify !== 'show') return
  const address = guest.address()
  const mayNotify = notificationsAllowed(guest.session.name, address)
  const { system } = platform()
  if (notify === 'state') reply(mayNotify)
  else if (!mayNotify || !system.canNotify()) reply(null)
  else {
    const host = URL.parse(address)?.host ?? ''
    system.notify(`${host}: ${textOf(title, MOST_TITLE)}`, textOf(body, MOST_BODY), () => {
      void guest.window.bringForward()
      reply(true)
    })
  }
}

export function offerNotifications(): void {
  onNewGuest(({ session }) => {
    if (offered.has(session)) return
    offered.add(session)
    session.addPageScript('ombrix-notifications', page)
    session.onPageScript(answer)
  })
}
