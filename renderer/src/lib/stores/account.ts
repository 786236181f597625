// Who is signed in. Until accounts exist, the window is ready at once and nobody is.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export interface CloudAccount {
  id: string
  email: string
  name?: string
}
interface AccountState {
  bootStatus: 'idle' | 'loading' | 'ready'
  sessionToken: string | null
  account: CloudAccount | null
  skippedAt: number | null
  anonymousAllowed: boolean
  cachedEmail: string | null
  offlineSession: boolean
  init(): Promise<void>
  signOut(): Promise<void>
}

export const useAccountStore = createWindowStore<AccountState>((set) => ({
  bootStatus: 'idle',
  sessionToken: null,
  account: null,
  skippedAt: null,
  anonymousAllowed: false,
  cachedEmail: null,
  offlineSession: false,
  init: async () => set({ bootStatus: 'ready' }),
  signOut: async () => set({ account: null, sessionToken: null }),
}))
