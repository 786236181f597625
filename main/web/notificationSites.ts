// The sites that may notify from a browser, by their origin, in `web-notification-sites.json`. Connected applications always may.

import { isObject } from '../../shared/records/common.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'

const FILE = 'web-notification-sites.json'
let allowed: Set<string> | null = null

export function loadWebNotificationSites(): Set<string> {
  if (!allowed) {
    const read = readJsonFile(FILE)
    const list = isObject(read) && Array.isArray(read.allowed) ? read.allowed : []
    allowed = new Set(list.filter((origin) => typeof origin === 'string'))
  }
  return allowed
}

function originOf(address: string): string | null {
  const url = URL.parse(address)
  return url && /^https?:$/.test(url.protocol) ? url.origin : null
}

export function siteNotificationsAllowed(address: string): boolean {
  const origin = originOf(address)
  return origin !== null && loadWebNotificationSites().has(origin)
}
export const notificationsAllowed = (session: string, address: string): boolean =>
  session.startsWith('persist:connectedapp-') || siteNotificationsAllowed(address)

/** Whether the site may notify now. */
export function setSiteNotifications(address: string, on: boolean): boolean {
  const origin = originOf(address)
  if (!origin) return false
  const sites = loadWebNotificationSites()
  if (on) sites.add(origin)
  else sites.delete(origin)
  try {
    writeJsonFile(FILE, { allowed: [...sites].sort() })
  } catch (error) {
    console.warn('[webview] the list of sites that may notify could not be written:', error)
  }
  return on
}
