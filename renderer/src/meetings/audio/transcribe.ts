// A recording as text. This device takes decoded sound, the cloud the recording as it is.
import type { TranscriptionResult } from '../../../../shared/meetings/transcription.ts'
import { api } from '../../lib/api/index.ts'

const RATE = 16_000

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

async function transcribeHere(bytes: Uint8Array): Promise<TranscriptionResult> {
  try {
    const samples = await decodeTo16kMono(bytes)
    return await api.voiceNote.transcribe({ samples, sampleRate: RATE, forceProvider: 'local' })
  } catch (fault) {
    const reason = (fault instanceof Error && fault.message) || 'unknown error'
    return { ok: false, reason: 'decode', error: `Could not decode the recording for on-device transcription: ${reason}.` }
  }
}

/** With `forceLocal` nothing leaves this device, whatever the user has chosen for voice notes. */
export async function transcribeRecording(bytes: Uint8Array, mimeType: string, { forceLocal = false } = {}): Promise<TranscriptionResult> {
  const provider = forceLocal ? 'local' : await api.voiceNote.getProvider().catch(() => 'cloud' as const)
  return provider === 'local' ? transcribeHere(bytes) : api.voiceNote.transcribe({ buffer: bytes, mimeType })
}
