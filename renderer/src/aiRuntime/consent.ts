// Requests that wait for a yes or no before they may leave this computer.
import type { LocalAiConsentRequest } from '../../../shared/ai/events.ts'
import { api } from '../lib/api/index.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

export type ConsentQuestion = LocalAiConsentRequest & { id: string }
/** The core takes silence for a no after the same time. */
const STANDS_FOR = 120_000

interface Consent {
  questions: ConsentQuestion[]
  ask(question: ConsentQuestion): void
  reply(id: string, allow: boolean): void
}
export const useConsentStore = createWindowStore<Consent>((set, get) => {
  const drop = (id: string) => set({ questions: get().questions.filter((question) => question.id !== id) })
  return {
    questions: [],
    ask(question) {
      set({ questions: [...get().questions, question] })
      setTimeout(drop, STANDS_FOR, question.id)
    },
    reply(id, allow) {
      drop(id)
      api.localAi.consentReply(id, allow).catch((error) => console.error('[ai] the answer did not arrive:', error))
    },
  }
})
