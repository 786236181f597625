// A piece of text that AI works on: the result is shown before anything changes.
import type { ResearchOptions } from '../../../../shared/ai/research.ts'
import { api, stoppable } from '../../lib/api/index.ts'
import type { TextToTransform } from '../../lib/services/assistant.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

const NO_KEY = 'AI is not set up yet. Open Settings → AI to add a key, or a model for this device.'
const FAILED = 'AI Assist failed.'

interface AiAssistState {
  request: TextToTransform | null
  /** Counts the texts: each begins with its own instruction. */
  opened: number
  status: 'waiting' | 'loading' | 'ready' | 'error'
  result: string | null
  error: string | null
  /** When the last run began, in milliseconds. */
  ranAt: number
  start(request: TextToTransform): void
  run(instruction: string, sources?: ResearchOptions): Promise<void>
  /** The answer on its way is not wanted any more; the instruction can be changed and run anew. */
  stop(): void
  close(): void
}
let asking = new AbortController()
const fresh = { status: 'waiting', result: null, error: null, ranAt: 0 } as const

export const useAiAssistStore = createWindowStore<AiAssistState>((set, get) => ({
  request: null,
  opened: 0,
  ...fresh,
  start(request) {
    set(({ opened }) => ({ request, opened: opened + 1, ...fresh }))
    // Where the user has yet to say what they want, nothing runs and nothing is paid for.
    if (!request.awaitsInput) void get().run(request.instruction)
  },
  async run(instruction, sources = {}) {
    const { request } = get()
    if (!request || !instruction.trim()) return
    const ranAt = Math.max(Date.now(), get().ranAt + 1)
    set({ status: 'loading', result: null, error: null, ranAt })
    const { text, widgetKind: kind } = request
    const wanted = instruction.trim()
    asking.abort()
    asking = new AbortController()
    const asked = stoppable(asking.signal, () =>
      request.make
        ? request.make(wanted, sources).then((result) => ({ ok: true as const, result }))
        : api.ai.transformText({ text, instruction: wanted, ...(kind && { kind }) }),
    )
    const answer = await asked.catch((error: unknown) => ({
      ok: false as const,
      error: (error instanceof Error && error.message) || FAILED,
      needsApiKey: undefined,
    }))
    // Another text, or the same one asked anew, no longer waits for this answer.
    if (get().request !== request || get().ranAt !== ranAt) return
    if (answer.ok && answer.result) set({ status: 'ready', result: answer.result })
    else set({ status: 'error', error: answer.ok ? FAILED : answer.needsApiKey ? NO_KEY : answer.error || FAILED })
  },
  stop() {
    asking.abort()
    set(({ ranAt }) => ({ status: 'waiting', ranAt: ranAt + 1 }))
  },
  close() {
    asking.abort()
    set({ request: null, ...fresh })
  },
}))
