import { expect, test, vi } from 'vitest'
import type { Reminder } from '../../../../shared/workItems/notices.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { followReminders, useReminderStore } from './reminders.ts'

vi.mock('../../lib/sound/sounds.ts', () => ({ playSonarPing() {} }))

test('what nobody has seen to is there at the next start, unless it has settled itself', async () => {
  const now = Date.now()
  const core = answerCalls({
    workItems: { get: (id) => ({ id, workItemState: id === 'done' ? 'dismissed' : 'open' }) as never },
  })
  const remind = (title: string, more: Partial<Reminder>) =>
    core.tell('notifications:remind', { ref: title, title, body: '', about: 'other', startMs: null, joinUrl: null, ...more })
  await followReminders()
  remind('letter', {})
  remind('seen', {})
  for (const ref of ['open', 'done']) remind(ref, { about: 'item' })
  remind('soon', { about: 'time', startMs: now + 60_000 })
  remind('over', { about: 'time', startMs: now - 3_600_000 })
  useReminderStore.getState().dismiss('seen')

  const kept = localStorage.getItem('zv.reminders.waiting') ?? ''
  useReminderStore.setState({ waiting: [] })
  localStorage.setItem('zv.reminders.waiting', kept)
  await followReminders()
  expect(useReminderStore.getState().waiting.map(({ title }) => title)).toEqual(['letter', 'open', 'soon'])
})
