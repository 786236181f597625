import { expect, test } from 'vitest'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { withoutHidden } from './shownBlocks.ts'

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
