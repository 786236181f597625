// Booked time without that of own calendars which the user has hidden.
import { useMemo } from 'react'
import type { ExternalCalendar } from '../../../../shared/records/calendar.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { useExternalCalendarsStore } from './calendars.ts'
import { useTimeBlockStore } from './timeBlocks.ts'

type Calendar = Pick<ExternalCalendar, 'id' | 'provider' | 'enabled' | 'isDefault'>
export function withoutHidden(blocks: readonly TimeBlock[], calendars: readonly Calendar[]): readonly TimeBlock[] {
  const own = calendars.filter(({ provider }) => provider === 'internal')
  if (own.every(({ enabled }) => enabled)) return blocks
  // What names none, or one that only another computer has, is on the default calendar.
  const usual = own.find(({ isDefault }) => isDefault)
  return blocks.filter(({ calendarId }) => (own.find(({ id }) => id === calendarId) ?? usual)?.enabled ?? true)
}

/** For views that watch the calendars. */
export function useShownBlocks(): readonly TimeBlock[] {
  const blocks = useTimeBlockStore((state) => state.blocks)
  const calendars = useExternalCalendarsStore((state) => state.calendars)
  return useMemo(() => withoutHidden(blocks, calendars), [blocks, calendars])
}
