// Speech on this device with the real process and a tiny model, fetched from a server of the test.
import { writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startTestWorker } from '../ai/device/testing.ts'
import { speechModelFile, WHISPER_WORDS } from '../ai/device/testModels/speech.ts'
import { connectRouting } from '../ai/setup/localAi.start.ts'
import { setAiMode } from '../db/settings.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { keepWorkers } from '../platform/workers.ts'
import { enqueueLiveChunk } from './liveSpeech.ts'
import { getTranscriptionProvider, setTranscriptionProvider } from './provider.ts'
import { collapseRepeatRuns, shapeSegments, stopSpeechModels, transcribeLocal } from './speechModels.ts'

let workspace: TestDatabase
let asked: string[] = []
let isBroken = true
const server = createServer((request, response) => {
  asked.push(String(request.url))
  const file = speechModelFile(String(request.url))
  if (!file) return void response.writeHead(404).end()
  if (isBroken && request.url?.includes('decoder')) {
    response.writeHead(200, { 'content-length': 5000 }).write('half')
    return void setTimeout(() => response.destroy(), 20)
  }
  response.end(file)
})

beforeAll(async () => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  workspace = openTestDatabase()
  const platform = createStandInPlatform({ folder: workspace.folder })
  setPlatform({
    ...platform,
    workers: { ...platform.workers, start: (script) => startTestWorker(keepWorkers(), basename(script, '.js') as 'speech') },
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  vi.stubEnv('OMBRIX_SPEECH_BASE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
})
afterAll(async () => {
  await stopSpeechModels()
  server.closeAllConnections()
  server.close()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  workspace.end()
})
const sound = (seconds: number) => Float32Array.from({ length: seconds * 16_000 }, (_, at) => Math.sin(at / 9) * 0.2)

test('the model comes when it is first needed, and from then on nobody is asked for it', async () => {
  // Its files broke off on the way: the choice stays where recordings become text.
  expect(await setTranscriptionProvider('local')).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Local Whisper model load failed: /),
    effective: 'cloud',
  })
  isBroken = false
  expect(await setTranscriptionProvider('local')).toEqual({ ok: true, preferred: 'local', effective: 'local', heldLocal: false })
  expect(await transcribeLocal(sound(4), 16_000)).toEqual({
    ok: true,
    transcript: WHISPER_WORDS,
    durationSec: 4,
    language: null,
    segments: [{ startMs: 0, endMs: expect.any(Number), text: WHISPER_WORDS, confidence: null }],
  })
  await stopSpeechModels()
  asked = []
  expect(await transcribeLocal(sound(1), 16_000)).toMatchObject({ ok: true })
  expect(asked).toEqual([])

  // Damaged on the disk: fetched anew.
  await stopSpeechModels()
  const damaged = join(workspace.folder, 'whisper-cache/onnx-community/whisper-base/onnx/encoder_model_quantized.onnx')
  writeFileSync(damaged, 'nothing')
  expect(await transcribeLocal(sound(1), 16_000)).toMatchObject({ ok: true, transcript: WHISPER_WORDS })
  expect(asked.length).toBeGreaterThan(3)

  // AI on this device holds recordings here, whatever was chosen.
  connectRouting()
  setAiMode('local')
  await setTranscriptionProvider('cloud')
  expect(getTranscriptionProvider()).toBe('local')
})

test('words while somebody speaks: the newest are heard, the oldest given up', async () => {
  const said = await Promise.all(Array.from({ length: 6 }, () => enqueueLiveChunk(sound(1))))
  const heard = { ok: true, text: WHISPER_WORDS }
  const dropped = { ok: false, dropped: true }
  expect(said).toEqual([heard, dropped, dropped, heard, heard, heard])
})

const line = (startMs: number, text: string) => ({ startMs, endMs: startMs + 500, text, confidence: null })
test('a line that is said over and over was said once', () => {
  const looped = ['Thank you.', 'thank you', 'Thank you!', 'THANK YOU', 'Thank, you'].map((text, at) => line(at * 1000, text))
  expect(collapseRepeatRuns([...looped, line(5000, 'Bye'), line(6000, 'Bye')])).toEqual([
    { ...line(0, 'Thank you.'), endMs: 4500 },
    line(5000, 'Bye'),
    line(6000, 'Bye'),
  ])
})

test('times of the model become times of the recording', () => {
  const chunks = [
    { timestamp: [0.1, 1.2345] as [number, number], text: ' One ' },
    { timestamp: [1, 2] as [number, number], text: ' ' },
    { text: 'without a time' },
    { timestamp: [2, null] as [number, null], text: 'last' },
  ]
  expect(shapeSegments(chunks, 48_000, 16_000)).toEqual([
    { startMs: 100, endMs: 1235, text: 'One', confidence: null },
    { startMs: 2000, endMs: 3000, text: 'last', confidence: null },
  ])
})
