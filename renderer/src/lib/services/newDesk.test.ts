import { afterEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../api/fakeApi.ts'
import { provideNewDeskDialog, startNewDeskFlow } from './newDesk.ts'

afterEach(() => void vi.useRealTimers())

test('a desk asked for while the window starts waits for its dialog, and is made only once', async () => {
  vi.useFakeTimers()
  const core = answerCalls({})
  startNewDeskFlow('studio')
  const open = vi.fn()
  provideNewDeskDialog(open)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(open.mock.calls).toEqual([['studio']])
  expect(core.argsOf('nodes:create')).toEqual([])
})
