// Which sites may notify, as far as it is known here: a menu can't wait for the core.
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'

const known = new Map<string, boolean>()
const originOf = (address: string) => URL.parse(address)?.origin ?? ''

/** Asked when a site is shown, so that its menu knows. */
export function learnSiteNotifications(address: string): void {
  const origin = originOf(address)
  if (!/^https?:/.test(origin) || known.has(origin)) return
  known.set(origin, false)
  api.webNotifications.get(address).then(
    (on) => known.set(origin, on),
    () => known.delete(origin),
  )
}

export const mayNotify = (address: string): boolean => known.get(originOf(address)) === true

export function toggleSiteNotifications(address: string): void {
  const on = !mayNotify(address)
  api.webNotifications.set(address, on).then(
    (now) => known.set(originOf(address), now),
    () => showNotice({ text: 'That could not be saved. Please try again.', icon: 'error' }, 8000),
  )
}
