// The host with the real process and real, tiny models: what it says, what it refuses, and what a dying process leaves behind.
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { LocalGenerateRequest } from '../../../shared/ai/localModel.ts'
import type { LocalEngineState } from '../../../shared/ai/status.ts'
import type { Worker } from '../../platform/contract.ts'
import { keepWorkers } from '../../platform/workers.ts'
import { EngineHost } from './engineHost.ts'
import { piecesOf, startTestWorker, testFolder } from './testing.ts'
import { chatModel, embedModel } from './testModels/gguf.ts'

const { folder, end } = testFolder()
const path = (name: string) => join(folder, `${name}.gguf`)
const model = (name: string, contextSize = 4096) => ({ modelPath: path(name), contextSize, gpu: false as const, kvCache: 'q8_0' })
const ask = (content: string, more: Partial<LocalGenerateRequest> = {}): LocalGenerateRequest => ({
  system: 'Be brief.',
  messages: [{ role: 'user', content }],
  maxTokens: 60,
  json: false,
  ...more,
})

let host: EngineHost
let states: LocalEngineState[]
let started: Worker[]
function makeHost(idleMs = 60_000): void {
  states = []
  started = []
  host = new EngineHost({
    idleMs,
    log: () => {},
    onState: (state) => states.push(state),
    fork() {
      const worker = startTestWorker(keepWorkers(), 'model')
      started.push(worker)
      return worker
    },
  })
}

beforeAll(async () => {
  chatModel(path('chat'), [piecesOf('All is well.'), ['{', '"a"', ':', '1', '}']])
  chatModel(path('other'), [piecesOf('Something else.')])
  chatModel(path('endless'), [['ab', 'cd', { loop: true }]])
  // Says one word after the other for as long as it may, without repeating itself soon.
  chatModel(path('long'), [Array.from({ length: 900 }, (_, at) => `▁w${at}`)])
  embedModel(path('embed'), [['holiday', 'vacation'], ['invoice']])
})
afterEach(() => host?.stop())
afterAll(end)

test('two questions share one load; the answer comes in pieces, and as JSON where it must', async () => {
  makeHost()
  host.setModel(model('chat'))
  const pieces: string[] = []
  const [plain, json] = await Promise.all([
    host.generate(ask('How is it?'), { onText: (piece) => pieces.push(piece) }),
    host.generate(ask('How is it?', { json: 'object' }), {}),
  ])
  expect([plain.text, plain.stopReason, pieces.join(''), JSON.parse(json.text)]).toEqual([
    'All is well.',
    'end_turn',
    'All is well.',
    { a: 1 },
  ])
  expect(states.map(({ state, waiting }) => `${state} ${waiting}`)).toEqual([
    'idle 1',
    'loading 1',
    'loading 2',
    'ready 2',
    'ready 1',
    'ready 0',
  ])
  expect(host.contextTokens).toBe(4096)
  // Chosen now, it answers the next question.
  host.setModel(model('other'))
  expect((await host.generate(ask('And now?'))).text).toBe('Something else.')
})

test('what cannot be answered says so: too long, no question, no model, no room', async () => {
  makeHost()
  await expect(host.generate(ask('Hello?'))).rejects.toThrow('No on-device model is selected.')
  host.setModel(model('absent'))
  await expect(host.generate(ask('Hello?'))).rejects.toThrow(/^The on-device model could not be loaded: /)
  expect(host.state).toBe('error')
  host.setModel(model('chat', 512))
  expect(await host.generate(ask('word '.repeat(600)))).toMatchObject({ text: '', stopReason: 'model_context_window_exceeded' })
  await expect(host.generate(ask('', { messages: [{ role: 'assistant', content: 'Me.' }] }))).rejects.toThrow(
    'must end with a user message',
  )
  expect([host.state, host.lastError]).toEqual(['ready', null])
})

test('an answer ends when it is called off, and by itself when the model only repeats', async () => {
  makeHost()
  host.setModel(model('endless'))
  expect(await host.generate(ask('Go.', { maxTokens: 3000 }))).toMatchObject({
    stopReason: 'max_tokens',
    text: expect.stringMatching(/^.{300,900}$/),
  })
  host.setModel(model('long', 8192))
  const stop = new AbortController()
  const stopped = await host.generate(ask('Go.', { maxTokens: 3000 }), { signal: stop.signal, onText: () => stop.abort() })
  expect(stopped.stopReason).toBe('aborted')
  expect(stopped.text).toMatch(/^ ?w0/)
  expect(await host.generate(ask('Go.'), { signal: AbortSignal.abort() })).toMatchObject({ stopReason: 'aborted', text: '' })
})

test('a process that dies in mid-sentence fails its question with a reason, and the next one starts anew', async () => {
  makeHost()
  host.setModel(model('long', 8192))
  // As the system does it when memory runs out.
  const killProcess = () =>
    process.kill(Number(execFileSync('pgrep', ['-n', '-P', String(process.pid), '-f', 'worker/model/index.ts'])), 'SIGKILL')
  let isKilled = false
  const onText = () => {
    if (!isKilled) killProcess()
    isKilled = true
  }
  const answer = host.generate(ask('Go.', { maxTokens: 3000 }), { onText })
  await expect(answer).rejects.toThrow('stopped unexpectedly (signal SIGKILL)')
  expect(states.at(-1)).toMatchObject({ state: 'error', error: expect.stringContaining('SIGKILL') })
  host.setModel(model('chat'))
  expect((await host.generate(ask('And now?'))).text).toBe('All is well.')
  expect(started).toHaveLength(2)
})

test('meanings: words of one meaning lie together, a question and a document do not read the same', async () => {
  makeHost(50)
  const [holiday = [], vacation = [], invoice = []] = await host.embed(path('embed'), ['holiday', 'vacation', 'invoice'], 'document')
  const near = (one: number[], other: number[]) => {
    const dot = (a: number[], b: number[]) => a.reduce((sum, value, at) => sum + value * (b[at] ?? 0), 0)
    return dot(one, other) / Math.sqrt(dot(one, one) * dot(other, other))
  }
  expect([near(holiday, vacation) > 0.99, near(holiday, invoice) < 0.5, host.state]).toEqual([true, true, 'idle'])
  const [long = []] = await host.embed(path('embed'), ['holiday '.repeat(5000)], 'query')
  expect(near(holiday, long)).toBeGreaterThan(0.9)
  // Nobody needs it any more.
  await expect.poll(() => host.running()).toBe(false)
})
