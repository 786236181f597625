// Puts a sign-in from the vault into a site's form: only on the site it belongs to, and only into empty fields.
import type { VaultEntry, VaultSecret } from '../../../../shared/records/vault.ts'
import { api } from '../../lib/api/index.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'

const plainHost = (host: string) => host.toLowerCase().replace(/^www\./, '')

/** A password that travels unencrypted is read by anyone on the way: only an application that is http itself gets one there. */
function belongs(address: string, site: URL): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname, port } = new URL(address)
  const [host, bound] = [plainHost(hostname), plainHost(site.hostname)]
  // Devices at home and programs of this computer differ by their port alone.
  return (protocol === 'https:' || protocol === site.protocol) && port === site.port && (host === bound || host.endsWith(`.${bound}`))
}

/**
 * Runs in the page, which may have changed since it was looked at and so is checked again. Strict, since functions that a
 * hostile page has replaced could read the text of a caller that is not.
 */
export function buildAutofillScript(username: string, password: string, expectedHost: string, plainHttp = false, port = ''): string {
  const given = [username, password, plainHost(expectedHost), plainHttp, port].map((value) => JSON.stringify(value)).join(', ')
  return `((username, password, expected, plainHttp, port) => {
    'use strict'
    try {
      const host = location.hostname.toLowerCase().replace(/^www\\./, '')
      if (expected && host !== expected && !host.endsWith('.' + expected)) return false
      if (expected && (location.port || '') !== port) return false
      if (location.protocol !== 'https:' && !(plainHttp && location.protocol === 'http:')) return false
      const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set
      const fill = (value, selectors) => {
        const field = selectors.map((selector) => document.querySelector(selector)).find(Boolean)
        if (!field || field.value || !value) return false
        set.call(field, value)
        for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
        return true
      }
      const named = fill(username, ['input[autocomplete="username"]', 'input[autocomplete="email"]', 'input[type="email"]',
        'input[name*="email" i]', 'input[name*="user" i]', 'input[id*="email" i]', 'input[id*="user" i]'])
      return fill(password, ['input[autocomplete="current-password"]', 'input[autocomplete="password"]', 'input[type="password"]']) || named
    } catch {
      return false
    }
  })(${given})`
}

/** `site` is the application's own address. True when a field was filled. */
export async function autofillFromVault(
  guest: Pick<GuestPane, 'address' | 'run'> | null,
  entry: Pick<VaultEntry, 'username' | 'iv' | 'ciphertext'> | undefined,
  site: string,
): Promise<boolean> {
  if (!guest || !entry || !URL.canParse(site)) return false
  const own = new URL(site)
  if (!belongs(guest.address(), own)) return false
  try {
    if (!(await api.vault.isUnlocked())) return false
    const text = await api.vault.decrypt(entry.iv, entry.ciphertext)
    if (!text) return false
    const { password = '' } = JSON.parse(text) as VaultSecret
    const username = entry.username ?? ''
    if (!username && !password) return false
    return (await guest.run<boolean>(buildAutofillScript(username, password, own.hostname, own.protocol === 'http:', own.port))) === true
  } catch {
    return false
  }
}
