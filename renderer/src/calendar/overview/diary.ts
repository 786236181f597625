// What each day holds, for the views in which days are small.
import { useEffect, useMemo } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import { blockEnd } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { addDays, parseDueValue, startOfDay } from '../../../../shared/workItems/due.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import { isBlockDone } from '../../../../shared/workItems/states.ts'
import { daysOfEvent } from '../../lib/daysOfEvent.ts'
import {
  CALENDAR_COLOUR,
  claimEventRange,
  useExternalCalendarsStore,
  useExternalEventsStore,
  watchCalendars,
} from '../../lib/stores/calendars.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useShownBlocks } from '../../lib/stores/shownBlocks.ts'
import { claimBlockRange } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'

export interface DiaryEntry {
  id: string
  title: string
  startMs: number
  allDay: boolean
  color: string
  external: boolean
  isDone: boolean
}
export interface DayDiary {
  items: WorkItem[]
  desks: Node[]
  entries: DiaryEntry[]
}
const EMPTY: DayDiary = { items: [], desks: [], entries: [] }
const DAY_MS = 86_400_000

export function useDiary(from: number, to: number): (day: number) => DayDiary {
  const blocks = useShownBlocks()
  const events = useExternalEventsStore((state) => state.events)
  const calendars = useExternalCalendarsStore((state) => state.calendars)
  const items = useWorkItemStore((state) => state.items)
  const nodes = useNodeStore((state) => state.nodes)
  useEffect(() => watchCalendars(), [])
  useEffect(() => {
    // Whole days of others begin at midnight somewhere else.
    const release = [claimBlockRange(from, to), claimEventRange(addDays(from, -1), addDays(to, 1))]
    return () => {
      for (const done of release) done()
    }
  }, [from, to])

  const days = useMemo(() => {
    const found = new Map<number, DayDiary>()
    const on = (day: number): DayDiary => {
      const own = found.get(day) ?? { items: [], desks: [], entries: [] }
      found.set(day, own)
      return own
    }
    const colours = new Map(calendars.map(({ id, color }) => [id, color ?? CALENDAR_COLOUR]))
    const usual = calendars.find(({ isDefault }) => isDefault)?.color ?? CALENDAR_COLOUR
    const works = new Map<string | null, Node>([...items, ...nodes].map((work) => [work.id, work]))
    for (const block of blocks) {
      const { id, title, taskId, startMs, calendarId } = block
      const work = works.get(taskId)
      const name = title || work?.title || 'Focus time'
      const isDone = isBlockDone(block, work)
      const color = colours.get(calendarId ?? '') ?? usual
      for (const day of daysOfEvent({ startMs, endMs: blockEnd(block), allDay: false }))
        on(day).entries.push({ id, title: name, startMs, allDay: blockEnd(block) - startMs >= DAY_MS, color, external: false, isDone })
    }
    for (const event of events) {
      const { id, title, startMs, allDay, calendarId } = event
      const entry = {
        id,
        title: title || 'Untitled event',
        startMs,
        allDay,
        color: colours.get(calendarId) ?? usual,
        external: true,
        isDone: false,
      }
      for (const day of daysOfEvent(event)) on(day).entries.push(entry)
    }
    const due = items.flatMap((item) => {
      const at = item.dueAt && isLiveWorkItem(item) ? parseDueValue(item.dueAt)?.ms : undefined
      return at === undefined ? [] : { item, at }
    })
    for (const { item, at } of due.sort((a, b) => a.at - b.at)) on(startOfDay(at)).items.push(item)
    for (const node of nodes) {
      // Tasks below a desk are in the list of items already.
      const isDesk = node.kind === 'task' && !node.archived && node.status !== 'done' && !items.some(({ id }) => id === node.id)
      if (isDesk && node.dueDate !== null) on(startOfDay(node.dueDate)).desks.push(node)
    }
    for (const { entries } of found.values()) entries.sort((a, b) => Number(b.allDay) - Number(a.allDay) || a.startMs - b.startMs)
    return found
  }, [blocks, events, calendars, items, nodes])
  return (day) => days.get(day) ?? EMPTY
}

/** Six weeks around a month, Monday first; or only as many as it needs. */
export function monthDays(monthStart: number, only = false): number[] {
  const start = new Date(monthStart)
  const lead = (start.getDay() + 6) % 7
  const length = new Date(start.getFullYear(), start.getMonth() + 1, 0).getDate()
  return Array.from({ length: only ? Math.ceil((lead + length) / 7) * 7 : 42 }, (_, index) => addDays(monthStart, index - lead))
}
export const startOfMonth = (ms: number): number => new Date(new Date(ms).getFullYear(), new Date(ms).getMonth(), 1).getTime()
export const addMonths = (ms: number, months: number): number =>
  new Date(new Date(ms).getFullYear(), new Date(ms).getMonth() + months, 1).getTime()
export const startOfWeek = (ms: number): number => addDays(startOfDay(ms), -((new Date(ms).getDay() + 6) % 7))
