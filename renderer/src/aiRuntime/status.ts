// Where AI runs now, read again whenever a setting, a key or a model changes.
import type { AiStatus, LocalAiStatus, LocalEngineState } from '../../../shared/ai/status.ts'
import { api } from '../lib/api/index.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

interface Read<T> {
  status: T | null
  /** Reads it once. */
  refresh(): Promise<void>
  /** Reads it again after a change. */
  sync(): Promise<void>
}
function readStore<T>(read: () => Promise<T>) {
  return createWindowStore<Read<T>>((set, get) => {
    let latest = 0
    const sync = async () => {
      const own = ++latest
      try {
        const status = await read()
        if (own === latest) set({ status })
      } catch (error) {
        console.error('[ai] the status could not be read:', error)
      }
    }
    return { status: null, sync, refresh: async () => (get().status ? undefined : sync()) }
  })
}

export const useAiStatusStore = readStore<AiStatus>(() => api.ai.getStatus())
/** The whole picture, for the settings and for notes beside AI buttons. */
export const useLocalAiStatusStore = readStore<LocalAiStatus>(() => api.localAi.getStatus())

export const useLocalEngineStore = createWindowStore<{ engine: LocalEngineState | null }>(() => ({ engine: null }))
/** The model on this device is being loaded. */
export const useAiWarmingUp = (): boolean => useLocalEngineStore(({ engine }) => engine?.state === 'loading')
