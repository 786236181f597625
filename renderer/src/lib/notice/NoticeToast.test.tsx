import { act, cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { useViewStore } from '../view/viewStore.ts'
import NoticeToast from './NoticeToast.tsx'
import { showNotice, useNoticeStore } from './notices.ts'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
  useNoticeStore.getState().clear()
})

test('what went wrong on one screen is not told on the next, once it could be read; what can be done about it stays', () => {
  vi.useFakeTimers()
  render(<NoticeToast />)
  const leaveAfter = (milliseconds: number, action?: { label: string; run: () => void }) => {
    act(() => showNotice({ text: 'Not saved', icon: 'error', ...(action && { action }) }))
    act(() => void vi.advanceTimersByTime(milliseconds))
    act(() => useViewStore.getState().go({ kind: useViewStore.getState().view.kind === 'files' ? 'trash' : 'files' }))
    return useNoticeStore.getState().notice !== null
  }
  expect([leaveAfter(1000), leaveAfter(9000), leaveAfter(9000, { label: 'Try again', run: () => undefined })]).toEqual([true, false, true])
})
