// The vault as the window knows it. The key never leaves the core: secrets are sealed and opened there, and none is kept here.
import type { Result } from '../../../../shared/records/common.ts'
import type { Sealed, UnlockMethodInfo, VaultEntry, VaultEntryPatch, VaultMeta, VaultSecret } from '../../../../shared/records/vault.ts'
import { api } from '../api/index.ts'
import { hapticMedium, hapticWarning } from '../sound/haptics.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { onOrgSwitch } from './organisations.ts'

export interface NewVaultEntry {
  title: string
  url?: string
  username?: string
  secret: VaultSecret
}
export interface VaultEntryChange {
  title?: string
  url?: string | null
  username?: string | null
  secret?: VaultSecret
}
type UnlockResult = Result | { ok: false; error: string; cancelled: true }

interface Vault {
  meta: VaultMeta | null
  unlocked: boolean
  entries: VaultEntry[]
  initStatus: 'idle' | 'loading' | 'ready'
  unlockMethods: UnlockMethodInfo[]
  refreshMeta(): Promise<void>
  refreshUnlockMethods(): Promise<void>
  enrollUnlockMethod(id: string): Promise<Result>
  forgetUnlockMethod(id: string): Promise<Result>
  unlock(password: string): Promise<Result>
  unlockWith(id: string): Promise<UnlockResult>
  createWithMaster(password: string): Promise<Result>
  lock(): Promise<void>
  loadEntries(): Promise<void>
  /** null while the vault is locked; nothing is added then. */
  addEntry(entry: NewVaultEntry): Promise<VaultEntry | null>
  updateEntry(id: string, change: VaultEntryChange): Promise<VaultEntry | null>
  removeEntry(id: string): Promise<void>
  changeMasterPassword(current: string, next: string): Promise<Result>
  /** For the moment it is needed: whoever asks lets go of it again. */
  reveal(id: string): Promise<VaultSecret | null>
}

const cue = (result: Result) => (result.ok ? hapticMedium() : hapticWarning())

export const useVaultStore = createWindowStore<Vault>((set, get) => {
  const readMethods = () => api.vault.unlockMethods().catch(() => [])
  const seal = (secret: VaultSecret) => api.vault.encrypt(JSON.stringify(secret))
  /** The core refuses when another window has locked the vault: this one learns of it. */
  async function known<T>(answer: T | null): Promise<T | null> {
    if (answer === null) await get().refreshMeta()
    return answer
  }
  async function opened() {
    set({ unlocked: true })
    await get().loadEntries()
  }
  return {
    meta: null,
    unlocked: false,
    entries: [],
    initStatus: 'idle',
    unlockMethods: [],
    async refreshMeta() {
      set({ initStatus: 'loading' })
      const [meta, unlocked, unlockMethods] = await Promise.all([api.vault.meta(), api.vault.isUnlocked(), readMethods()])
      set({ meta, unlocked, unlockMethods, initStatus: 'ready', ...(!unlocked && { entries: [] }) })
      if (unlocked) await get().loadEntries()
    },
    async refreshUnlockMethods() {
      set({ unlockMethods: await readMethods() })
    },
    async enrollUnlockMethod(id) {
      const result = await api.vault.enrollUnlockMethod(id)
      await get().refreshUnlockMethods()
      cue(result)
      return result
    },
    async forgetUnlockMethod(id) {
      const result = await api.vault.forgetUnlockMethod(id)
      await get().refreshUnlockMethods()
      return result
    },
    async unlock(password) {
      const result = await api.vault.unlock(password)
      cue(result)
      if (result.ok) await opened()
      return result
    },
    async unlockWith(id) {
      const result = await api.vault.unlockWithMethod(id)
      if ('cancelled' in result) return result
      cue(result)
      // A key that opens nothing any more was forgotten.
      await (result.ok ? opened() : get().refreshUnlockMethods())
      return result
    },
    async createWithMaster(password) {
      const result = await api.vault.create(password)
      if (result.ok) set({ meta: await api.vault.meta(), unlocked: true, entries: [] })
      return result
    },
    async lock() {
      await api.vault.lock()
      set({ unlocked: false, entries: [] })
    },
    async loadEntries() {
      set({ entries: await api.vault.listEntries() })
    },
    async addEntry({ title, url, username, secret }) {
      const sealed = await known(await seal(secret))
      if (!sealed) return null
      const entry = await known(await api.vault.createEntry({ title, url: url || null, username: username || null, ...sealed }))
      if (entry) set(({ entries }) => ({ entries: [...entries, entry] }))
      return entry
    },
    async updateEntry(id, { secret, ...plain }) {
      let sealed: Sealed | null = null
      if (secret) {
        sealed = await known(await seal(secret))
        if (!sealed) return null
      }
      const patch: VaultEntryPatch = { ...plain, ...sealed }
      const entry = await known(await api.vault.updateEntry(id, patch))
      if (entry) set(({ entries }) => ({ entries: entries.map((one) => (one.id === id ? entry : one)) }))
      return entry
    },
    async removeEntry(id) {
      if (await api.vault.deleteEntry(id)) set(({ entries }) => ({ entries: entries.filter((one) => one.id !== id) }))
      else await get().refreshMeta()
    },
    async changeMasterPassword(current, next) {
      const result = await api.vault.changeMasterPassword(current, next)
      cue(result)
      if (result.ok) await get().refreshMeta()
      return result
    },
    async reveal(id) {
      const entry = get().entries.find((one) => one.id === id)
      const text = entry && (await known(await api.vault.decrypt(entry.iv, entry.ciphertext)))
      if (!text) return null
      try {
        return JSON.parse(text) as VaultSecret
      } catch {
        return null
      }
    },
  }
})

onOrgSwitch(async () => {
  if (useVaultStore.getState().unlocked) await useVaultStore.getState().loadEntries()
})
