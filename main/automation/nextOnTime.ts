// When something that repeats comes due again. It keeps to its time: a late start or a computer that was off moves nothing.
import type { Schedule } from '../../shared/automation/flows.ts'
import { advanceSchedule } from '../calendar/blocks.ts'

const HOUR_MS = 3_600_000

/** The first time after `now` that lies whole steps after the planned one; without one the steps count from now. */
export function nextOnTime(every: Schedule | 'hourly', planned: number | null, now: number): number {
  let next = planned ?? now
  while (next <= now) next = every === 'hourly' ? next + HOUR_MS : advanceSchedule(every, next)
  return next
}
