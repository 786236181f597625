// The process that turns speech into text with one model. The sound comes in decoded; nothing leaves this computer but the question for
// the model's files, the first time.
import { existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { availableParallelism, constants, setPriority } from 'node:os'
import { join } from 'node:path'
import type { AutomaticSpeechRecognitionPipeline } from '@huggingface/transformers'
import type { SpeechModel, SpeechRequest, SpeechSetup, SpeechText } from '../../shared/ai/speechModel.ts'
import { offerToEndFirst } from '../offerToEndFirst.ts'
import { hearLanguage } from './language.ts'
import { type Heard, listen } from './listen.ts'
import { hearWords } from './live.ts'

const MODELS: Record<SpeechModel, string> = { tiny: 'onnx-community/whisper-tiny', base: 'onnx-community/whisper-base' }
/** Without the last, a model that hears silence says one line for ever. */
const OPTIONS = { return_timestamps: true, chunk_length_s: 30, stride_length_s: 5, no_repeat_ngram_size: 3 } as const

const LARGE_FILES = ['encoder_model_quantized.onnx', 'decoder_model_merged_quantized.onnx']

/** More of them wait for each other longer than they work: a word is written in a few thousandths of a second. */
const MOST_THREADS = 4
const threads = () => {
  const chosen = Number(process.env.OMBRIX_MODEL_THREADS)
  return chosen >= 1 ? Math.floor(chosen) : Math.min(MOST_THREADS, Math.max(1, availableParallelism() - 2))
}
/** Threads that wait sleep. Otherwise they look for work all the time, which takes four times the processor and slows everybody down. */
const CALM = { session: { intra_op: { allow_spinning: '0' } } }

async function open({ model, cacheFolder, host }: SpeechSetup): Promise<AutomaticSpeechRecognitionPipeline> {
  const { env, pipeline } = await import('@huggingface/transformers')
  await mkdir(cacheFolder, { recursive: true })
  env.cacheDir = cacheFolder
  env.allowLocalModels = false
  if (host) env.remoteHost = host
  const options = { dtype: 'q8', session_options: { intraOpNumThreads: threads(), interOpNumThreads: 1, extra: CALM } } as const
  // What is in the cache needs no question to anybody.
  const load = () => pipeline('automatic-speech-recognition', MODELS[model], options)
  try {
    return await load()
  } catch (error) {
    const folder = join(cacheFolder, MODELS[model])
    if (!LARGE_FILES.every((file) => existsSync(join(folder, 'onnx', file)))) throw error
    // All there and of no use: damaged on its way or on the disk.
    await rm(folder, { recursive: true, force: true })
    return load()
  }
}

let setup: SpeechSetup | null = null
let opened: Promise<AutomaticSpeechRecognitionPipeline> | null = null
function recogniser(): Promise<AutomaticSpeechRecognitionPipeline> {
  if (!setup) throw new Error('No speech model was chosen.')
  // A download that failed can be tried again.
  opened ??= open(setup).catch((error) => {
    opened = null
    throw error
  })
  return opened
}

/** As much as a model hears at once. */
const HEARD_SAMPLES = 30 * 16_000
/** A second of silence. */
const WARM_UP_SAMPLES = 16_000
const LANGUAGE_HOLDS_MS = 20_000
/** After such a silence somebody else may speak. */
const TALK_ENDS_MS = 10_000
let heard: { language: string | undefined; at: number; usedAt: number } | null = null
async function hearNow(recognise: AutomaticSpeechRecognitionPipeline, sound: Heard) {
  const language = await hearLanguage(recognise, sound)
  heard = { language, at: Date.now(), usedAt: Date.now() }
  return heard
}

/** Short pieces are one talk: its language is heard once, not with each. */
async function languageOfTalk(recognise: AutomaticSpeechRecognitionPipeline, sound: Heard): Promise<string | undefined> {
  const known = heard && Date.now() - heard.usedAt < TALK_ENDS_MS ? heard : await hearNow(recognise, sound)
  known.usedAt = Date.now()
  return known.language
}
/** Heard anew between two pieces, when nobody waits for words. */
async function hearAgain(samples: Float32Array): Promise<void> {
  if (!heard || Date.now() - heard.at <= LANGUAGE_HOLDS_MS || waiting) return
  const recognise = await recogniser()
  await hearNow(recognise, await listen(recognise, samples))
}

async function transcribe(samples: Float32Array): Promise<SpeechText> {
  const recognise = await recogniser()
  const sound = await listen(recognise, samples.subarray(0, HEARD_SAMPLES))
  if (setup?.model === 'tiny' && samples.length < HEARD_SAMPLES) {
    const language = await languageOfTalk(recognise, sound)
    return { text: await hearWords(recognise, sound, { sampleCount: samples.length, language }) }
  }
  // Whole recordings come one after another from anybody.
  const language = await hearLanguage(recognise, sound)
  return (await recognise(samples, { ...OPTIONS, ...(language && { language }) })) as SpeechText
}

/** The first two pieces take three times as long as those that follow, so they are silence. */
const WARM_UPS = 2
async function load(): Promise<null> {
  const isNew = !opened
  const recognise = await recogniser()
  const silence = new Float32Array(WARM_UP_SAMPLES)
  for (let turn = 0; isNew && setup?.model === 'tiny' && turn < WARM_UPS; turn++) {
    const sound = await listen(recognise, silence)
    await hearWords(recognise, sound, { sampleCount: silence.length, language: await hearLanguage(recognise, sound) })
  }
  return null
}

/** How many requests have come and not begun. */
let waiting = 0
let line: Promise<unknown> = Promise.resolve()
process.on('disconnect', () => process.exit(0))
process.on('message', (request: SpeechRequest & SpeechSetup & { id: number }) => {
  const { id } = request
  setup ??= request
  waiting++
  line = line
    .then(() => {
      waiting--
      return request.type === 'transcribe' ? transcribe(request.samples) : load()
    })
    .then(
      (value) => process.send?.({ id, type: 'done', ok: true, value }),
      (error) => process.send?.({ id, type: 'done', ok: false, error: error instanceof Error ? error.message : String(error) }),
    )
    .then(() => (request.type === 'transcribe' ? hearAgain(request.samples) : undefined))
    .catch((error) => console.warn('The language could not be heard again:', error))
  // Words that are shown while somebody speaks are needed sooner than a recording.
  if (setup.model === 'base') setPriority(constants.priority.PRIORITY_BELOW_NORMAL)
})
offerToEndFirst()
