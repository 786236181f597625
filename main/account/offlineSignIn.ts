// A check of the last password, so that a known user gets in while the service cannot be reached. The password itself is kept nowhere.
import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { isObject } from '../../shared/records/common.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'

const FILE = 'account-offline.json'
const COST: ScryptOptions = { N: 32_768, r: 8, p: 1, maxmem: 64 * 2 ** 20 }
const HASH_BYTES = 32

interface Check {
  email: string
  salt: string
  hash: string
}
const plain = (email: string) => email.trim().toLowerCase()

const derive = (password: string, salt: Buffer) =>
  new Promise<Buffer>((done, fail) => {
    scrypt(password, salt, HASH_BYTES, COST, (error, key) => (error ? fail(error) : done(key)))
  })

async function readCheck(): Promise<Check | null> {
  const file = readJsonFile(FILE)
  if (!isObject(file) || file.v !== 1 || typeof file.data !== 'string') return null
  const check: unknown = JSON.parse(await platform().secrets.open(Buffer.from(file.data, 'base64')))
  if (!isObject(check) || check.v !== 1) return null
  const { email, salt, hash } = check
  return typeof email === 'string' && typeof salt === 'string' && typeof hash === 'string' ? { email, salt, hash } : null
}

export async function offlineSignInEmail(): Promise<string | null> {
  return (await readCheck().catch(() => null))?.email ?? null
}

export async function rememberOfflineSignIn(email: string, password: string): Promise<boolean> {
  if (!plain(email) || !password) return false
  try {
    const { secrets } = platform()
    if (!(await secrets.available())) return false
    const salt = randomBytes(16)
    const hash = await derive(password, salt)
    const check = { v: 1, email: plain(email), salt: salt.toString('base64'), hash: hash.toString('base64') }
    writeJsonFile(FILE, { v: 1, data: Buffer.from(await secrets.seal(JSON.stringify(check))).toString('base64') })
    return true
  } catch {
    return false
  }
}

export async function verifyOfflineSignIn(email: string, password: string): Promise<boolean> {
  try {
    const check = await readCheck()
    if (!check || !password || check.email !== plain(email)) return false
    const kept = Buffer.from(check.hash, 'base64')
    const given = await derive(password, Buffer.from(check.salt, 'base64'))
    return kept.length === given.length && timingSafeEqual(kept, given)
  } catch {
    return false
  }
}
