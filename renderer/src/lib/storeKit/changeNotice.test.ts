import { expect, test, vi } from 'vitest'
import { scheduleChangeNotice, setChangeNoticeHandler } from './changeNotice.ts'

test('a burst of writes is told once, after it has paused', () => {
  vi.useFakeTimers()
  const handler = vi.fn()
  scheduleChangeNotice()
  setChangeNoticeHandler(handler)
  for (let write = 0; write < 10; write++) {
    scheduleChangeNotice()
    vi.advanceTimersByTime(800)
  }
  expect(handler).not.toHaveBeenCalled()
  vi.advanceTimersByTime(5000)
  expect(handler).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})
