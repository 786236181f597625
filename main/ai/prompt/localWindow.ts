// How much the model on this device can read in one call. Clouds read more than we ever send.
import type { AiPurpose } from '../../../shared/ai/features.ts'
import { localContextTokens } from '../device/index.ts'
import { resolveModel } from '../runtime/index.ts'
import { LOCAL_CHARS_PER_TOKEN } from './promptSize.ts'

const LOCAL_REPLY_RESERVE_TOKENS = 2048
const TEMPLATE_TOKENS = 256
const PER_TURN_TOKENS = 64
const MARGIN_TOKENS = 256
/** The most retrieved text in one prompt, whoever answers. */
export const RETRIEVAL_TOTAL_CHAR_BUDGET = 140_000

export interface LocalPromptWindow {
  /** Of the whole prompt, as `promptSize` measures it. */
  chars: number
  contextTokens: number
}

const charsOf = (tokens: number) => Math.max(0, Math.floor(tokens * LOCAL_CHARS_PER_TOKEN))

export const localPromptCharBudget = (contextTokens: number, turns = 1, replyReserveTokens = LOCAL_REPLY_RESERVE_TOKENS): number =>
  charsOf(contextTokens - replyReserveTokens - TEMPLATE_TOKENS - PER_TURN_TOKENS * Math.max(1, turns))

export const localRetrievalBudget = (
  contextTokens: number,
  fixedChars: number,
  replyReserveTokens = LOCAL_REPLY_RESERVE_TOKENS,
): number => {
  const fixedTokens = Math.ceil(fixedChars / LOCAL_CHARS_PER_TOKEN)
  return Math.min(RETRIEVAL_TOTAL_CHAR_BUDGET, charsOf(contextTokens - fixedTokens - replyReserveTokens - MARGIN_TOKENS))
}

export const runsOnDevice = (purpose: AiPurpose): boolean => resolveModel(purpose).startsWith('local:')
const contextTokensFor = (purpose: AiPurpose): number | null => (runsOnDevice(purpose) ? localContextTokens() : null)

/** null when a cloud answers, or when nobody knows how much this device can read. */
export function localPromptWindowFor(purpose: AiPurpose, turns: number): LocalPromptWindow | null {
  const contextTokens = contextTokensFor(purpose)
  return contextTokens ? { chars: localPromptCharBudget(contextTokens, turns), contextTokens } : null
}
export function localRetrievalBudgetFor(purpose: AiPurpose, fixedChars: number): number | null {
  const contextTokens = contextTokensFor(purpose)
  return contextTokens ? localRetrievalBudget(contextTokens, fixedChars) : null
}
