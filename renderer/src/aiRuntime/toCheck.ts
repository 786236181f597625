// What an answer says that nothing backs, for places that are left as soon as the answer has come.
import type { AiFeature } from '../../../shared/ai/features.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useAnswerStore } from './answers.ts'

const SHOWN_MS = 20_000

/** Says nothing when the last answer is older, or all of it is backed. */
export function tellWhatToCheck(feature: AiFeature, since: number): void {
  const answer = useAnswerStore.getState().answers[feature]
  if (!answer || answer.at < since) return
  const { toCheck, replaced } = answer
  const parts = [toCheck.length && `Please check: ${toCheck.join(', ')}.`, replaced.length && `Left open for you: ${replaced.join(', ')}.`]
  const text = parts.filter(Boolean).join(' ')
  if (text) showNotice({ text, icon: 'fact_check' }, SHOWN_MS)
}
