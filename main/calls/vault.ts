import type { vault } from '../../bridge/families/vault.ts'
import { clearCopied, copyForAWhile } from '../vault/clipboard.ts'
import { createEntry, decryptWithMaster, deleteEntry, encryptWithMaster, listEntries, updateEntry } from '../vault/entries.ts'
import {
  changeMasterPassword,
  createVault,
  getUnlockedKeyCopy,
  getVaultMeta,
  isUnlocked,
  lockVault,
  onVaultRekeyed,
  unlockVault,
  unlockWithKey,
} from '../vault/key.ts'
import { enrollUnlockMethod, forgetUnlockMethod, listUnlockMethods, renewUnlockMethods, unlockWithMethod } from '../vault/unlockMethods.ts'
import type { Handlers } from './handlers.ts'

onVaultRekeyed(renewUnlockMethods)

export const handlers: Handlers<typeof vault> = {
  meta: getVaultMeta,
  isUnlocked,
  create: createVault,
  unlock: unlockVault,
  lock: lockVault,
  listEntries,
  createEntry,
  updateEntry,
  deleteEntry,
  changeMasterPassword,
  encrypt: encryptWithMaster,
  decrypt: decryptWithMaster,
  unlockMethods: listUnlockMethods,
  async enrollUnlockMethod(id) {
    const key = getUnlockedKeyCopy()
    if (!key) return { ok: false, error: 'Unlock the vault first.' }
    try {
      return await enrollUnlockMethod(id, key)
    } finally {
      key.fill(0)
    }
  },
  async unlockWithMethod(id) {
    const answer = await unlockWithMethod(id, 'unlock your Ombrix vault')
    if (!answer.ok) return answer
    const unlocked = unlockWithKey(answer.key)
    answer.key.fill(0)
    if (!unlocked.ok) forgetUnlockMethod(id)
    return unlocked
  },
  forgetUnlockMethod,
  copyForAWhile,
  clearCopied,
}
