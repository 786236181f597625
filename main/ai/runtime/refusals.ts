// The sentences in which AI says why it did not answer.
import { AI_FEATURE_COPY, type AiFeature } from '../../../shared/ai/features.ts'
import { isObject } from '../../../shared/records/common.ts'
import type { PreferredKey } from '../../../shared/records/settings.ts'
import type { RouteProvider } from './routing.ts'

/** This device cannot do it, and nothing was sent. The message is for the user. */
export class LocalUnavailableError extends Error {
  override readonly name = 'LocalUnavailableError'
  readonly feature: AiFeature
  constructor(feature: AiFeature, message: string) {
    super(message)
    this.feature = feature
  }
}

const removedKey = (name: string) => `Your ${name} key is no longer saved. Add it again in Settings → AI · API keys.`
const missingKey = (name: string) => `This feature is set to use your ${name} key, but none is saved. Add it in Settings → AI · API keys.`
export const NOT_SET_UP: Record<RouteProvider, string> = {
  'key-anthropic': removedKey('Anthropic'),
  'key-openai': removedKey('OpenAI'),
  anthropic: missingKey('Anthropic'),
  openai: missingKey('OpenAI'),
  cloud: 'This feature is set to use cloud AI, but cloud AI is not set up. Add your own API key in Settings → AI.',
}
export const NO_ANTHROPIC_KEY = 'No Anthropic API key set. Open Settings → AI → API keys and paste your key.'
export const NO_CLOUD_SET_UP = 'Cloud AI is not set up: add your own Anthropic or OpenAI API key in Settings → AI.'
export const PROVIDER_NAME: Record<PreferredKey, string> = {
  anthropic: 'Anthropic with your key',
  openai: 'OpenAI with your key',
}

export type KeyTrouble = 'refused' | 'credit' | 'busy'

/** What is wrong with the user's own key; null when the fault is another one. */
export function keyTrouble(error: unknown): KeyTrouble | null {
  const message = error instanceof Error ? error.message : String(error)
  const given = isObject(error) || error instanceof Error ? (error as { status?: unknown }).status : undefined
  const status = typeof given === 'number' ? given : Number(/\((\d{3})\)/.exec(message)?.[1])
  if (status === 401 || status === 403 || /invalid.{0,20}(?:api )?key|authentication/i.test(message)) return 'refused'
  if (status === 402 || /quota|credit balance|insufficient/i.test(message)) return 'credit'
  return status === 429 ? 'busy' : null
}

const TROUBLES: Record<KeyTrouble, string> = { refused: 'was refused', credit: 'is out of credit', busy: 'has reached its limit for now' }

export function keyRefusalNote(error: unknown, provider: PreferredKey): string | null {
  const trouble = keyTrouble(error)
  return trouble && `Your ${provider === 'anthropic' ? 'Anthropic' : 'OpenAI'} key ${TROUBLES[trouble]}`
}

/** Some services repeat the key they refuse, and what they say is shown and logged. */
export const hideKey = (text: string, key: string): string => text.replaceAll(key, '…')

export function errorWithoutKey(error: unknown, key: string): unknown {
  if (!(error instanceof Error) || !error.message.includes(key)) return error
  // A new one: the old one's stack repeats its message.
  return Object.assign(new Error(hideKey(error.message, key)), 'status' in error && { status: error.status })
}

type UnusableKind = 'too-long' | 'out-of-room' | 'shape'

/** `promised` completes "could not write …". */
export function unusableMessage(promised: string, kind: UnusableKind | null, featureLabel: string): string {
  const ownKey = `or use your own key for ${featureLabel} in Settings → AI.`
  if (kind === 'too-long')
    return `That was more than the on-device model can read at once, so it could not write ${promised}. Nothing was sent anywhere. Ask about less at a time, ${ownKey}`
  if (kind === 'out-of-room')
    return `The on-device model ran out of room before it finished ${promised}. Nothing was sent anywhere. Ask for something shorter or narrower, ${ownKey}`
  return `The on-device model could not write ${promised} this time. Nothing was sent anywhere. Try again or rephrase it, ${ownKey}`
}

export const labelOf = (feature: AiFeature): string => AI_FEATURE_COPY[feature].label
