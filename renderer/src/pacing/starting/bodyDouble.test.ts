import { afterEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { useBodyDoubleStore } from './bodyDouble.ts'

afterEach(() => vi.useRealTimers())

test('company says a line now and then, never twice the same, until it is sent away', async () => {
  vi.useFakeTimers()
  const said = ['Third draft open.', 'Still here.']
  const core = answerCalls({ bodyDouble: { tick: () => ({ ok: true, line: said.shift() ?? '' }) } })
  useBodyDoubleStore.getState().toggle()
  const notice = () => useNoticeStore.getState().notice
  await vi.advanceTimersByTimeAsync(121_000)
  expect(notice()?.text).toBe('Third draft open.')
  await vi.advanceTimersByTimeAsync(600_000)
  expect(core.argsOf('bodyDouble:tick').map(([, lines]) => lines)).toEqual([[], ['Third draft open.']])
  notice()?.action?.run()
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(core.argsOf('bodyDouble:tick')).toHaveLength(2)
})

test('without a key it says so and ends', async () => {
  vi.useFakeTimers()
  answerCalls({ bodyDouble: { tick: () => ({ ok: false, error: 'No key', needsApiKey: true }) } })
  useBodyDoubleStore.getState().toggle()
  await vi.advanceTimersByTimeAsync(121_000)
  expect(useBodyDoubleStore.getState().enabled).toBe(false)
  expect(useNoticeStore.getState().notice?.text).toBe('Body doubling needs an AI key.')
})
