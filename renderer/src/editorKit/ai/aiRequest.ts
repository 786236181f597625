// One question to AI at a time. What it answers is shown before anything changes; stopping it ends the request itself.
import { useState } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { stoppable } from '../../lib/api/index.ts'

export interface AiRequestState {
  busy: boolean
  error: string | null
  /** When the last question was asked, in milliseconds; 0 while there was none. */
  askedAt: number
}
export interface AiRequest {
  readonly store: StoreApi<AiRequestState>
  /** Undefined when it failed, was stopped, or another one still runs. What `ask` calls first is what ends with `stop`. */
  run<T>(ask: () => Promise<T>): Promise<T | undefined>
  stop(): void
  /** Something that the user can mend before they ask. */
  refuse(error: string | null): void
}

export function createAiRequest(): AiRequest {
  const store = createStore<AiRequestState>(() => ({ busy: false, error: null, askedAt: 0 }))
  let current = new AbortController()
  return {
    store,
    async run(ask) {
      if (store.getState().busy) return undefined
      const own = new AbortController()
      current = own
      store.setState({ busy: true, error: null, askedAt: Date.now() })
      try {
        const value = await stoppable(own.signal, ask)
        if (own !== current) return undefined
        store.setState({ busy: false })
        return value
      } catch (fault) {
        if (own === current) store.setState({ busy: false, error: (fault instanceof Error && fault.message) || String(fault) })
        return undefined
      }
    },
    stop() {
      current.abort()
      current = new AbortController()
      store.setState({ busy: false })
    },
    refuse: (error) => store.setState({ error }),
  }
}

export function useAiRequest(): AiRequest & AiRequestState {
  const [request] = useState(createAiRequest)
  return { ...request, ...useStore(request.store) }
}

/** What the core has made; its refusal becomes an error with a sentence for the user. */
export async function answered<T extends { ok: boolean }>(answer: Promise<T>): Promise<Extract<T, { ok: true }>> {
  const given: { ok: boolean; error?: string; needsApiKey?: boolean } = await answer
  if (given.ok) return given as Extract<T, { ok: true }>
  throw new Error(given.error || (given.needsApiKey ? 'No Anthropic API key set.' : 'The AI returned nothing.'))
}
