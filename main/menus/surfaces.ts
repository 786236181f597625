// Which web pages show where: the window marks those that it places itself.
import type { WebSurface } from '../../bridge/families/webMenu.ts'
import { type Guest, platform } from '../platform/contract.ts'

const marks = new Map<number, WebSurface>()
const surfaces: readonly unknown[] = ['desk', 'browser', 'connected-app', 'popup'] satisfies WebSurface[]

export function setSurface(guest: unknown, surface: unknown): { ok: boolean } {
  if (typeof guest !== 'number') return { ok: false }
  if (surface === null) marks.delete(guest)
  else if (surfaces.includes(surface) && platform().guests.get(guest)) marks.set(guest, surface as WebSurface)
  return { ok: true }
}

export const forgetSurface = (guest: number) => void marks.delete(guest)
export const surfaceOf = (guest: Guest): WebSurface =>
  marks.get(guest.id) ?? (guest.session.name.includes('connectedapp-') ? 'connected-app' : 'browser')
export const markPopup = (guest: Guest) => void marks.set(guest.id, 'popup')
