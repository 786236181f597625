// Where times lie in a column of the grid. Everything goes by the clock on the wall, so that a day on which it changes looks like any other.
import { addDays, calendarDaysBetween } from '../../../../shared/workItems/due.ts'

export const HOURS = 24
export const SNAP_MIN = 15
export const LEAST_MIN = 15
export const PX_PER_HOUR = 48
export const COMPACT_PX_PER_HOUR = 30
const LEAST_HEIGHT = 18
const TIGHT_BELOW = 24
const DAY_MIN = HOURS * 60

export const minuteOfDay = (ms: number): number => {
  const at = new Date(ms)
  return at.getHours() * 60 + at.getMinutes() + at.getSeconds() / 60
}
export function timeAt(dayStartMs: number, minute: number): number {
  const day = new Date(dayStartMs)
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, Math.round(minute)).getTime()
}
export const dayIndex = (weekStart: number, ms: number): number => calendarDaysBetween(weekStart, ms)

export const snapMinute = (minute: number, step = SNAP_MIN): number => Math.min(DAY_MIN, Math.max(0, Math.round(minute / step) * step))
export const snapTime = (ms: number): number => timeAt(ms, snapMinute(minuteOfDay(ms)))

/** The part of a stretch of time that lies on one day. */
export function partOn(dayStartMs: number, startMs: number, endMs: number): { startMs: number; durationMin: number } {
  const from = Math.max(startMs, dayStartMs)
  return { startMs: from, durationMin: (Math.min(endMs, addDays(dayStartMs, 1)) - from) / 60_000 }
}

export interface BoxSize {
  top: number
  height: number
  /** Title and controls on one row. */
  tight: boolean
}
export function boxOf(startMs: number, durationMin: number, pxPerHour: number, least = LEAST_HEIGHT): BoxSize {
  const top = (minuteOfDay(startMs) / 60) * pxPerHour
  const height = Math.max(least, (durationMin / 60) * pxPerHour - 1)
  return { top, height: Math.min(height, HOURS * pxPerHour - top), tight: height < TIGHT_BELOW }
}

export interface Lane {
  /** The place from the left, and how many stand side by side there. */
  index: number
  of: number
}

/** What overlaps lies side by side: on each other, nothing below could be reached. */
export function laneOut(entries: readonly { id: string; top: number; height: number }[]): Map<string, Lane> {
  const lanes = new Map<string, Lane>()
  let group: { id: string; index: number }[] = []
  let ends: number[] = []
  const close = () => {
    for (const { id, index } of group) lanes.set(id, { index, of: ends.length })
    group = []
    ends = []
  }
  for (const { id, top, height } of [...entries].sort((a, b) => a.top - b.top || b.height - a.height)) {
    if (ends.every((end) => end <= top)) close()
    const free = ends.findIndex((end) => end <= top)
    const index = free < 0 ? ends.length : free
    ends[index] = top + height
    group.push({ id, index })
  }
  close()
  return lanes
}

export const laneStyle = ({ index, of }: Lane = { index: 0, of: 1 }) => ({
  left: `${(index / of) * 100}%`,
  width: `calc(${100 / of}% - 3px)`,
})
