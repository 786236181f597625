import { expect, test, vi } from 'vitest'
import { keepLife } from './life.ts'

test('the application ends although a listener fails and another never comes to an end', async () => {
  vi.useFakeTimers()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const nothing = async () => {}
  const exit = vi.fn()
  const life = keepLife({ start: nothing, ready: nothing, flush: nothing, end: nothing, tell: nothing, exit })
  const closed = vi.fn()
  life.onQuit(closed)
  life.onQuit(() => new Promise(() => {}))
  life.onQuit(() => {
    throw new Error('no')
  })
  life.quit()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([closed.mock.calls.length, exit.mock.calls]).toEqual([1, [[0]]])
  log.mockRestore()
  vi.useRealTimers()
})
