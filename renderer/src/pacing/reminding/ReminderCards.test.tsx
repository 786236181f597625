import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { formatTime } from '../../lib/dates.ts'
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
