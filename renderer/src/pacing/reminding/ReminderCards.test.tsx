import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { addDays, dueOnDay } from '../../../../shared/workItems/due.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { formatDay, formatTime } from '../../lib/dates.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import ReminderCards from './ReminderCards.tsx'
import { useReminderStore } from './reminders.ts'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test.each([
  [-4, (time: string) => `Started at ${time}, 4 minutes ago.`],
  [0, () => 'Starts now.'],
  [5, (time: string) => `Starts at ${time}, in 5 minutes.`],
])('a card says how it stands by now: %d minutes from its start', (minutes, words) => {
  const startMs = Date.now() + minutes * 60_000
  const reminder = { ref: 'a', key: 'a', title: 'Tape Leo', body: 'Starts in 9 minutes.', about: 'time', startMs, joinUrl: null } as const
  useReminderStore.setState({ waiting: [reminder] })
  render(<ReminderCards />)
  expect(screen.getByText(words(formatTime(startMs)))).toBeTruthy()
})

const noon = new Date().setHours(12, 0, 0, 0)
test.each([
  ['It is time.', noon - 30_000, 'It is time.'],
  ['It is time.', addDays(noon, -1) + 60_000, `It was due yesterday at ${formatTime(noon + 60_000)}.`],
  ['Due within 24 hours.', addDays(noon, 1), 'Due within 24 hours.'],
  ['Due within 24 hours.', Date.parse(dueOnDay(addDays(noon, -2))), `It was due on ${formatDay(addDays(noon, -2))}.`],
  ['Due within 24 hours.', addDays(noon, 6), 'Due in 6 days.'],
])('a card that waited says how its item stands by now: %s, due %d', (body, dueAt, words) => {
  vi.useFakeTimers({ toFake: ['Date'], now: noon })
  useWorkItemStore.setState({ items: [{ id: 'a', workItemState: 'open', dueAt: new Date(dueAt).toISOString() } as WorkItem] })
  useReminderStore.setState({ waiting: [{ ref: 'a', key: 'a', title: 'Bins', body, about: 'item', startMs: null, joinUrl: null }] })
  render(<ReminderCards />)
  expect(screen.getByText(words)).toBeTruthy()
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

test('the card of a meeting goes when that was moved or called off, and only then', async () => {
  const startMs = Date.now() + 300_000
  const block = (id: string, at = startMs) => ({ id, title: id, startMs: at }) as TimeBlock
  let booked = [block('moved')]
  answerCalls({
    timeBlocks: { list: () => booked },
    externalCalendars: { listEvents: () => [{ id: 'read anew', title: 'linked', startMs }] as never },
  })
  useReminderStore.setState({ waiting: [] })
  const { show } = useReminderStore.getState()
  for (const ref of ['moved', 'linked']) show({ ref, title: ref, body: 'Starts now.', about: 'time', startMs, joinUrl: null })
  show({ ref: 'elsewhere', title: 'elsewhere', body: '', about: 'time', startMs, joinUrl: null, orgId: 'another organisation' })
  render(<ReminderCards />)
  await act(async () => {})
  expect(useReminderStore.getState().waiting).toHaveLength(3)
  booked = [block('moved', startMs + 1)]
  act(() => useTimeBlockStore.setState({ blocks: booked }))
  await waitFor(() => expect(useReminderStore.getState().waiting.map(({ ref }) => ref)).toEqual(['linked', 'elsewhere']))
})

test('planned time is called by its name of now, and what was left out or began while the computer slept goes', async () => {
  const startMs = Date.now() + 300_000
  const blocks = [
    { id: 'named', title: 'Anew', startMs } as TimeBlock,
    { id: 'skipped', title: '', startMs, status: 'skipped' } as TimeBlock,
  ]
  answerCalls({ timeBlocks: { list: () => blocks }, externalCalendars: { listEvents: () => [] } })
  useTimeBlockStore.setState({ blocks })
  useReminderStore.setState({ waiting: [] })
  const remind = (ref: string, at = startMs) =>
    useReminderStore.getState().show({ ref, title: ref, body: '', about: 'time', startMs: at, joinUrl: null })
  for (const ref of ['named', 'skipped']) remind(ref)
  remind('slept', Date.now() - 9 * 3_600_000)
  render(<ReminderCards />)
  await waitFor(() => expect(useReminderStore.getState().waiting.map(({ ref }) => ref)).toEqual(['named']))
  expect(screen.getByText('Anew')).toBeTruthy()
})

test('what is summed up leads to where it waits', () => {
  useReminderStore.setState({ waiting: [] })
  useReminderStore.getState().show({ ref: null, title: '8 updates', body: '', about: 'list', startMs: null, joinUrl: null })
  render(<ReminderCards />)
  fireEvent.click(screen.getByText('Show'))
  expect(useViewStore.getState().view.kind).toBe('attention')
})
