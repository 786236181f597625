// The password vault.
import type { Result } from '../../shared/records/common.ts'
import type { Sealed, UnlockMethodInfo, VaultEntry, VaultEntryDraft, VaultEntryPatch, VaultMeta } from '../../shared/records/vault.ts'
import { call, number, object, type Page, string } from '../family.ts'

export const vault = {
  meta: call<() => VaultMeta>(null),
  isUnlocked: call<() => boolean>(null),
  create: call<(password: string) => Result>([string]),
  unlock: call<(password: string) => Result>([string]),
  lock: call<() => void>(null),
  /** Empty while locked; null answers everywhere else. */
  listEntries: call<() => VaultEntry[]>(null),
  createEntry: call<(draft: VaultEntryDraft) => VaultEntry | null>([object]),
  updateEntry: call<(id: string, patch: VaultEntryPatch) => VaultEntry | null>([string, object]),
  deleteEntry: call<(id: string) => boolean>([string]),
  changeMasterPassword: call<(current: string, next: string) => Result>([string, string]),
  encrypt: call<(plaintext: string) => Sealed | null>([string]),
  decrypt: call<(iv: string, ciphertext: string) => string | null>([string, string]),
  unlockMethods: call<() => UnlockMethodInfo[]>(null),
  enrollUnlockMethod: call<(id: string) => Result>([string]),
  unlockWithMethod: call<(id: string) => Result | { ok: false; error: string; cancelled: true }>([string]),
  forgetUnlockMethod: call<(id: string) => Result>([string]),
  /** Puts a text on the clipboard and takes it off again after so many milliseconds, unless something else was copied since. */
  copyForAWhile: call<(text: string, ms: number) => void>([string, number]),
  /** The same at once. */
  clearCopied: call<() => void>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly vault: Page<typeof vault>
  }
}
