// What a day holds: the user's blocks, and the events of other calendars.
import { useEffect, useMemo } from 'react'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { blockEnd, type TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { addDays, DAY_MS, startOfDay } from '../../../../shared/workItems/due.ts'
import { isBlockDone, type Work } from '../../../../shared/workItems/states.ts'
import { claimEventRange, useExternalEventsStore, watchCalendars } from '../../lib/stores/calendars.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useShownBlocks } from '../../lib/stores/shownBlocks.ts'
import { claimBlockRange } from '../../lib/stores/timeBlocks.ts'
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

/** Planned time without a name is called as what it is for, and done with it. */
export const ownBlocks = (blocks: readonly TimeBlock[], works: readonly (Pick<Node, 'id' | 'title'> & Work)[]): DayBlock[] =>
  blocks.flatMap((own) =>
    readBlocks([own]).map((block) => {
      const work = own.taskId ? works.find(({ id }) => id === own.taskId) : undefined
      return { ...block, title: block.title || work?.title || '', status: isBlockDone(own, work) ? 'done' : block.status, own }
    }),
  )

export const othersEvents = (events: readonly ExternalEvent[]): DayBlock[] =>
  events
    .filter(({ allDay, selfResponse }) => !allDay && selfResponse !== 'declined')
    .map((event) => ({
      id: event.id,
      title: event.title || 'Untitled event',
      startMs: event.startMs,
      endMs: event.endMs,
      isMeeting: true,
      status: 'planned',
      place: event.location,
      joinUrl: event.conferenceUrl,
      event,
    }))

/** Begun today, or the night before and still going on. */
export const isOfToday = (startMs: number, endMs: number, now: number): boolean =>
  startMs < addDays(startOfDay(now), 1) && (startMs >= startOfDay(now) || (endMs > now && endMs - startMs < DAY_MS))

export function useBlocksOfDay(now: number): DayBlock[] {
  const from = startOfDay(now)
  const to = addDays(from, 1)
  const blocks = useShownBlocks()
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
    const own = blocks.filter((block) => isOfToday(block.startMs, blockEnd(block), now))
    const others = events.filter(({ startMs, endMs }) => isOfToday(startMs, endMs, now))
    return [...ownBlocks(own, [...items, ...nodes]), ...othersEvents(others)]
  }, [blocks, events, items, nodes, now])
}
