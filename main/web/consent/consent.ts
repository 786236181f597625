// The sites on which the browsing agent may act without asking, in `browser-consent.json`.
import type { BrowserConsent } from '../../../shared/browserAgent/events.ts'
import { isObject } from '../../../shared/records/common.ts'
import { readJsonFile, writeJsonFile } from '../../db/userData.ts'

const FILE = 'browser-consent.json'
export type ConsentGate = { ask: false; host: string } | { ask: true; host: string; label: string; rememberable: boolean }

/** By host; "constructor" is one as well. */
let grants: Map<string, string> | null = null

function known(): Map<string, string> {
  if (grants) return grants
  grants = new Map()
  const read = readJsonFile(FILE)
  if (isObject(read) && read.v === 1 && isObject(read.grants)) {
    for (const [host, grant] of Object.entries(read.grants)) {
      if (isObject(grant) && typeof grant.grantedAt === 'string') grants.set(host, grant.grantedAt)
    }
  }
  return grants
}

const save = () => writeJsonFile(FILE, { v: 1, grants: Object.fromEntries([...known()].map(([host, grantedAt]) => [host, { grantedAt }])) })

/** With its port: devices at home and programs of this computer differ by that alone. */
export const consentHostOf = (address: string): string | null =>
  URL.parse(address)
    ?.host.toLowerCase()
    .replace(/^www\./, '') || null

export const hasConsent = (host: string): boolean => known().has(host)

export function grantConsent(host: string): void {
  known().set(host, new Date().toISOString())
  try {
    save()
  } catch (error) {
    console.warn('[browser-agent] the list of allowed sites could not be written:', error)
  }
}
/** Fails when it could not be written: the next start would allow the site again. */
export function revokeConsent(host: string): void {
  known().delete(host)
  save()
}
export const listConsent = (): BrowserConsent[] =>
  [...known()].map(([host, grantedAt]) => ({ host, grantedAt })).sort((a, b) => a.host.localeCompare(b.host))

export function consentGate(address: string): ConsentGate {
  const host = consentHostOf(address)
  if (!host) return { ask: true, host: '', label: 'this page (it has no web address)', rememberable: false }
  return hasConsent(host) ? { ask: false, host } : { ask: true, host, label: host, rememberable: true }
}

/** For tests: the file is read again. */
export const forgetConsents = (): void => {
  grants = null
}
