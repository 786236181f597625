// When something that repeats comes due again. It keeps to its time: a late start or a computer that was off moves nothing.
import type { Schedule } from '../../shared/automation/flows.ts'
import { advanceSchedule } from '../calendar/blocks.ts'

const HOUR_MS = 3_600_000

/** What a schedule goes on from; without it the steps count from now. */
export interface Planned {
  nextRunAt: number | null
  /** The day of the month that was chosen, which the planned time may lack: February has no 31st. */
  monthDay: number | null
}
export const FROM_NOW: Planned = { nextRunAt: null, monthDay: null }

/** The day to keep for a schedule that begins now. */
export const monthDayFrom = (now: number): number => new Date(now).getDate()

function nextMonth(from: number, monthDay: number): number {
  const next = new Date(advanceSchedule('monthly', from))
  const lastDay = new Date(next.getFullYear(), next.getMonth() + 1, 0).getDate()
  return next.setDate(Math.min(monthDay, lastDay))
}

/** The first time after `now` that lies whole steps after the planned one. */
export function nextOnTime(every: Schedule | 'hourly', { nextRunAt, monthDay }: Planned, now: number): number {
  let next = nextRunAt ?? now
  const day = monthDay ?? monthDayFrom(next)
  while (next <= now) {
    if (every === 'hourly') next += HOUR_MS
    else next = every === 'monthly' ? nextMonth(next, day) : advanceSchedule(every, next)
  }
  return next
}
