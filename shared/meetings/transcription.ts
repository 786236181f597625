// Speech as text, with the times of what was said.
import type { ChatProposal } from '../assistant/types.ts'

export interface TimedSegment {
  /** From the start of the sound that was transcribed. */
  startMs: number
  endMs: number
  text: string
  confidence: number | null
}
export interface Transcript {
  ok: true
  transcript: string
  durationSec: number | null
  language: string | null
  /** null where there are none. */
  segments: TimedSegment[] | null
}
export type TranscriptionReason = 'decode' | 'model_load' | 'no_key' | 'api' | 'network' | 'unknown'
export interface TranscriptionFailure {
  ok: false
  error: string
  reason: TranscriptionReason
}
export type TranscriptionResult = Transcript | TranscriptionFailure

export interface TranscriptionRequest {
  /** The recording as it was encoded, for the cloud. */
  buffer?: Uint8Array
  mimeType?: string
  /** Decoded, for this device. */
  samples?: Float32Array
  sampleRate?: number
  forceProvider?: 'local' | 'cloud'
}

export const REWRITE_MODES = ['summary', 'cleaned', 'diarised', 'full'] as const
export type RewriteMode = (typeof REWRITE_MODES)[number]
export type RewriteAnswer = { ok: true; mode: RewriteMode; text: string } | { ok: false; error: string; reason: 'no_key' | 'api' }

export type TranscriptionProvider = 'cloud' | 'local'
export interface ProviderState {
  preferred: TranscriptionProvider
  effective: TranscriptionProvider
  /** AI is set to run on this device only. */
  heldLocal: boolean
}
export type ProviderAnswer = ProviderState & ({ ok: true } | { ok: false; error: string })

/** `dropped`: newer words took its place. */
export type LiveText = { ok: true; text: string } | { ok: false; error: string; dropped?: undefined } | { ok: false; dropped: true }

export type MeetingEndAnswer =
  | { ok: true; summary: string; proposals: ChatProposal[] }
  | { ok: false; reason: 'no_key' | 'api' | 'parse'; error: string; needsApiKey?: true }
