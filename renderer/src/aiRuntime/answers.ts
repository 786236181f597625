// The last answer of each AI feature: who gave it, and which of its facts nothing backs.
import type { LocalAiAnswer, LocalAiGrounding } from '../../../shared/ai/events.ts'
import type { AiFeature } from '../../../shared/ai/features.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

export interface FeatureAnswer {
  at: number
  label: string
  replaced: string[]
  toCheck: string[]
}
interface Answers {
  answers: Partial<Record<AiFeature, FeatureAnswer>>
  answered(answer: LocalAiAnswer & { label: string }): void
  reviewed(grounding: LocalAiGrounding): void
}

type Findings = Pick<FeatureAnswer, 'replaced' | 'toCheck'>
const findingsOf = ({ repaired, flagged }: LocalAiGrounding): Findings => ({
  // Each once, however often it is said.
  replaced: [...new Set(repaired.map(({ span }) => span))],
  toCheck: [...new Set(flagged.map(({ span }) => span))],
})

export const useAnswerStore = createWindowStore<Answers>((set, get) => {
  // This device reviews before it answers, a cloud answer is reviewed after it has come.
  const early = new Map<AiFeature, Findings>()
  const put = (feature: AiFeature, answer: FeatureAnswer) => set({ answers: { ...get().answers, [feature]: answer } })
  return {
    answers: {},
    answered({ feature, engine, at, label }) {
      const findings = engine === 'local' ? early.get(feature) : undefined
      early.delete(feature)
      put(feature, { at, label, replaced: [], toCheck: [], ...findings })
    },
    reviewed(grounding) {
      const answer = get().answers[grounding.feature]
      if (grounding.path === 'local') early.set(grounding.feature, findingsOf(grounding))
      else if (answer) put(grounding.feature, { ...answer, ...findingsOf(grounding) })
    },
  }
})
