// Whether the vault for passwords exists and is open.
import { createWindowStore } from '../store/createWindowStore.ts'

interface Vault {
  meta: { exists: boolean }
  unlocked: boolean
}

export const useVaultStore = createWindowStore<Vault>(() => ({ meta: { exists: false }, unlocked: false }))
