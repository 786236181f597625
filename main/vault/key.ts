// The vault's key: made from the master password, held in memory while the vault is open, and never written anywhere.
import { randomBytes } from 'node:crypto'
import type { Result } from '../../shared/records/common.ts'
import type { Sealed, VaultMeta } from '../../shared/records/vault.ts'
import { databaseIsOpen, onDatabaseClose } from '../db/database.ts'
import { inTransaction, sql } from '../db/statements.ts'
import { aesGcmDecrypt, aesGcmEncrypt, deriveKey, ITERATIONS, KEY_LEN_BYTES, SALT_LEN_BYTES } from './envelope.ts'

/** Stored verifiers are compared with it: another text would lock every vault for good. */
const VERIFIER = 'vault-check'
const SHORTEST = 8

let held: Buffer | null = null
/** Rises with every lock, so that a key still being derived knows that it came too late. */
let locks = 0

const fail = (error: string): Result => ({ ok: false, error })
const NO_VAULT = 'No vault yet. Create one first.'
const LOCKED_MEANWHILE = 'The vault was locked in the meantime. Try again.'

export const heldKey = (): Buffer | null => held
export const isUnlocked = (): boolean => held !== null

/** The caller wipes it after use. */
export const getUnlockedKeyCopy = (): Buffer | null => held && Buffer.from(held)

function hold(key: Buffer | null): void {
  if (held !== key) held?.fill(0)
  held = key
}

export function lockVault(): void {
  locks++
  hold(null)
}
onDatabaseClose(lockVault)

// Deriving takes a while: what changes the vault or its key waits for what was asked before.
let last: Promise<unknown> = Promise.resolve()
function inTurn(work: (isStillWanted: () => boolean) => Promise<Result>): Promise<Result> {
  const before = locks
  const own = last.then(() => work(() => locks === before))
  last = own.catch(() => {})
  return own
}

interface MetaRow {
  salt: string
  verifierIv: string
  verifierCiphertext: string
  iterations: number
  createdAt: number
  updatedAt: number
}
const readMeta = () =>
  sql<[], MetaRow>(
    `SELECT salt, verifier_iv AS verifierIv, verifier_ciphertext AS verifierCiphertext, iterations, created_at AS createdAt,
     updated_at AS updatedAt FROM vault_meta WHERE id = 1`,
  ).get()

export function getVaultMeta(): VaultMeta {
  const row = readMeta()
  return row ? { exists: true, ...row } : { exists: false, iterations: ITERATIONS, salt: '', verifierIv: '', verifierCiphertext: '' }
}

const keyOf = (password: string, { salt, iterations }: MetaRow) => deriveKey(password, Buffer.from(salt, 'base64'), iterations)
const opens = (key: Uint8Array, { verifierIv, verifierCiphertext }: MetaRow) =>
  aesGcmDecrypt(key, { iv: verifierIv, ciphertext: verifierCiphertext }) === VERIFIER

export function createVault(password: string): Promise<Result> {
  return inTurn(async (isStillWanted) => {
    if (!(password?.length >= SHORTEST)) return fail('Master password must be at least 8 characters.')
    const exists = () => (readMeta() ? fail('Vault already exists. Use unlock instead.') : null)
    const refused = exists()
    if (refused) return refused
    const salt = randomBytes(SALT_LEN_BYTES)
    const key = await deriveKey(password, salt, ITERATIONS)
    // A backup with a vault of its own may have taken the workspace's place.
    const late = isStillWanted() ? exists() : fail(LOCKED_MEANWHILE)
    if (late) {
      key.fill(0)
      return late
    }
    const { iv, ciphertext } = aesGcmEncrypt(key, VERIFIER)
    const now = Date.now()
    sql(
      `INSERT INTO vault_meta (id, salt, verifier_iv, verifier_ciphertext, iterations, created_at, updated_at)
       VALUES (1, ?, ?, ?, ?, ?, ?)`,
    ).run(salt.toString('base64'), iv, ciphertext, ITERATIONS, now, now)
    hold(key)
    return { ok: true }
  })
}

export function unlockVault(password: string): Promise<Result> {
  return inTurn(async (isStillWanted) => {
    const meta = readMeta()
    if (!meta) return fail(NO_VAULT)
    const key = await keyOf(password, meta)
    const right = opens(key, meta)
    if (right && isStillWanted()) {
      hold(key)
      return { ok: true }
    }
    key.fill(0)
    return fail(right ? LOCKED_MEANWHILE : 'Incorrect master password.')
  })
}

/** With a key that was kept elsewhere; it remains the caller's to wipe. */
export function unlockWithKey(key: Uint8Array): Result {
  const meta = readMeta()
  if (!meta) return fail(NO_VAULT)
  if (key.length !== KEY_LEN_BYTES) return fail('Stored key is malformed.')
  if (!opens(key, meta)) return fail('Stored key no longer matches this vault.')
  hold(Buffer.from(key))
  return { ok: true }
}

const listeners = new Set<() => unknown>()
/** Called after a change of the master password, one after another. */
export function onVaultRekeyed(listener: () => unknown): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function changeMasterPassword(current: string, next: string): Promise<Result> {
  return inTurn(async (isStillWanted) => {
    if (!(next?.length >= SHORTEST)) return fail('New master password must be at least 8 characters.')
    const before = readMeta()
    if (!before) return fail(NO_VAULT)
    const oldKey = await keyOf(current, before)
    const salt = randomBytes(SALT_LEN_BYTES)
    const newKey = opens(oldKey, before) ? await deriveKey(next, salt, ITERATIONS) : null
    const changed = newKey ? rekey(oldKey, newKey, salt) : fail('Current master password is incorrect.')
    oldKey.fill(0)
    if (!newKey || !changed.ok) {
      newKey?.fill(0)
      return changed
    }
    if (isStillWanted()) hold(newKey)
    else newKey.fill(0)
    for (const listener of listeners) {
      try {
        await listener()
      } catch (error) {
        console.error('[vault] after the change of the master password:', error)
      }
    }
    return changed
  })
}

/** In one turn of the core: an entry added between reading and writing would keep the old key and be lost. */
function rekey(oldKey: Buffer, newKey: Buffer, salt: Buffer): Result {
  if (!databaseIsOpen()) return fail(LOCKED_MEANWHILE)
  const meta = readMeta()
  if (!meta || !opens(oldKey, meta)) return fail('Current master password is incorrect.')
  const entries: (Sealed & { id: string })[] = []
  for (const { id, ...sealed } of sql<[], Sealed & { id: string }>('SELECT id, iv, ciphertext FROM vault_entries').all()) {
    const plaintext = aesGcmDecrypt(oldKey, sealed)
    if (plaintext === null) return fail('Could not re-encrypt an existing entry, so nothing was changed. Your vault is unchanged.')
    entries.push({ id, ...aesGcmEncrypt(newKey, plaintext) })
  }
  const verifier = aesGcmEncrypt(newKey, VERIFIER)
  const now = Date.now()
  try {
    inTransaction(() => {
      sql('UPDATE vault_meta SET salt = ?, verifier_iv = ?, verifier_ciphertext = ?, iterations = ?, updated_at = ? WHERE id = 1').run(
        salt.toString('base64'),
        verifier.iv,
        verifier.ciphertext,
        ITERATIONS,
        now,
      )
      const put = sql('UPDATE vault_entries SET iv = ?, ciphertext = ?, updated_at = ? WHERE id = ?')
      for (const { id, iv, ciphertext } of entries) put.run(iv, ciphertext, now, id)
    })
  } catch (error) {
    return fail(`Re-keying failed and was rolled back: ${error instanceof Error ? error.message : error}`)
  }
  return { ok: true }
}
