import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { useToday } from './useToday.ts'

afterEach(() => {
  vi.useRealTimers()
})

test('what is left open is drawn anew on the next day, and not with each minute', () => {
  vi.useFakeTimers({ now: new Date(2027, 2, 26, 23, 50) })
  let drawn = 0
  const { result } = renderHook(() => {
    drawn++
    return useToday()
  })
  act(() => void vi.advanceTimersByTime(9 * 60_000))
  expect([drawn, result.current]).toEqual([1, new Date(2027, 2, 26).getTime()])
  act(() => void vi.advanceTimersByTime(2 * 60_000))
  expect([drawn, result.current]).toEqual([2, new Date(2027, 2, 27).getTime()])
  // The computer slept over a whole day.
  vi.setSystemTime(new Date(2027, 2, 29, 8))
  act(() => void vi.advanceTimersByTime(5000))
  expect(result.current).toBe(new Date(2027, 2, 29).getTime())
})
