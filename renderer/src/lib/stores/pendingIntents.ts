// A request that a screen finds when it opens: to do at once what its "New" button does. Whoever asks also opens the screen.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export type IntentKey = 'mail' | 'sign' | 'projects' | 'flows' | 'build' | 'forms' | 'reports'

interface PendingIntents {
  pending: IntentKey | null
  request(key: IntentKey): void
  /** True, once, for the screen that was asked. */
  consume(key: IntentKey): boolean
}

export const usePendingIntentStore = createWindowStore<PendingIntents>((set, get) => ({
  pending: null,
  request: (pending) => set({ pending }),
  consume(key) {
    if (get().pending !== key) return false
    set({ pending: null })
    return true
  },
}))
