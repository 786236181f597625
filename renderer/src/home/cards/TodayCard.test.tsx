import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
// The card loads it when it is first wanted; here nobody waits for that.
import './BlockDetails.tsx'
import { TodayCard } from './TodayCard.tsx'

afterEach(cleanup)

test('a press on booked time tells what is known of it, and what was done can be taken back', async () => {
  const noon = new Date().setHours(12, 0, 0, 0)
  const meeting = {
    roomId: 'r',
    invitees: ['ana@example.com', 'bo@example.com'],
    joinUrl: null,
    location: 'Room 4',
    agenda: 'The new roof',
  }
  const block = { id: 'b', taskId: null, title: 'Site visit', startMs: noon, durationMin: 30, status: 'done', meeting, seriesId: null }
  const core = answerCalls({
    timeBlocks: { list: () => [block as TimeBlock], update: () => ({ ...block, status: 'planned' }) as TimeBlock },
    meetings: { list: () => [] },
    externalCalendars: { listEvents: () => [], list: () => [] },
  })
  render(<TodayCard />)
  fireEvent.click(await screen.findByText('Site visit'))
  await screen.findByText('The new roof')
  for (const fact of ['Done', 'Room 4', '2 invited']) screen.getByText(fact)
  fireEvent.click(screen.getByLabelText('Back to planned'))
  await waitFor(() => expect(core.argsOf('timeblocks:update')).toEqual([['b', { status: 'planned' }]]))
  expect(screen.queryByText('The new roof')).toBeNull()
})
