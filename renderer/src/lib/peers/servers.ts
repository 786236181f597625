// How two computers find each other: the servers that the account service names, and those that are set on this computer.
import type { Result } from '../../../../shared/records/common.ts'
import type { CallServers } from '../../../../shared/service/people.ts'
import { askAccountService } from '../cloud/accountService.ts'
import { forgetStored, readStored, writeStored } from '../storeKit/stored.ts'
import { useAccountStore } from '../stores/account.ts'

export const PUBLIC_STUN: readonly string[] = ['stun:stun.l.google.com:19302', 'stun:stun1.l.google.com:19302']
/** A list of STUN addresses in place of the public ones; an empty list asks nobody. */
const KEY = 'zv.calls.stun'
/** Nobody waits longer for a server that may not even be needed. */
const LONGEST_WAIT_MS = 2000

/** The browser refuses to make any connection at all with an address that is none. */
function isStunAddress(text: unknown): text is string {
  const found = typeof text === 'string' && /^stuns?:(?:\[[\da-f:.]+\]|[a-z\d](?:[a-z\d.-]*[a-z\d])?)(?::(\d{1,5}))?$/i.exec(text)
  return !!found && Number(found[1] ?? 1) <= 65_535
}
export function stunAddresses(): readonly string[] {
  const stored = readStored(KEY)
  return Array.isArray(stored) ? stored.filter(isStunAddress) : PUBLIC_STUN
}
/** As somebody types them. */
export function readStunAddresses(text: string): Result<{ addresses: string[] }> {
  const addresses = text
    .split(/[\s,;]+/)
    .filter(Boolean)
    .map((part) => (/^stuns?:/i.test(part) ? part : `stun:${part}`))
  const wrong = addresses.find((address) => !isStunAddress(address))
  if (wrong) return { ok: false, error: `“${wrong}” is no address of a STUN server. One looks like stun:stun.example.org:3478.` }
  return { ok: true, addresses: [...new Set(addresses)] }
}
/** From the next call on. */
export function keepStunAddresses(addresses: readonly string[]): void {
  if (addresses.join() === PUBLIC_STUN.join()) forgetStored(KEY)
  else writeStored(KEY, addresses)
}

async function relays(): Promise<RTCIceServer[]> {
  const { sessionToken } = useAccountStore.getState()
  if (!sessionToken) return []
  const asked = askAccountService(sessionToken, '/calls/servers').then((answer) => (answer as CallServers).iceServers ?? [])
  const late = new Promise<RTCIceServer[]>((done) => setTimeout(done, LONGEST_WAIT_MS, []))
  return Promise.race([asked, late]).catch((error: unknown) => {
    console.warn('[calls] no relay could be asked for:', error)
    return []
  })
}

export async function connectionSettings(): Promise<RTCConfiguration> {
  const urls = [...stunAddresses()]
  return { iceServers: [...(urls.length ? [{ urls }] : []), ...(await relays())] }
}
