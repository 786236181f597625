// Choices kept in the settings file. Keys are sealed there and never reach the window.

export const SECRET_NAMES = ['anthropic', 'openai', 'tenor', 'pexels', 'removebg'] as const
export type SecretName = (typeof SECRET_NAMES)[number]
export interface KeyHint {
  hasKey: boolean
  last4: string | null
}

export const AI_MODES = ['auto', 'byok', 'local', 'openai'] as const
export type AiMode = (typeof AI_MODES)[number]
export const AI_ROUTES = ['local', 'cloud', 'anthropic', 'openai'] as const
export type AiRoute = (typeof AI_ROUTES)[number]
export const LOCAL_AI_POLICIES = ['measured', 'local-first'] as const
export type LocalAiPolicy = (typeof LOCAL_AI_POLICIES)[number]
export const CONTENT_WRITING = ['cloud-if-key', 'local', 'ask'] as const
export type ContentWriting = (typeof CONTENT_WRITING)[number]
export const PREFERRED_KEYS = ['anthropic', 'openai'] as const
export type PreferredKey = (typeof PREFERRED_KEYS)[number]
export interface OpenAIModels {
  fast?: string
  standard?: string
  best?: string
}
export interface LocalAiIntro {
  pending: boolean
  from: AiMode | null
  mode: AiMode
}
/** How far the chosen on-device model is. */
export type LocalModelReadiness = 'ready' | 'absent' | 'unverified' | 'unsupported'
