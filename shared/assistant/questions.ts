// The one clarifying question of a reply, shown as a choice card.
import { isObject } from '../records/common.ts'

export interface ChatQuestion {
  prompt: string
  options: string[]
  /** The user may also answer in the composer. */
  allowFreeText: boolean
}
export const QUESTION_MIN_OPTIONS = 2
export const QUESTION_MAX_OPTIONS = 5

export function validateChatQuestion(value: unknown): ChatQuestion | null {
  if (!isObject(value) || typeof value.prompt !== 'string' || !value.prompt.trim() || !Array.isArray(value.options)) return null
  const options = new Set(value.options.flatMap((option) => (typeof option === 'string' && option.trim() ? [option.trim()] : [])))
  if (options.size < QUESTION_MIN_OPTIONS) return null
  return {
    prompt: value.prompt.trim(),
    options: [...options].slice(0, QUESTION_MAX_OPTIONS),
    allowFreeText: value.allowFreeText !== false,
  }
}
