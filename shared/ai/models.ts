// The names of the cloud models.
import type { OpenAIModels } from '../records/settings.ts'

export const MODEL_HAIKU = 'claude-haiku-5-5'
export const MODEL_SONNET = 'claude-sonnet-5-5'
export const MODEL_OPUS = 'claude-opus-5-5'

export const MODEL_FAMILIES = { haiku: MODEL_HAIKU, sonnet: MODEL_SONNET, opus: MODEL_OPUS } as const
export type ModelFamily = keyof typeof MODEL_FAMILIES
export const MODEL_MODES = ['auto', 'haiku', 'sonnet', 'opus'] as const
export type ModelMode = (typeof MODEL_MODES)[number]

export function modelFamily(model: string): ModelFamily | null {
  const found = /claude-(haiku|sonnet|opus)/i.exec(model)?.[1]?.toLowerCase()
  return (found as ModelFamily | undefined) ?? null
}

export const DEFAULT_OPENAI_MODELS: Required<OpenAIModels> = { fast: 'gpt-5.4-mini', standard: 'gpt-5.5', best: 'gpt-5.5' }

/** What each takes as the limit of one answer: a higher one is refused. */
const MOST_OUTPUT_TOKENS: Record<ModelFamily, number> = { haiku: 64_000, sonnet: 64_000, opus: 128_000 }
const MOST_OF_OTHERS = 32_000
/** Also for a model name with its route in front. */
export function mostOutputTokens(model: string): number {
  const family = modelFamily(model)
  return family ? MOST_OUTPUT_TOKENS[family] : MOST_OF_OTHERS
}
