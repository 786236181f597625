// Ways past typing the master password: the vault's key, sealed by the system's keyring and given back once the system
// has made sure who asks. The master password always works as well.
import { rmSync } from 'node:fs'
import { isObject, type Result } from '../../shared/records/common.ts'
import type { UnlockMethodInfo } from '../../shared/records/vault.ts'
import { readJsonFile, userDataPath, writeJsonFile } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'
import { KEY_LEN_BYTES } from './envelope.ts'
import { getUnlockedKeyCopy } from './key.ts'

const FILE = 'vault-unlock.json'

export interface UnlockMethod {
  id: string
  label: string
  detail: string
  /** Why it cannot be used on this computer; null when it can. */
  unavailable(): Promise<string | null>
  /** Rejects when the user cancels. */
  authorise(reason: string): Promise<void>
}

const NO_TOUCH_ID = 'Touch ID is not available on this Mac.'
const touchId: UnlockMethod = {
  id: 'biometric',
  label: 'Touch ID',
  detail:
    'Unlock with your fingerprint instead of typing the master password. The key is kept in your login keychain, so this is a ' +
    'convenience gate rather than extra encryption — your master password still works, and is still what protects the vault.',
  async unavailable() {
    const { host, secrets } = platform()
    if (host.os !== 'darwin') return 'Touch ID is macOS only.'
    if (!(await secrets.available())) return 'This machine cannot encrypt locally, so the key cannot be stored safely.'
    return NO_TOUCH_ID
  },
  authorise: () => Promise.reject(new Error(NO_TOUCH_ID)),
}

export const unlockMethods: UnlockMethod[] = [touchId]

function readWrapped(): Record<string, string> {
  const file = readJsonFile(FILE)
  const wrapped = isObject(file) && isObject(file.wrapped) ? file.wrapped : {}
  return Object.fromEntries(Object.entries(wrapped).filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
}
const writeWrapped = (wrapped: Record<string, string>) => writeJsonFile(FILE, { v: 1, wrapped })

const fail = (error: string) => ({ ok: false, error }) as const

async function findUsable(id: string): Promise<UnlockMethod | string> {
  const method = unlockMethods.find((one) => one.id === id)
  return method ? ((await method.unavailable()) ?? method) : `Unknown unlock method "${id}".`
}

export function listUnlockMethods(): Promise<UnlockMethodInfo[]> {
  const wrapped = readWrapped()
  return Promise.all(
    unlockMethods.map(async ({ id, label, detail, unavailable }) => {
      const reason = await unavailable()
      return {
        id,
        label,
        detail,
        available: reason === null,
        enrolled: id in wrapped,
        ...(reason !== null && { unavailableReason: reason }),
      }
    }),
  )
}

/** The key remains the caller's to wipe. */
export async function enrollUnlockMethod(id: string, key: Buffer): Promise<Result> {
  const method = await findUsable(id)
  if (typeof method === 'string') return fail(method)
  let sealed: string
  try {
    sealed = Buffer.from(await platform().secrets.seal(key.toString('base64'))).toString('base64')
  } catch (error) {
    return fail(error instanceof Error ? error.message : String(error))
  }
  try {
    writeWrapped({ ...readWrapped(), [id]: sealed })
    return { ok: true }
  } catch (error) {
    console.error('[vault] an unlock method could not be saved:', error)
    return fail(`${method.label} could not be set up, because the file for it could not be written.`)
  }
}

/** The key is the caller's to wipe. */
export async function unlockWithMethod(
  id: string,
  reason: string,
): Promise<{ ok: true; key: Buffer } | { ok: false; error: string; cancelled?: true }> {
  const method = await findUsable(id)
  if (typeof method === 'string') return fail(method)
  const sealed = readWrapped()[id]
  if (!sealed) return fail('Not set up on this machine.')
  try {
    await method.authorise(reason)
  } catch {
    return { ...fail('Cancelled.'), cancelled: true }
  }
  try {
    const key = Buffer.from(await platform().secrets.open(Buffer.from(sealed, 'base64')), 'base64')
    if (key.length === KEY_LEN_BYTES) return { ok: true, key }
    key.fill(0)
    return fail('Stored key is malformed.')
  } catch {
    return fail('The stored key could not be read. Use your master password.')
  }
}

export function forgetUnlockMethod(id: string): Result {
  const { [id]: own, ...others } = readWrapped()
  if (own === undefined) return { ok: true }
  try {
    writeWrapped(others)
    return { ok: true }
  } catch (error) {
    console.error('[vault] an unlock method could not be removed:', error)
    return fail('It could not be turned off, because the file for it could not be written. Try again.')
  }
}

export function forgetAllUnlockMethods(): void {
  try {
    rmSync(userDataPath(FILE), { force: true })
  } catch (error) {
    console.error('[vault] the unlock methods could not be removed:', error)
  }
}

/** After a change of the master password the sealed keys open nothing any more. */
export async function renewUnlockMethods(): Promise<void> {
  const usable = (await listUnlockMethods()).filter(({ enrolled, available }) => enrolled && available)
  forgetAllUnlockMethods()
  const key = getUnlockedKeyCopy()
  if (!key) return
  for (const { id } of usable) await enrollUnlockMethod(id, key)
  key.fill(0)
}
