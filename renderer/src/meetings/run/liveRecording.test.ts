import { afterEach, expect, test, vi } from 'vitest'
import type { AudioPart } from '../../../../shared/meetings/records.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { LiveRecording } from './liveRecording.ts'

let say: (words: string) => void
class FakeRecorder {
  state = 'inactive'
  mimeType = 'audio/webm'
  ondataavailable: ((event: { data: Blob }) => void) | null = null
  onstop: (() => void) | null = null
  start() {
    this.state = 'recording'
    say = (words) => this.ondataavailable?.({ data: new Blob([words]) })
  }
  stop() {
    this.state = 'inactive'
    say('!')
    this.onstop?.()
  }
}
class FakeStream {
  active = true
  getAudioTracks = () => [{}]
}
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('a recording goes over in pieces: nothing twice after a failure, and all of it again when its meeting was deleted', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] })
  vi.stubGlobal('MediaRecorder', FakeRecorder)
  vi.stubGlobal('MediaStream', FakeStream)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const meetings = new Set<string>()
  /** What lies on the disk, by meeting. */
  const kept: Record<string, string> = {}
  let fails = false
  const core = answerCalls({
    meetings: {
      list: () => [],
      create: ({ title }) => {
        const id = `${title} ${meetings.size + Object.keys(kept).length}`
        meetings.add(id)
        return { id, title } as never
      },
      update: (id) => (meetings.has(id) ? ({ id } as never) : null),
      addAudioParts: async (id, parts) => {
        for (const { at, bytes } of parts as AudioPart[]) kept[id] = (kept[id] ?? '').slice(0, at) + new TextDecoder().decode(bytes)
        if (fails) throw new Error('The answer got lost.')
      },
      finishAudio: () => undefined,
    },
  })
  const recording = new LiveRecording({ about: () => ({ title: 'Roof' }), nameOf: () => 'You' })
  recording.recorder.tap('me', new FakeStream() as never)
  const hear = async (words: string) => {
    vi.setSystemTime(Date.now() + 2000)
    say(words)
    await recording.keepSoFar()
  }
  fails = true
  say('one ')
  // Whoever loses power right after the start has its first words.
  await vi.advanceTimersByTimeAsync(3000)
  await vi.waitFor(() => expect(Object.values(kept)).toEqual(['one ']))
  fails = false
  await hear('two ')
  expect(Object.values(kept)).toEqual(['one two '])
  meetings.clear()
  await hear('three')
  expect(await recording.finish()).toMatchObject({ title: 'Roof', durationSec: 7 })
  expect(Object.values(kept)).toEqual(['one two ', 'one two three!'])
  expect(core.argsOf('meetings:finishAudio')).toHaveLength(1)
})
