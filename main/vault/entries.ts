// What the vault keeps. Nothing can be listed, read or changed while it is locked.
import { newId } from '../../shared/newId.ts'
import type { Sealed, VaultEntry, VaultEntryDraft, VaultEntryPatch } from '../../shared/records/vault.ts'
import { getActiveOrgId } from '../db/session.ts'
import { sql, updateColumns } from '../db/statements.ts'
import { aesGcmDecrypt, aesGcmEncrypt } from './envelope.ts'
import { heldKey, isUnlocked } from './key.ts'

const select = (rest: string, ...args: unknown[]) =>
  sql<unknown[], VaultEntry>(
    `SELECT id, title, url, username, iv, ciphertext, sort_order AS sortOrder, created_at AS createdAt, updated_at AS updatedAt
     FROM vault_entries WHERE org_id = ? ${rest}`,
  ).all(getActiveOrgId(), ...args)
const find = (id: string) => select('AND id = ?', id)[0] ?? null

export function encryptWithMaster(plaintext: string): Sealed | null {
  const key = heldKey()
  return key && aesGcmEncrypt(key, plaintext)
}

export function decryptWithMaster(iv: string, ciphertext: string): string | null {
  const key = heldKey()
  return key && aesGcmDecrypt(key, { iv, ciphertext })
}

/** An entry that the key does not open would be lost and stand in the way of every change of the master password. */
const canBeRead = ({ iv, ciphertext }: Sealed) => decryptWithMaster(iv, ciphertext) !== null

export const listEntries = (): VaultEntry[] => (isUnlocked() ? select('ORDER BY sort_order, created_at') : [])

export function createEntry({ title, url = null, username = null, iv, ciphertext }: VaultEntryDraft): VaultEntry | null {
  if (!canBeRead({ iv, ciphertext })) return null
  const id = newId()
  const org = getActiveOrgId()
  const now = Date.now()
  sql(
    `INSERT INTO vault_entries (id, title, url, username, iv, ciphertext, sort_order, created_at, updated_at, org_id)
     VALUES (?, ?, ?, ?, ?, ?, (SELECT COALESCE(MAX(sort_order), -1) + 1 FROM vault_entries WHERE org_id = ?), ?, ?, ?)`,
  ).run(id, title, url, username, iv, ciphertext, org, now, now, org)
  return find(id)
}

const changeable = ['title', 'url', 'username', 'iv', 'ciphertext'] as const

export function updateEntry(id: string, patch: VaultEntryPatch): VaultEntry | null {
  const entry = isUnlocked() ? find(id) : null
  if (!entry) return null
  const changes = Object.fromEntries(changeable.flatMap((key) => (patch[key] === undefined ? [] : [[key, patch[key]]])))
  if (('iv' in changes || 'ciphertext' in changes) && !canBeRead({ ...entry, ...changes })) return null
  if (Object.keys(changes).length) updateColumns('vault_entries', id, { ...changes, updated_at: Date.now() })
  return find(id)
}

export const deleteEntry = (id: string): boolean =>
  isUnlocked() && sql('DELETE FROM vault_entries WHERE id = ? AND org_id = ?').run(id, getActiveOrgId()).changes > 0
