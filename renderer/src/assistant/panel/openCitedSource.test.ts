import { expect, test } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { openCitedSource } from './openCitedSource.ts'

test('an appointment opens the calendar on its day', async () => {
  const startMs = Date.now() + 1e9
  answerCalls({ timeBlocks: { list: () => [{ id: 'committee', startMs }] as never }, externalCalendars: { listEvents: () => [] } })
  await openCitedSource({ kind: 'appointment', id: 'committee' })
  expect(useViewStore.getState().view).toEqual({ kind: 'calendar', day: startMs })
})
