// Checks an answer against the material that the model was given.
import type { ChatGrounding, ChatResponse, GroundingSpan } from '../../../shared/assistant/types.ts'
import { reviewProse } from '../review/index.ts'
import { GROUNDING_RULE_ANSWER, GROUNDING_RULE_ANSWER_SMALL } from '../review/rules.ts'

/** Stands where an unsupported statement was. */
export const ANSWER_GAP = '[not in your documents]'

export const answerRule = (local: boolean): string => (local ? GROUNDING_RULE_ANSWER_SMALL : GROUNDING_RULE_ANSWER)

/** Only an answer of the model on this device is repaired; any other is only marked. */
export function groundAnswer(answer: string, supplied: string, local: boolean): { text: string; grounding?: ChatGrounding } {
  if (!answer.trim()) return { text: answer }
  try {
    const { text, repaired, flagged } = reviewProse(answer, supplied, local, () => ANSWER_GAP)
    if (!repaired.length && !flagged.length) return { text: answer }
    const spans = (found: GroundingSpan[]) => found.map(({ span, kind, confidence, reason }) => ({ span, kind, confidence, reason }))
    return { text, grounding: { path: local ? 'local' : 'cloud', repaired: spans(repaired), flagged: spans(flagged) } }
  } catch (error) {
    console.error('[grounding] an answer could not be reviewed:', error)
    return { text: answer }
  }
}

export function groundChatResponse(result: ChatResponse, supplied: string, model: string): ChatResponse {
  if (!result.ok || !result.message.content) return result
  const { text, grounding } = groundAnswer(result.message.content, supplied, model.startsWith('local:'))
  return grounding ? { ...result, message: { ...result.message, content: text }, grounding } : result
}
