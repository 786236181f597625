// Words while somebody still speaks. When they come faster than the model hears them, the oldest are given up: late words help nobody.
import type { LiveText } from '../../shared/meetings/transcription.ts'
import { transcribeLocal } from './speechModels.ts'

const MAX_WAITING = 3
const SAMPLE_RATE = 16_000

interface Job {
  samples: Float32Array
  answer: (text: LiveText) => void
}
const waiting: Job[] = []
let isRunning = false

async function pump(): Promise<void> {
  if (isRunning) return
  isRunning = true
  for (let job = waiting.shift(); job; job = waiting.shift()) {
    const heard = await transcribeLocal(job.samples, SAMPLE_RATE, { model: 'tiny' })
    job.answer(heard.ok ? { ok: true, text: heard.transcript } : { ok: false, error: heard.error })
  }
  isRunning = false
}

export function enqueueLiveChunk(samples: Float32Array): Promise<LiveText> {
  return new Promise((answer) => {
    waiting.push({ samples, answer })
    void pump()
    while (waiting.length > MAX_WAITING) waiting.shift()?.answer({ ok: false, dropped: true })
  })
}
