import { expect, test } from 'vitest'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { useNoticeStore } from '../notice/notices.ts'
import { useExternalCalendarsStore } from './calendars.ts'
import { tellIfHidden, withoutHidden } from './hiddenCalendars.ts'

test('the time on a hidden calendar does not show, nor what names none while the default one is hidden', () => {
  const blocks = ['work', 'family', null, 'of another computer'].map((calendarId) => ({ calendarId }) as TimeBlock)
  const shown = (work: boolean, family: boolean) => {
    const own = { provider: 'internal' as const }
    const calendars = [
      { ...own, id: 'work', enabled: work, isDefault: true },
      { ...own, id: 'family', enabled: family, isDefault: false },
    ]
    return withoutHidden(blocks, calendars).map(({ calendarId }) => calendarId)
  }
  expect(shown(true, true)).toHaveLength(4)
  expect(shown(true, false)).toEqual(['work', null, 'of another computer'])
  expect(shown(false, true)).toEqual(['family'])
})

test('time that is booked on a hidden calendar is told, with the way to see it', async () => {
  const usual = { id: 'work', name: 'Work', provider: 'internal', enabled: false, isDefault: true }
  const core = answerCalls({ externalCalendars: { list: () => [{ ...usual, enabled: true }] as never, update: () => null } })
  useExternalCalendarsStore.setState({ calendars: [usual] as never })
  tellIfHidden({ calendarId: null } as TimeBlock)
  await useNoticeStore.getState().notice?.action?.run()
  expect(core.argsOf('extcal:update')).toEqual([['work', { enabled: true }]])
  useNoticeStore.getState().clear()
  tellIfHidden({ calendarId: null } as TimeBlock)
  expect(useNoticeStore.getState().notice).toBeNull()
})
