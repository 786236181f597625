// The speech models on this device, each in a process of its own: one that shows words while somebody speaks does not wait for a long
// recording, and what goes wrong in one harms nothing else.
import type { SpeechModel, SpeechRequest, SpeechSetup, SpeechText } from '../../shared/ai/speechModel.ts'
import type { TimedSegment, TranscriptionFailure, TranscriptionReason, TranscriptionResult } from '../../shared/meetings/transcription.ts'
import type { Result } from '../../shared/records/common.ts'
import { userDataPath } from '../db/userData.ts'
import { exitReason, startBuiltWorker, WorkerCalls } from '../workerCalls.ts'

const SAMPLE_RATE = 16_000
/** A model that nobody needs gives its memory back. */
const IDLE_MS = 600_000

const failed = (reason: TranscriptionReason, error: string): TranscriptionFailure => ({ ok: false, error, reason })
const messageOf = (error: unknown): string => (error instanceof Error ? error.message : '')

class SpeechProcess {
  readonly #model: SpeechModel
  readonly #worker: WorkerCalls
  #active = 0
  #idle: ReturnType<typeof setTimeout> | undefined

  constructor(model: SpeechModel) {
    this.#model = model
    this.#worker = new WorkerCalls({
      start: () => startBuiltWorker('speech', `Speech to text (${model})`, 'speech worker'),
      onExit: (exit) => new Error(`The speech model stopped unexpectedly (${exitReason(exit)}). Try again.`),
    })
  }

  async ask(request: SpeechRequest): Promise<SpeechText | null> {
    const setup: SpeechSetup = {
      model: this.#model,
      cacheFolder: userDataPath('whisper-cache'),
      host: process.env.OMBRIX_SPEECH_BASE_URL || undefined,
    }
    this.#active++
    clearTimeout(this.#idle)
    try {
      return await this.#worker.call<SpeechText | null>({ ...setup, ...request }).done
    } finally {
      if (--this.#active === 0) {
        this.#idle = setTimeout(() => void this.stop(), IDLE_MS)
        this.#idle.unref()
      }
    }
  }

  stop(): Promise<void> {
    clearTimeout(this.#idle)
    return this.#worker.stop('The speech model was unloaded.')
  }
}
const processes: Record<SpeechModel, SpeechProcess> = { tiny: new SpeechProcess('tiny'), base: new SpeechProcess('base') }

export async function stopSpeechModels(): Promise<void> {
  await Promise.all(Object.values(processes).map((one) => one.stop()))
}

const NOT_FETCHED = 'it comes from the internet when it is first needed, and there was no connection. Connect once, then try again.'

async function load(model: SpeechModel): Promise<Result> {
  try {
    await processes[model].ask({ type: 'load' })
    return { ok: true }
  } catch (fault) {
    const said = messageOf(fault)
    console.warn(`[localWhisper:${model}] load failed:`, said)
    const why = /fetch failed|ENOTFOUND|EAI_AGAIN|ECONNREFUSED/i.test(said) ? NOT_FETCHED : said
    return { ok: false, error: why ? `Local Whisper model load failed: ${why}` : 'Local Whisper model load failed.' }
  }
}
export const preloadLocalWhisper = (): Promise<Result> => load('base')
/** When a recording begins. The model of the live words goes first: these are wanted at once, the transcript at the end. */
export async function prepareRecording(): Promise<Result> {
  const live = await load('tiny')
  const whole = await load('base')
  return live.ok ? whole : live
}

const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

/** A model can loop on silence: three or more equal lines in a row were one. */
export function collapseRepeatRuns(segments: readonly TimedSegment[]): TimedSegment[] {
  const kept: TimedSegment[] = []
  for (let at = 0; at < segments.length; ) {
    const [first] = segments.slice(at, at + 1)
    if (!first) break
    let end = at + 1
    for (let next = segments[end]; next && plain(next.text) === plain(first.text); next = segments[end]) end++
    const run = segments.slice(at, end)
    if (run.length < 3) kept.push(...run)
    else kept.push({ ...first, endMs: run.at(-1)?.endMs ?? first.endMs })
    at = end
  }
  return kept
}

export function shapeSegments(chunks: SpeechText['chunks'], totalSamples: number, sampleRate: number): TimedSegment[] {
  const whole = Math.round((totalSamples / sampleRate) * 1000)
  const segments = (chunks ?? []).flatMap(({ timestamp, text }): TimedSegment[] => {
    const said = text?.trim()
    if (!timestamp || !said) return []
    const [start, end] = timestamp
    const endMs = end === null || end === undefined ? whole : Math.round(end * 1000)
    return [{ startMs: Math.max(0, Math.round((start ?? 0) * 1000)), endMs, text: said, confidence: null }]
  })
  return collapseRepeatRuns(segments)
}

export async function transcribeLocal(
  samples: Float32Array,
  sampleRate: number,
  { model = 'base' }: { model?: SpeechModel } = {},
): Promise<TranscriptionResult> {
  if (sampleRate !== SAMPLE_RATE) {
    const advice = 'Resample in the renderer (new AudioContext({sampleRate: 16000})).'
    return failed('decode', `Local Whisper expects 16kHz samples, got ${sampleRate}Hz. ${advice}`)
  }
  if (!samples.length) return failed('decode', 'Empty audio sample buffer — recording too short or decoder failed.')
  const loaded = await load(model)
  if (!loaded.ok) return failed('model_load', loaded.error)
  const durationSec = samples.length / sampleRate
  console.log(`[localWhisper:${model}] transcribing ${samples.length} samples (${Math.round(durationSec)}s)`)
  try {
    const heard = await processes[model].ask({ type: 'transcribe', samples })
    const transcript = heard?.text?.trim() ?? ''
    const segments = shapeSegments(heard?.chunks, samples.length, sampleRate)
    console.log(`[localWhisper:${model}] ok: ${transcript.length} chars, ${segments.length} segments`)
    return { ok: true, transcript, durationSec, language: null, segments: segments.length ? segments : null }
  } catch (fault) {
    console.warn('[localWhisper] transcription failed:', fault)
    return failed('decode', messageOf(fault) || 'The recording could not be turned into text.')
  }
}
