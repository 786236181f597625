// A recording as text. This device takes decoded sound, the cloud the recording as it is.
import type { Transcript, TranscriptionResult } from '../../../../shared/meetings/transcription.ts'
import { api } from '../../lib/api/index.ts'
import { isPlausible, LEAST_LOUDNESS, loudness, type SampleRange, splitAtSilences } from './silences.ts'

const RATE = 16_000
const MOST_SECONDS = 240

/** The browser decodes and resamples at once; several channels are mixed, since each may carry another voice. */
export async function decodeTo16kMono(bytes: Uint8Array): Promise<Float32Array> {
  const sound = await new OfflineAudioContext(1, 1, RATE).decodeAudioData(new Uint8Array(bytes).buffer)
  const mixed = new Float32Array(sound.length)
  for (let channel = 0; channel < sound.numberOfChannels; channel++) {
    const samples = sound.getChannelData(channel)
    for (let at = 0; at < mixed.length; at++) mixed[at] = (mixed[at] ?? 0) + (samples[at] ?? 0) / sound.numberOfChannels
  }
  return mixed
}

const hear = (samples: Float32Array): Promise<TranscriptionResult> =>
  api.voiceNote.transcribe({ samples, sampleRate: RATE, forceProvider: 'local' })

interface HeardPiece {
  range: SampleRange
  heard: Transcript
}
const joined = (pieces: readonly HeardPiece[]): Pick<Transcript, 'transcript' | 'segments'> => {
  const segments = pieces.flatMap(({ range, heard }) => {
    const offset = Math.round((range.start / RATE) * 1000)
    return (heard.segments ?? []).map((one) => ({ ...one, startMs: one.startMs + offset, endMs: one.endMs + offset }))
  })
  return { transcript: pieces.map(({ heard }) => heard.transcript.trim()).join(' '), segments: segments.length ? segments : null }
}

/** A call carries a few minutes of sound, so a longer recording goes in pieces that end where nobody speaks. */
async function hearAll(samples: Float32Array): Promise<TranscriptionResult> {
  if (samples.length <= MOST_SECONDS * RATE) return hear(samples)
  const pieces: HeardPiece[] = []
  for (const range of splitAtSilences(samples, RATE, { minChunkSec: MOST_SECONDS / 4, maxChunkSec: MOST_SECONDS })) {
    const heard = await hear(samples.slice(range.start, range.end))
    if (!heard.ok) return heard
    if (heard.transcript.trim()) pieces.push({ range, heard })
  }
  return { ok: true, durationSec: samples.length / RATE, language: null, ...joined(pieces) }
}

/** A model that says of a whole recording what it says of silence often hears the words when it gets them alone. */
export async function retryInSilenceChunks(samples: Float32Array, result: TranscriptionResult): Promise<TranscriptionResult> {
  if (!result.ok || isPlausible(result.transcript, samples.length / RATE) || loudness(samples) < LEAST_LOUDNESS) return result
  const ranges = splitAtSilences(samples, RATE, { minChunkSec: 1.5, maxChunkSec: 8 })
  if (ranges.length < 2 && ranges.every(({ start, end }) => start === 0 && end === samples.length)) return result
  const pieces: HeardPiece[] = []
  for (const range of ranges) {
    const heard = await hear(samples.slice(range.start, range.end))
    if (heard.ok && isPlausible(heard.transcript, (range.end - range.start) / RATE)) pieces.push({ range, heard })
  }
  return pieces.length ? { ...result, ...joined(pieces) } : result
}

async function transcribeHere(bytes: Uint8Array, triesAgain: boolean): Promise<TranscriptionResult> {
  try {
    const samples = await decodeTo16kMono(bytes)
    const heard = await hearAll(samples)
    return triesAgain ? await retryInSilenceChunks(samples, heard) : heard
  } catch (fault) {
    const reason = (fault instanceof Error && fault.message) || 'unknown error'
    return { ok: false, reason: 'decode', error: `Could not decode the recording for on-device transcription: ${reason}.` }
  }
}

/** With `forceLocal` nothing leaves this device, whatever the user has chosen for voice notes. */
export async function transcribeRecording(bytes: Uint8Array, mimeType: string, { forceLocal = false } = {}): Promise<TranscriptionResult> {
  const provider = forceLocal ? 'local' : await api.voiceNote.getProvider().catch(() => 'cloud' as const)
  return provider === 'local' ? transcribeHere(bytes, forceLocal) : api.voiceNote.transcribe({ buffer: bytes, mimeType })
}
