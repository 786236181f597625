// Recordings as text, by the service that the user has chosen.
import { openAIAddress } from '../../shared/ai/addresses.ts'
import type { TimedSegment, TranscriptionFailure, TranscriptionReason, TranscriptionResult } from '../../shared/meetings/transcription.ts'
import { isObject } from '../../shared/records/common.ts'
import { hideKey } from '../ai/runtime/refusals.ts'
import { resolveOpenAIKey } from '../db/settings.ts'
import { getTranscriptionProvider } from './provider.ts'
import { transcribeLocal } from './speechModels.ts'

const LONGEST_WAIT = 90_000

const failed = (reason: TranscriptionReason, error: string): TranscriptionFailure => ({ ok: false, error, reason })

/** By what the type contains; the first that matches. */
const EXTENSIONS: readonly [RegExp, string][] = [
  [/webm/, 'webm'],
  [/mp4|m4a/, 'm4a'],
  [/mpeg|mp3/, 'mp3'],
  [/wav/, 'wav'],
  [/ogg/, 'ogg'],
]
export const guessExtension = (mimeType: string): string => EXTENSIONS.find(([pattern]) => pattern.test(mimeType))?.[1] ?? 'webm'

const ms = (seconds: unknown) => (typeof seconds === 'number' ? Math.max(0, Math.round(seconds * 1000)) : 0)
function readSegments(list: unknown): TimedSegment[] | null {
  const segments = (Array.isArray(list) ? list : []).filter(isObject).flatMap(({ start, end, text, avg_logprob }): TimedSegment[] => {
    const said = typeof text === 'string' ? text.trim() : ''
    const confidence = typeof avg_logprob === 'number' ? Math.min(1, Math.max(0, Math.exp(avg_logprob))) : null
    return said ? [{ startMs: ms(start), endMs: ms(end), text: said, confidence }] : []
  })
  return segments.length ? segments : null
}

export async function transcribeCloud(bytes: Uint8Array, mimeType: string): Promise<TranscriptionResult> {
  const key = await resolveOpenAIKey()
  if (!key) {
    return failed('no_key', 'No OpenAI key set. Add one in Settings → AI · API keys, or choose Local transcription in Settings → AI.')
  }
  const form = new FormData()
  form.set('file', new Blob([new Uint8Array(bytes)], { type: mimeType }), `voice-note.${guessExtension(mimeType)}`)
  form.set('model', 'whisper-1')
  form.set('response_format', 'verbose_json')
  console.log(`[voiceNote] cloud transcribe: ${bytes.length} bytes, mime=${mimeType}`)
  try {
    const response = await fetch(`${openAIAddress(process.env)}/audio/transcriptions`, {
      method: 'POST',
      headers: { authorization: `Bearer ${key}` },
      body: form,
      signal: AbortSignal.timeout(LONGEST_WAIT),
    })
    if (!response.ok) {
      const said = hideKey(await response.text().catch(() => ''), key)
      const cut = said.length > 240 ? `${said.slice(0, 240)}…` : said
      console.warn(`[voiceNote] Whisper ${response.status}: ${cut}`)
      return failed('api', `Whisper ${response.status}${cut && ` · ${cut}`}`)
    }
    const body: unknown = await response.json()
    if (!isObject(body) || typeof body.text !== 'string') return failed('api', 'Whisper returned no text.')
    const { duration, language } = body
    const transcript = body.text.trim()
    console.log(`[voiceNote] cloud transcribe ok: ${transcript.length} chars, lang=${typeof language === 'string' ? language : '?'}`)
    return {
      ok: true,
      transcript,
      durationSec: typeof duration === 'number' ? duration : null,
      language: typeof language === 'string' ? language : null,
      segments: readSegments(body.segments),
    }
  } catch (fault) {
    console.warn('[voiceNote] cloud transcribe failed:', fault)
    if (fault instanceof Error && fault.name === 'TimeoutError') {
      return failed('network', 'Whisper request timed out after 90s. Network slow or OpenAI degraded — try again.')
    }
    return failed('network', fault instanceof Error ? fault.message : String(fault))
  }
}

const bytesOf = (value: unknown): Uint8Array | null => {
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  return ArrayBuffer.isView(value) ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : null
}
export function samplesOf(value: unknown): Float32Array | null {
  if (value instanceof Float32Array) return value
  const bytes = bytesOf(value)
  return bytes && new Float32Array(bytes.slice().buffer, 0, bytes.length >> 2)
}

export async function transcribeAudio(input: Record<string, unknown>): Promise<TranscriptionResult> {
  const { mimeType, sampleRate, forceProvider } = input
  const provider = forceProvider === 'local' || forceProvider === 'cloud' ? forceProvider : getTranscriptionProvider()
  if (provider === 'local') {
    const samples = samplesOf(input.samples)
    if (samples && typeof sampleRate === 'number') return transcribeLocal(samples, sampleRate)
    const advice = 'The renderer should decode via AudioContext({sampleRate: 16000}) and pass samples + sampleRate.'
    return failed('decode', `Local Whisper provider needs pre-decoded audio samples. ${advice}`)
  }
  const bytes = bytesOf(input.buffer)
  if (!bytes || typeof mimeType !== 'string' || !mimeType) return failed('unknown', 'Cloud transcription needs raw audio bytes + mimeType.')
  return transcribeCloud(bytes, mimeType)
}
