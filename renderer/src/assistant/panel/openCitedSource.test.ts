import { expect, test } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { openCitedSource } from './openCitedSource.ts'

test('an appointment opens the calendar on its day', async () => {
  const startMs = Date.now() + 1e9
  answerCalls({ timeBlocks: { list: () => [{ id: 'committee', startMs }] as never }, externalCalendars: { listEvents: () => [] } })
  await openCitedSource({ kind: 'appointment', id: 'committee' })
  expect(useViewStore.getState().view).toEqual({ kind: 'calendar', day: startMs })
})

test.each([
  { kind: 'knowledge', id: 'gone' },
  { kind: 'appointment', id: 'gone' },
] as const)('a source that has been deleted since says so, and leaves the user where they are: $kind', async (source) => {
  answerCalls({ knowledge: { get: () => null }, timeBlocks: { list: () => [] }, externalCalendars: { listEvents: () => [] } })
  const { view } = useViewStore.getState()
  useNoticeStore.getState().clear()
  await openCitedSource(source)
  expect([useViewStore.getState().view, useNoticeStore.getState().notice?.text]).toEqual([view, 'This is no longer there.'])
})
