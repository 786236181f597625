import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useChatStore } from '../../assistant/index.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { followAttention, useDriftStore, useStreakStore } from './attention.ts'
import Reminders from './Reminders.tsx'

const MINUTE = 60_000
let stop: () => void
const focus = vi.spyOn(document, 'hasFocus')
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 5, 12, 9) })
  focus.mockReturnValue(true)
  useNodeStore.setState({ activeTaskId: 'd' })
  useViewStore.setState({ view: { kind: 'task', taskId: 'd' } })
  useDriftStore.getState().dismiss()
  useStreakStore.getState().reset()
  stop = followAttention()
})
afterEach(() => {
  stop()
  cleanup()
  vi.useRealTimers()
})
const wait = (minutes: number) => act(() => vi.advanceTimersByTimeAsync(minutes * MINUTE))
const look = (isHere: boolean) => {
  focus.mockReturnValue(isHere)
  act(() => void dispatchEvent(new Event(isHere ? 'focus' : 'blur')))
}
async function work(minutes: number) {
  for (let done = 0; done < minutes; done++) {
    dispatchEvent(new Event('keydown'))
    await wait(1)
  }
}

test('a long absence from the desk ends with a word, which goes by itself', async () => {
  const away = () => useDriftStore.getState().driftedForMs
  look(false)
  await wait(9)
  look(true)
  expect(away()).toBeNull()
  look(false)
  await wait(25)
  look(true)
  expect(away()).toBe(25 * MINUTE)
  await wait(3)
  expect(away()).toBeNull()
  // Whoever comes back to another place was not away from this one.
  look(false)
  await wait(25)
  useViewStore.setState({ view: { kind: 'home' } })
  look(true)
  expect(away()).toBeNull()
})

test('the way back is told in the conversation', async () => {
  // Nothing was done while the user was away, so the half hour before it counts.
  const summarize = vi.fn((_desk: string | null, _since: number) => ({ ok: true as const, summary: 'You priced the mugs.', eventCount: 3 }))
  answerCalls({ trail: { summarize } })
  useDriftStore.setState({ driftedForMs: 72 * MINUTE })
  render(<Reminders />)
  await wait(0.05)
  screen.getByText(/you were away 1h 12m/)
  const left = Date.now() - 72 * MINUTE
  fireEvent.click(screen.getByText('Bring me back'))
  vi.useRealTimers()
  await vi.waitFor(() => expect(useDriftStore.getState().driftedForMs).toBeNull())
  expect(summarize.mock.lastCall?.[1]).toBe(left - 30 * MINUTE)
  const { messagesByTask, conversationKey } = useChatStore.getState()
  expect(messagesByTask[conversationKey()]?.at(-1)?.content).toBe("_(welcome back — here's where you were)_\n\nYou priced the mugs.")
})

test('a long run offers a stretch; a pause of one’s own makes it needless', async () => {
  render(<Reminders />)
  await work(49)
  expect(screen.queryByText(/on fire/)).toBeNull()
  await work(2)
  screen.getByText(/5[01]m straight/)
  fireEvent.click(screen.getByText('keep going'))
  await work(20)
  expect(screen.queryByText(/on fire/)).toBeNull()
  await work(6)
  fireEvent.click(screen.getByText('3-min stretch'))
  screen.getByText(/3:00 remaining/)
  await wait(3.05)
  expect(useStreakStore.getState()).toMatchObject({ stretchEndsAt: null, bannerVisible: false })
  await work(30)
  await wait(6)
  await work(30)
  expect(screen.queryByText(/on fire/)).toBeNull()
})
