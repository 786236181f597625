// What a day holds: the user's blocks, and the events of other calendars.
import { useEffect, useMemo } from 'react'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { addDays, startOfDay } from '../../../../shared/workItems/due.ts'
import { claimEventRange, useExternalEventsStore, watchCalendars } from '../../lib/stores/calendars.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { claimBlockRange, useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'

export interface DayBlock {
  id: string
  title: string
  startMs: number
  endMs: number
  isMeeting: boolean
  status: string
  place: string | null
  /** The block itself; an event of another calendar has none. */
  own?: TimeBlock
  joinUrl?: string | null
  /** What the other calendar says of it. */
  event?: ExternalEvent
}

export function readBlocks(answer: unknown): DayBlock[] {
  if (!Array.isArray(answer)) return []
  return answer.flatMap((block: unknown) => {
    if (!isObject(block) || typeof block.id !== 'string' || typeof block.startMs !== 'number') return []
    const { id, startMs, durationMin, status } = block
    const meeting = isObject(block.meeting) ? block.meeting : null
    const minutes = typeof durationMin === 'number' ? durationMin : 0
    return {
      id,
      title: typeof block.title === 'string' ? block.title.trim() : '',
      startMs,
      endMs: startMs + minutes * 60_000,
      isMeeting: meeting !== null,
      status: String(status ?? 'planned'),
      place: typeof meeting?.location === 'string' && meeting.location ? meeting.location : null,
    }
  })
}

export function useBlocksOfDay(now: number): DayBlock[] {
  const from = startOfDay(now)
  const to = addDays(from, 1)
  const blocks = useTimeBlockStore((state) => state.blocks)
  const events = useExternalEventsStore((state) => state.events)
  const items = useWorkItemStore((state) => state.items)
  const nodes = useNodeStore((state) => state.nodes)
  useEffect(() => {
    const release = [claimBlockRange(from, to), claimEventRange(from, to), watchCalendars()]
    return () => {
      for (const done of release) done()
    }
  }, [from, to])
  return useMemo(() => {
    const isToday = ({ startMs }: { startMs: number }) => startMs >= from && startMs < to
    const planned = blocks.filter((block) => isToday(block) && block.status !== 'missed')
    const titleOf = (id: string | null) =>
      (id && (items.find((item) => item.id === id) ?? nodes.find((node) => node.id === id))?.title) || ''
    const own = readBlocks(planned).map((block, index): DayBlock => {
      const source = planned[index]
      return { ...block, title: block.title || titleOf(source?.taskId ?? null), own: source }
    })
    const others = events
      .filter((event) => isToday(event) && !event.allDay && event.selfResponse !== 'declined')
      .map(
        (event): DayBlock => ({
          ...{ id: event.id, title: event.title || 'Untitled event', startMs: event.startMs, endMs: event.endMs },
          ...{ isMeeting: true, status: 'planned', place: event.location, joinUrl: event.conferenceUrl, event },
        }),
      )
    return [...own, ...others]
  }, [blocks, events, items, nodes, from, to])
}
