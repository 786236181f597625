import { afterEach, expect, test, vi } from 'vitest'
import type { TranscriptionResult } from '../../../../shared/meetings/transcription.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { recordingConsentLine } from './consentLine.ts'
import { isPlausible, splitAtSilences } from './silences.ts'
import { transcribeRecording } from './transcribe.ts'

const RATE = 16_000
/** Seconds of sound, and of silence as negative numbers. */
function sound(...parts: number[]): Float32Array {
  const samples = new Float32Array(parts.reduce((sum, seconds) => sum + Math.abs(seconds), 0) * RATE)
  let at = 0
  for (const seconds of parts) {
    const end = at + Math.abs(seconds) * RATE
    if (seconds > 0) for (let k = at; k < end; k++) samples[k] = k % 2 ? 0.1 : -0.1
    at = end
  }
  return samples
}
const seconds = (samples: Float32Array, options?: object) =>
  splitAtSilences(samples, RATE, options).map(({ start, end }) => [start / RATE, end / RATE])

test('sound is cut where nobody speaks', () => {
  expect(seconds(sound())).toEqual([])
  expect(seconds(sound(-3))).toEqual([[0, 3]])
  expect(seconds(sound(-1, 2, -1, 3, -1))).toEqual([
    [1, 3],
    [4, 7],
  ])
  expect(seconds(sound(1, -0.5, 1))).toEqual([[0, 2.5]])
  const long = seconds(sound(30))
  expect([long[0]?.[0], long.at(-1)?.[1], long.every(([start = 0, end = 0]) => end - start >= 1.5 && end - start <= 12)]).toEqual([
    0,
    30,
    true,
  ])
})

test.each([
  ['[BLANK_AUDIO]', 2, false],
  ['Thank you. Thank you.', 4, false],
  ['No no no', 20, false],
  ['No no no', 4, true],
  ['Please send the report', 20, true],
  ['今日の予定は三件です', 20, true],
])('a transcript that can be true: %s in %i s', (text, length, expected) => expect(isPlausible(text, length)).toBe(expected))

afterEach(() => vi.unstubAllGlobals())
function hearing(samples: Float32Array, answer: (length: number) => string) {
  const asked: number[] = []
  vi.stubGlobal(
    'OfflineAudioContext',
    class {
      decodeAudioData = async () => ({ length: samples.length, numberOfChannels: 1, getChannelData: () => samples })
    },
  )
  answerCalls({
    voiceNote: {
      getProvider: () => 'cloud',
      transcribe: ({ samples: piece, forceProvider }): TranscriptionResult => {
        if (forceProvider !== 'local' || !piece) throw new Error('It left the device.')
        asked.push(piece.length / RATE)
        const transcript = answer(piece.length / RATE)
        const segments = transcript ? [{ startMs: 0, endMs: 1000, text: transcript, confidence: null }] : null
        return { ok: true, transcript, durationSec: piece.length / RATE, language: null, segments }
      },
    },
  })
  return asked
}

test('a long recording goes in pieces that a call can carry, and keeps its times', async () => {
  const asked = hearing(sound(200, -2, 200, -2, 100), (length) => `said in ${Math.round(length)}`)
  const heard = await transcribeRecording(new Uint8Array(3), 'audio/webm', { forceLocal: true })
  expect([asked.length > 1, Math.max(...asked) <= 240]).toEqual([true, true])
  if (!heard.ok) throw new Error(heard.error)
  expect(heard.segments?.map(({ startMs }) => startMs)).toEqual(heard.segments?.map(({ startMs }) => startMs).toSorted((a, b) => a - b))
  expect([heard.segments?.length, heard.durationSec]).toEqual([asked.length, 504])
})

test('what sounds like silence is heard again in pieces', async () => {
  hearing(sound(6, -1, 6, -1, 6), (length) => (length > 10 ? 'Thank you.' : 'We meet on Friday at ten'))
  expect(await transcribeRecording(new Uint8Array(3), 'audio/webm', { forceLocal: true })).toMatchObject({
    transcript: Array(3).fill('We meet on Friday at ten').join(' '),
    segments: [{ startMs: 0 }, { startMs: 7000 }, { startMs: 14_000 }],
  })
})

test.each([
  [{ me: 'yes' }, 'Recording · only you'],
  [{ me: 'yes', a: 'yes', b: 'yes' }, 'Recording · all 3 consented'],
  [{ me: 'yes', Ann: 'pending', Bo: 'declined' }, 'Recording · 1 of 3 consented — Ann has not responded — Bo declined (not recorded)'],
  [{ me: 'yes', Ann: 'pending', Bo: 'pending' }, 'Recording · 1 of 3 consented — Ann and Bo have not responded'],
  [{ Ann: 'yes', You: 'pending' }, 'Recording · 1 of 2 consented — You have not responded'],
])('consent of %j', (given, line) => expect(recordingConsentLine(true, new Map(Object.entries(given)), (name) => name)).toBe(line))
