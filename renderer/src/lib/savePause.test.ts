import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SavePause } from './savePause.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('typed words are saved at a pause, and every three seconds while there is none', () => {
  const saved: number[] = []
  const start = Date.now()
  const pause = new SavePause(() => saved.push(Date.now() - start))
  for (let at = 0; at < 7000; at += 200) {
    pause.touch()
    vi.advanceTimersByTime(200)
  }
  vi.advanceTimersByTime(5000)
  expect(saved).toEqual([3000, 6000, 7400])
  pause.touch()
  pause.clear()
  vi.advanceTimersByTime(5000)
  expect(saved).toHaveLength(3)
})
