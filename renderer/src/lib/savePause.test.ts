import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SavePause } from './savePause.ts'
import { useUnsaved } from './unsaved.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Letters every tenth of a second; when each save began. */
async function typeFor(length: number, cost = 0) {
  const saved: number[] = []
  const start = Date.now()
  const pause = new SavePause(async () => {
    saved.push(Date.now() - start)
    if (cost) await new Promise((done) => setTimeout(done, cost))
  })
  for (let at = 0; at < length; at += 100) {
    pause.touch()
    await vi.advanceTimersByTimeAsync(100)
  }
  await vi.advanceTimersByTimeAsync(5000)
  return { saved, pause }
}

test('typed words are saved at a pause, and every half second while there is none', async () => {
  const { saved, pause } = await typeFor(1300)
  expect(saved).toEqual([500, 1000, 1500])
  pause.touch()
  pause.clear()
  await vi.advanceTimersByTimeAsync(5000)
  expect(saved).toHaveLength(3)
})

test('what takes long to save is saved less often, and all the same after the last letter', async () => {
  const { saved } = await typeFor(4000, 600)
  expect(saved.length).toBeLessThan(7)
  expect(saved.at(-1)).toBeGreaterThan(3900)
})

test('while something is not stored the window never says so, and after a failure it waits before it tries again', async () => {
  let tries = 0
  const pause = new SavePause(() => {
    tries++
    if (tries < 3) pause.retry(3000)
  })
  const { result } = renderHook(useUnsaved)
  const said: unknown[] = [result.current]
  act(() => pause.touch())
  said.push(result.current)
  await act(() => vi.advanceTimersByTimeAsync(500))
  said.push(result.current)
  act(() => pause.touch())
  await act(() => vi.advanceTimersByTimeAsync(2000))
  expect(tries).toBe(1)
  await act(() => vi.advanceTimersByTimeAsync(9000))
  expect([tries, ...said, result.current]).toEqual([3, null, 'saving', 'waiting', null])
})
