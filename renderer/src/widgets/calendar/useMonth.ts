// Everything that falls into the weeks that are shown, by day.
import { useEffect, useMemo, useState } from 'react'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { blockEnd, isWholeDays, type TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { parseDueValue } from '../../../../shared/workItems/due.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { api } from '../../lib/api/index.ts'
import { daysOfEvent } from '../../lib/daysOfEvent.ts'
import { nameOfBlock } from '../../lib/services/nameOfBlock.ts'
import { useExternalCalendarsStore, watchCalendars } from '../../lib/stores/calendars.ts'
import { withoutHidden } from '../../lib/stores/hiddenCalendars.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { type CalendarEntry, type CalendarFilter, dayOf, matchesCalendarFilter } from './filter.ts'

export interface DayBucket {
  tasks: Node[]
  blocks: TimeBlock[]
  events: ExternalEvent[]
  /** What is due in Focus and is no desk. */
  items: WorkItem[]
}
export const NOTHING: DayBucket = { tasks: [], blocks: [], events: [], items: [] }
export const countOf = ({ tasks, blocks, events, items }: DayBucket): number => tasks.length + blocks.length + events.length + items.length

export interface MonthDays {
  days: ReadonlyMap<number, DayBucket>
  blockError: string | null
  reload(): void
}

export function useMonth(from: number, to: number, filter: CalendarFilter, deskId: string): MonthDays {
  const nodes = useNodeStore((state) => state.nodes)
  const items = useWorkItemStore((state) => state.items)
  const calendars = useExternalCalendarsStore((state) => state.calendars)
  // What is planned elsewhere in the window shows here as well.
  const planned = useTimeBlockStore((state) => state.blocks)
  const [blocks, setBlocks] = useState<readonly TimeBlock[]>([])
  const [events, setEvents] = useState<readonly ExternalEvent[]>([])
  const [blockError, setBlockError] = useState<string | null>(null)
  const [count, setCount] = useState(0)
  useEffect(() => watchCalendars(), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: what has changed is read anew
  useEffect(() => {
    let isHere = true
    api.timeBlocks.list(from, to).then(
      (found) => {
        if (!isHere) return
        setBlocks(found)
        setBlockError(null)
      },
      (error: unknown) => {
        if (!isHere) return
        setBlocks([])
        setBlockError(error instanceof Error ? error.message : String(error))
      },
    )
    return () => {
      isHere = false
    }
  }, [from, to, count, planned])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has changed is read anew
  useEffect(() => {
    let isHere = true
    api.externalCalendars.listEvents(from, to).then(
      (found) => isHere && setEvents(found),
      () => isHere && setEvents([]),
    )
    return () => {
      isHere = false
    }
  }, [from, to, count, calendars])

  const days = useMemo(() => {
    const found = new Map<number, DayBucket>()
    const own = new Set([deskId, ...[...nodes, ...items].filter(({ parentId }) => parentId === deskId).map(({ id }) => id)])
    const add = <K extends keyof DayBucket>(key: K, one: DayBucket[K][number], entry: CalendarEntry, days = [dayOf(entry.startMs)]) => {
      if (!matchesCalendarFilter(entry, filter)) return
      for (const day of days) {
        if (day < from || day >= to) continue
        const bucket = found.get(day) ?? { tasks: [], blocks: [], events: [], items: [] }
        ;(bucket[key] as DayBucket[K][number][]).push(one)
        found.set(day, bucket)
      }
    }
    const belongs = (id: string | null) => filter.scope === 'all' || (id !== null && own.has(id))
    for (const node of nodes) {
      const { id, title, status, assignee, dueDate, archived, kind } = node
      if (dueDate === null || archived || kind === 'folder') continue
      add('tasks', node, { id, source: 'task', title, startMs: dueDate, status, assignee, inScope: belongs(id) })
    }
    const desks = new Set(nodes.map(({ id }) => id))
    for (const item of items) {
      const { id, title, dueAt, workItemState } = item
      const due = desks.has(id) ? null : parseDueValue(dueAt)
      if (!due) continue
      const status = isTerminalWorkItemState(workItemState) ? 'done' : 'open'
      add('items', item, { id, source: 'task', title, startMs: due.ms, status, inScope: belongs(id) })
    }
    for (const block of [...withoutHidden(blocks, calendars)].sort((a, b) => a.startMs - b.startMs)) {
      const { id, startMs, taskId } = block
      const entry = { id, source: 'block', title: nameOfBlock(block), startMs, inScope: belongs(taskId) } as const
      const isJourney = isWholeDays(block) && startMs >= from
      add('blocks', block, entry, isJourney ? daysOfEvent({ startMs, endMs: blockEnd(block), allDay: false }) : undefined)
    }
    for (const event of [...events].sort((a, b) => a.startMs - b.startMs)) {
      const { id, title, startMs, calendarId, allDay } = event
      const entry = { id, source: 'external', title, startMs, calendarId, inScope: true } as const
      add('events', event, entry, allDay ? daysOfEvent(event) : undefined)
    }
    return found
  }, [nodes, items, blocks, events, calendars, filter, from, to, deskId])
  return { days, blockError, reload: () => setCount((before) => before + 1) }
}
