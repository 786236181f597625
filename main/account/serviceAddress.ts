// Where the account service is: the environment says so first, then the setting, then the build.
import { isObject } from '../../shared/records/common.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'

const FILE = 'account-service.json'
const built = firstWord(import.meta.env?.VITE_CLOUD_URL)

function firstWord(text: unknown): string {
  return typeof text === 'string' ? (text.trim().split(/\s/)[0] ?? '').replace(/\/+$/, '') : ''
}

function readSetting(): string {
  const file = readJsonFile(FILE)
  return isObject(file) ? firstWord(file.address) : ''
}

export function serviceAddress(): { address: string; isFixed: boolean } {
  const fixed = firstWord(process.env.ZV_SIGNAL_URL)
  return { address: fixed || readSetting() || firstWord(process.env.SIGNAL_HTTP_URL) || built, isFixed: fixed !== '' }
}

const LOOPBACK = /^(localhost|[a-z0-9-]+\.localhost|127(\.\d{1,3}){3}|\[::1\])$/
/** Passwords and sessions go over the net only where nobody can read along. */
export function isPrivateRoad(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address)
  return protocol === 'https:' || (protocol === 'http:' && LOOPBACK.test(hostname))
}

export type AddressAnswer = { ok: true; address: string } | { ok: false; error: string }
export function setServiceAddress(text: string): AddressAnswer {
  const typed = text.trim()
  // A service on this very computer has no certificate.
  const scheme = LOOPBACK.test(typed.split(/[:/]/)[0] ?? '') ? 'http' : 'https'
  const address = typed && firstWord(typed.includes('://') ? typed : `${scheme}://${typed}`)
  if (address && !URL.canParse(address)) return { ok: false, error: 'This is no address. It looks like https://desk.example.org.' }
  if (address && !isPrivateRoad(address))
    return { ok: false, error: 'The address has to begin with https://, or others could read your password on the way.' }
  writeJsonFile(FILE, { address })
  return { ok: true, address: serviceAddress().address }
}

/** Null for anything that would lead away from the service. */
export function addressOnService(path: string): URL | null {
  const { address } = serviceAddress()
  if (!isPrivateRoad(address) || !/^\/(?![/\\])/.test(path)) return null
  const base = new URL(address)
  const full = URL.canParse(address + path) ? new URL(address + path) : null
  return full?.origin === base.origin ? full : null
}
