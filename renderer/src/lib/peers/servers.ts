// How two computers find each other: the servers that the account service names, and those that are set on this computer.
import type { CallServers } from '../../../../shared/service/people.ts'
import { askAccountService } from '../cloud/accountService.ts'
import { readStored } from '../storeKit/stored.ts'
import { useAccountStore } from '../stores/account.ts'

const PUBLIC: readonly string[] = ['stun:stun.l.google.com:19302', 'stun:stun1.l.google.com:19302']
/** A list of STUN addresses in place of the public ones; an empty list asks nobody. */
const KEY = 'zv.calls.stun'
/** Nobody waits longer for a server that may not even be needed. */
const LONGEST_WAIT_MS = 2000

function stunAddresses(): readonly string[] {
  const stored = readStored(KEY)
  return Array.isArray(stored) ? stored.filter((address) => typeof address === 'string' && /^stuns?:/.test(address)) : PUBLIC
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
