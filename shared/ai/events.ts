// What the core tells the window about AI at work.
import type { AiFeature } from './features.ts'

export type AiEngine = 'local' | 'anthropic' | 'openai'
/** One answered request. */
export interface LocalAiAnswer {
  feature: AiFeature
  purpose: string
  engine: AiEngine
  /** The cloud model's name, or the label of the model on this device. */
  model: string
  /** Milliseconds since the epoch. */
  at: number
}
export interface LocalAiNotice {
  feature: AiFeature
  message: string
  /** "keys" leads to the saved keys. */
  action?: 'keys'
}
/** May this one request leave the computer? */
export interface LocalAiConsentRequest {
  feature: AiFeature
  featureLabel: string
  /** Whole sentences. */
  reason: string
  /** Without a cloud provider the answer can only be no. */
  cloudAvailable: boolean
}

export const FINDING_KINDS = ['money', 'percent', 'date', 'time', 'quote', 'number', 'name'] as const
export type FindingKind = (typeof FINDING_KINDS)[number]
/** A specific in a model's text that nothing it was given backs. */
export interface GroundingFinding {
  span: string
  /** Where the span begins in the reviewed text. */
  index: number
  kind: FindingKind
  confidence: 'high' | 'medium' | 'low'
  reason: string
}
export interface LocalAiGrounding {
  feature: AiFeature
  path: 'local' | 'cloud'
  repaired: GroundingFinding[]
  flagged: GroundingFinding[]
}
