// The free time of a day between what is booked.
import { addDays } from '../workItems/due.ts'
import { MIN_SLOT_MIN, type PlannerSettings } from './settings.ts'

const MINUTE = 60_000

/** What the planner has to know of a block, or of an event in another calendar. */
export interface PlannedTime {
  startMs: number
  durationMin: number
  /** "planned" and "done" take time; "missed" gives it back. */
  status: string
  meeting: object | null
  taskId: string | null
}

export interface FreeWindow {
  startMs: number
  endMs: number
  /** The items of the blocks just before it and right after it. */
  beforeItemId?: string
  afterItemId?: string
}

export const occupiesTime = ({ status }: Pick<PlannedTime, 'status'>): boolean => status === 'planned' || status === 'done'

/** A time of day on that day, also where clocks change. */
export function atMinute(dayStartMs: number, minute: number): number {
  const day = new Date(dayStartMs)
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minute).getTime()
}
export const nextDay = (dayStartMs: number): number => addDays(dayStartMs, 1)

type WindowSettings = Pick<PlannerSettings, 'dayStartMin' | 'dayEndMin' | 'gapMin' | 'meetingBufferMin'>

/** Earliest first. */
export function findFreeWindows(blocks: readonly PlannedTime[], dayStartMs: number, settings: WindowSettings, nowMs: number): FreeWindow[] {
  const from = Math.max(atMinute(dayStartMs, settings.dayStartMin), nowMs)
  const to = atMinute(dayStartMs, settings.dayEndMin)
  const busy = blocks
    .filter(occupiesTime)
    .map(({ startMs, durationMin, status, meeting, taskId }) => {
      const room = status === 'done' ? 0 : meeting ? Math.max(settings.meetingBufferMin, settings.gapMin) : settings.gapMin
      return { startMs: startMs - room * MINUTE, endMs: startMs + (durationMin + room) * MINUTE, itemId: taskId ?? undefined }
    })
    .filter(({ startMs, endMs }) => startMs < to && endMs > from)
    .sort((a, b) => a.startMs - b.startMs)

  const windows: FreeWindow[] = []
  let cursor = from
  let beforeItemId: string | undefined
  const open = (endMs: number, afterItemId?: string) => {
    if (endMs - cursor >= MIN_SLOT_MIN * MINUTE) windows.push({ startMs: cursor, endMs, beforeItemId, afterItemId })
  }
  for (const span of busy) {
    if (cursor >= to) break
    if (span.startMs > cursor) open(span.startMs, span.itemId)
    if (span.endMs > cursor) {
      cursor = span.endMs
      beforeItemId = span.itemId
    }
  }
  if (cursor < to) open(to)
  return windows
}
