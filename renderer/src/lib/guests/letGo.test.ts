import { afterEach, expect, test, vi } from 'vitest'
import { letGo } from './letGo.ts'

afterEach(() => void vi.useRealTimers())

test.each([
  ['a site that answers is left alone', { answers: true, ends: true }, []],
  ['a script without end is ended', { answers: false, ends: true }, ['end']],
  ['what cannot be ended goes', { answers: false, ends: false }, ['end', 'remove']],
  ['while the next page is on its way, silence means nothing', { answers: false, ends: false, isUnderway: true }, []],
])('%s', async (_what, { answers, ends, isUnderway = false }: { answers: boolean; ends: boolean; isUnderway?: boolean }, expected) => {
  vi.useFakeTimers()
  const done: string[] = []
  const reply = (comes: boolean) => (comes ? Promise.resolve() : new Promise(() => {}))
  const ended = letGo({
    ask: () => reply(answers),
    endScript() {
      done.push('end')
      return reply(ends)
    },
    isUnderway: () => isUnderway,
    remove: () => done.push('remove'),
  })
  await vi.advanceTimersByTimeAsync(60_000)
  await ended
  expect(done).toEqual(expected)
})
