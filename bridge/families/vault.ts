// The password vault.
import { call, object, type Page, string } from '../family.ts'

export const vault = {
  meta: call(null),
  isUnlocked: call(null),
  create: call([string]),
  unlock: call([string]),
  lock: call(null),
  listEntries: call(null),
  createEntry: call([object]),
  updateEntry: call([string, object]),
  deleteEntry: call([string]),
  changeMasterPassword: call([string, string]),
  encrypt: call([string]),
  decrypt: call([string, string]),
  unlockMethods: call(null),
  enrollUnlockMethod: call([string]),
  unlockWithMethod: call([string]),
  forgetUnlockMethod: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly vault: Page<typeof vault>
  }
}
