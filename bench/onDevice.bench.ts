// AI on this computer beside the same library called directly. The model is made up: it takes the time of its size.
import { createHash } from 'node:crypto'
import { statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { EngineHost } from '../main/ai/device/engineHost.ts'
import { startTestWorker, testFolder } from '../main/ai/device/testing.ts'
import { chatModel } from '../main/ai/device/testModels/gguf.ts'
import { downloadModels } from '../main/ai/models/download.ts'
import { fetchModelFile } from '../main/ai/models/fetchFile.ts'
import { hashFile } from '../main/ai/models/files.ts'
import type { ModelFile } from '../main/ai/models/tiers.ts'
import { setUserDataDir } from '../main/db/userData.ts'
import { enqueueLiveChunk } from '../main/meetings/liveSpeech.ts'
import { prepareRecording, stopSpeechModels, transcribeLocal } from '../main/meetings/speechModels.ts'
import { setPlatform } from '../main/platform/contract.ts'
import { createStandInPlatform } from '../main/platform/standIn.ts'
import { keepWorkers } from '../main/platform/workers.ts'
import type { LocalGenerateRequest } from '../shared/ai/localModel.ts'
import { sumOfProcesses, ticksOf } from './processes.ts'
import { median, type Row } from './row.ts'
import { makeSpeechModel } from './speechModels.ts'

export const title = 'AI on this device'
const ANSWER_TOKENS = 300
const MOST_HOLD_MS = 20

/** The longest turn of this thread's own work meanwhile, in milliseconds: what other programs take from it counts for nothing. */
async function longestHold(work: () => Promise<unknown>): Promise<number> {
  let longest = 0
  let isOn = true
  let before = process.threadCpuUsage()
  const turn = () => {
    const now = process.threadCpuUsage()
    longest = Math.max(longest, now.user + now.system - before.user - before.system)
    before = now
    if (isOn) setImmediate(turn)
  }
  turn()
  await work()
  isOn = false
  return longest / 1000
}

/** Of this process and those it has started, in milliseconds. Where the system doesn't tell, the clock has to do. */
const workSoFar = () => (process.platform === 'linux' ? 10 * sumOfProcesses(process.pid, ticksOf) : performance.now())

async function streaming(modelPath: string): Promise<Row[]> {
  const request: LocalGenerateRequest = {
    system: 'Be brief.',
    messages: [{ role: 'user', content: 'Tell me a story.' }],
    maxTokens: ANSWER_TOKENS,
    json: false,
  }
  const { getLlama, LlamaChatSession, resolveChatWrapper } = await import('node-llama-cpp')
  const llama = await getLlama({ gpu: false, build: 'never', progressLogs: false, maxThreads: 1 })
  const model = await llama.loadModel({ modelPath })
  const context = await model.createContext({ contextSize: { max: 4096 }, flashAttention: true })
  const contextSequence = context.getSequence()
  const direct = async () => {
    const session = new LlamaChatSession({ contextSequence, chatWrapper: resolveChatWrapper(model), autoDisposeSequence: false })
    session.setChatHistory([{ type: 'system', text: request.system }])
    const repeatPenalty = { penalty: 1.05, lastTokens: 128 }
    const options = { maxTokens: ANSWER_TOKENS, temperature: 0.2, minP: 0.05, topP: 0.9, repeatPenalty }
    await session.prompt('Tell me a story.', { ...options, onTextChunk: () => {} })
    session.dispose()
  }
  const host = new EngineHost({ idleMs: 60_000, log: () => {}, onState: () => {}, fork: () => startTestWorker(keepWorkers(), 'model') })
  host.setModel({ modelPath, contextSize: 4096, gpu: false })
  const through = () => host.generate(request, { onText: () => {} })
  try {
    await direct()
    await through()
    // In turns, so that whatever else the computer does weighs on both alike.
    const alone: number[] = []
    const added: number[] = []
    const work = { alone: 0, added: 0 }
    for (let round = 0; round < 7; round++) {
      const before = workSoFar()
      alone.push(await median(1, direct))
      const between = workSoFar()
      added.push(await median(1, through))
      work.alone += between - before
      work.added += workSoFar() - between
    }
    const [least, most] = [Math.min(...alone), Math.min(...added)]
    return [
      {
        name: `an answer of ${ANSWER_TOKENS} words through the model’s process`,
        value: most,
        unit: 'ms',
        peer: { name: 'directly', value: least },
      },
      { name: 'the work that the process adds', value: Math.max(0, (work.added / work.alone - 1) * 100), unit: '%', target: 5 },
      { name: 'the core held up while a model answers', value: await longestHold(through), unit: 'ms', target: MOST_HOLD_MS },
    ]
  } finally {
    await host.stop()
    await llama.dispose()
  }
}

async function downloading(folder: string): Promise<Row[]> {
  const bytes = Buffer.alloc(400_000_000, 7)
  const sha256 = createHash('sha256').update(bytes).digest('hex')
  writeFileSync(join(folder, 'big.gguf'), bytes)
  const about = { license: '', licenseUrl: '', sourceUrl: '', version: '.' }
  const model: ModelFile = { ...about, id: 'big', bundleId: '.', name: 'Big', file: 'big.gguf', sizeBytes: bytes.length, sha256 }
  writeFileSync(join(folder, 'manifest.sha256'), `${sha256}  big.gguf`)
  const tools = {
    dir: join(folder, 'models'),
    base: pathToFileURL(folder).href,
    fetch: fetchModelFile,
    freeBytes: async () => null,
    onProgress: () => {},
  }
  // The first of all loads what the runtime fetches with.
  await new Response('').text()
  const fetching = await longestHold(() => downloadModels([model], tools, new AbortController().signal))
  if (statSync(join(folder, 'models/big.gguf')).size !== bytes.length) throw new Error('The model did not arrive.')
  return [
    { name: 'the core held up while 400 MB arrive and are checked', value: fetching, unit: 'ms', target: MOST_HOLD_MS },
    {
      name: 'the same while they are checked once more',
      value: await longestHold(() => hashFile(join(folder, 'big.gguf'))),
      unit: 'ms',
      target: MOST_HOLD_MS,
    },
  ]
}

const SPEECH_RATE = 16_000
/** As a meeting that is recorded hands over what is said. */
const LIVE_BLOCK_MS = 1280
const soundOf = (seconds: number) =>
  Float32Array.from({ length: seconds * SPEECH_RATE }, (_, at) => Math.sin(at / 9 + Math.sin(at / 7000)) / 5)

async function speaking(folder: string): Promise<Row[]> {
  for (const model of ['tiny', 'base'] as const) makeSpeechModel(join(folder, 'whisper-cache'), model)
  setUserDataDir(folder)
  // As many threads as the application gives them.
  delete process.env.OMBRIX_MODEL_THREADS
  const workers = keepWorkers()
  const start = () => workers.start(join(process.cwd(), 'worker/speech/index.ts'), 'speech')
  setPlatform({ ...createStandInPlatform({ folder }), workers: { ...workers, start } })
  const log = console.log
  console.log = () => {}
  try {
    const block = soundOf(LIVE_BLOCK_MS / 1000)
    const hear = async () => {
      const heard = await enqueueLiveChunk(block)
      if (!heard.ok) throw new Error('Live words were not heard.')
    }
    // As the start of a recording does.
    await prepareRecording()
    const first = await median(1, hear)
    let slowest = 0
    for (let count = 0; count < 8; count++) slowest = Math.max(slowest, await median(1, hear))
    const recording = soundOf(600)
    const whole = await median(1, async () => {
      const heard = await transcribeLocal(recording, SPEECH_RATE)
      if (!heard.ok) throw new Error(heard.error)
    })
    return [
      { name: 'the very first live words after they were spoken', value: LIVE_BLOCK_MS + first, unit: 'ms', target: 2000 },
      { name: 'live words after they were spoken, the slowest of 8', value: LIVE_BLOCK_MS + slowest, unit: 'ms', target: 2000 },
      { name: 'ten minutes of speech as text', value: whole / 1000, unit: 's', target: 90 },
    ]
  } finally {
    console.log = log
    await stopSpeechModels()
    setPlatform(null)
  }
}

/** A computer that is busy with other things holds up everybody: each figure stands beside what it is without any work. */
const besideIdle = (rows: Row[], idle: number): Row[] =>
  rows.map((row) => (row.target === MOST_HOLD_MS ? { ...row, peer: { name: 'doing nothing', value: idle } } : row))

export async function run(): Promise<Row[]> {
  const { folder, end } = testFolder()
  try {
    const path = join(folder, 'story.gguf')
    chatModel(path, [['Once', ...Array.from({ length: 2500 }, (_, at) => `▁word${at}`)]])
    const idle = await longestHold(() => new Promise((done) => setTimeout(done, 2000)))
    return besideIdle([...(await streaming(path)), ...(await downloading(folder)), ...(await speaking(folder))], idle)
  } finally {
    end()
  }
}
