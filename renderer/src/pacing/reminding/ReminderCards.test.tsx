import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { formatTime } from '../../lib/dates.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import ReminderCards from './ReminderCards.tsx'
import { useReminderStore } from './reminders.ts'

afterEach(cleanup)

test.each([
  [-4, (time: string) => `Started at ${time}, 4 minutes ago.`],
  [0, () => 'Starts now.'],
  [5, (time: string) => `Starts at ${time}, in 5 minutes.`],
])('a card says how it stands by now: %d minutes from its start', (minutes, words) => {
  const startMs = Date.now() + minutes * 60_000
  const reminder = { ref: 'a', key: 'a', title: 'Tape Leo', body: 'Starts now.', about: 'time', startMs, joinUrl: null } as const
  useReminderStore.setState({ waiting: [reminder] })
  render(<ReminderCards />)
  expect(screen.getByText(words(formatTime(startMs)))).toBeTruthy()
})

test('a card goes with what it reminds of, wherever that was done or deleted', async () => {
  const there = new Map(
    ['done', 'deleted', 'elsewhere'].map((id) => [id, { id, workItemState: 'open', intentClass: 'do' } as unknown as WorkItem]),
  )
  answerCalls({ workItems: { get: (id) => there.get(id) ?? null } })
  const remind = (ref: string) =>
    ({ ref, key: ref, title: ref, body: 'Due within 24 hours.', about: 'item', startMs: null, joinUrl: null }) as const
  const list = (...ids: string[]) => useWorkItemStore.setState({ items: ids.flatMap((id) => there.get(id) ?? []) })
  list('done', 'deleted')
  useReminderStore.setState({ waiting: [...there.keys()].map(remind) })
  render(<ReminderCards />)
  expect(screen.getAllByText('Due within 24 hours.')).toHaveLength(3)

  there.set('done', { ...there.get('done'), workItemState: 'dismissed' } as WorkItem)
  there.delete('deleted')
  there.set('elsewhere', { ...there.get('elsewhere'), detachedFromId: 'its desk' } as WorkItem)
  act(() => list('done', 'elsewhere'))
  await waitFor(() => expect(useReminderStore.getState().waiting.map(({ ref }) => ref)).toEqual(['elsewhere']))
})
