// Checks an answer against the material that the model was given.
import type { ChatGrounding, ChatResponse, GroundingSpan } from '../../../shared/assistant/types.ts'
import { reviewProse } from '../review/index.ts'
import { GROUNDING_RULE_ANSWER, GROUNDING_RULE_ANSWER_SMALL } from '../review/rules.ts'

/** Stands where an unsupported statement was. */
export const ANSWER_GAP = '[not in your documents]'

export const answerRule = (local: boolean): string => (local ? GROUNDING_RULE_ANSWER_SMALL : GROUNDING_RULE_ANSWER)

const OWN_WORLD =
  /\b(?:i|i['’]m|me|my|mine|we|us|our|ours|this|these|here|desks?|documents?|notes?|files?|mails?|emails?|inbox|calendar|tasks?)\b/i
/** Anything older is history, and no date of the user's. */
const RECENT_YEARS = 10

/** In an answer from general knowledge only prices, times and dates to come could pass for the user's own. */
function couldBeOwn({ kind, span }: GroundingSpan): boolean {
  const year = Number(/\b\d{4}\b/.exec(span)?.[0] ?? Number.POSITIVE_INFINITY)
  return kind === 'money' || kind === 'time' || (kind === 'date' && year > new Date().getFullYear() - RECENT_YEARS)
}

interface Asked {
  /** Absent when the user asks their own documents. */
  question?: string
  supplied: string
  local: boolean
}

/** Only what the model on this device says of the user's own world is repaired; anything else is only marked. */
export function groundAnswer(answer: string, { question, supplied, local }: Asked): { text: string; grounding?: ChatGrounding } {
  if (!answer.trim()) return { text: answer }
  try {
    const isGeneral = question !== undefined && !OWN_WORLD.test(question) && !/\[\d+\]/.test(answer)
    const { text, repaired, flagged: found } = reviewProse(answer, supplied, local && !isGeneral, () => ANSWER_GAP)
    // "Two tasks" counts what the answer itself brings.
    const flagged = found.filter((finding) => finding.confidence !== 'low' && (!isGeneral || couldBeOwn(finding)))
    if (!repaired.length && !flagged.length) return { text: answer }
    const spans = (findings: GroundingSpan[]) => findings.map(({ span, kind, confidence, reason }) => ({ span, kind, confidence, reason }))
    return { text, grounding: { path: local ? 'local' : 'cloud', repaired: spans(repaired), flagged: spans(flagged) } }
  } catch (error) {
    console.error('[grounding] an answer could not be reviewed:', error)
    return { text: answer }
  }
}

export function groundChatResponse(result: ChatResponse, model: string, asked: Omit<Asked, 'local'>): ChatResponse {
  if (!result.ok || !result.message.content) return result
  const { text, grounding } = groundAnswer(result.message.content, { ...asked, local: model.startsWith('local:') })
  return grounding ? { ...result, message: { ...result.message, content: text }, grounding } : result
}
