import { expect, test, vi } from 'vitest'
import { useNoticeStore } from '../notice/notices.ts'
import { openWhenReady } from './openWhenReady.ts'
import { useViewStore } from './viewStore.ts'

test('what was asked for opens for those who wait, and is offered to those who have gone elsewhere', () => {
  const open = vi.fn()
  useViewStore.getState().goDocuments()
  openWhenReady()('It is there.', open)
  expect(open).toHaveBeenCalledOnce()

  const ready = openWhenReady()
  useViewStore.getState().goTask('t')
  ready('It is there.', open)
  expect(open).toHaveBeenCalledOnce()
  useNoticeStore.getState().notice?.action?.run()
  expect(open).toHaveBeenCalledTimes(2)
})
