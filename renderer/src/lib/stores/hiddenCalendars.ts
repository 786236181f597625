// Own calendars that the user has hidden take their booked time out of sight.
import type { ExternalCalendar } from '../../../../shared/records/calendar.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'
import { useExternalCalendarsStore } from './calendars.ts'

type Calendar = Pick<ExternalCalendar, 'id' | 'provider' | 'enabled' | 'isDefault'>
export function withoutHidden(blocks: readonly TimeBlock[], calendars: readonly Calendar[]): readonly TimeBlock[] {
  const own = calendars.filter(({ provider }) => provider === 'internal')
  if (own.every(({ enabled }) => enabled)) return blocks
  // What names none, or one that only another computer has, is on the default calendar.
  const usual = own.find(({ isDefault }) => isDefault)
  return blocks.filter(({ calendarId }) => (own.find(({ id }) => id === calendarId) ?? usual)?.enabled ?? true)
}

/** New time lands on the default calendar, also while that is hidden: without a word it would seem lost. */
export function tellIfHidden(block: TimeBlock): void {
  const { calendars, load } = useExternalCalendarsStore.getState()
  const usual = calendars.find(({ provider, isDefault }) => provider === 'internal' && isDefault)
  if (!usual || withoutHidden([block], calendars).length) return
  const run = async () => {
    await api.externalCalendars.update(usual.id, { enabled: true })
    await load()
  }
  showNotice(
    { text: `This time is booked, but its calendar “${usual.name}” is hidden.`, icon: 'info', action: { label: 'Show it', run } },
    10_000,
  )
}
