// Booked time without that of own calendars which the user has hidden, for views that watch the calendars.
import { useMemo } from 'react'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { useExternalCalendarsStore } from './calendars.ts'
import { withoutHidden } from './hiddenCalendars.ts'
import { useTimeBlockStore } from './timeBlocks.ts'

export function useShownBlocks(): readonly TimeBlock[] {
  const blocks = useTimeBlockStore((state) => state.blocks)
  const calendars = useExternalCalendarsStore((state) => state.calendars)
  return useMemo(() => withoutHidden(blocks, calendars), [blocks, calendars])
}
