// When something that repeats comes due again. It keeps to its time: a late start or a computer that was off moves nothing.
import type { Schedule } from '../../shared/automation/flows.ts'
import { advanceSchedule, timeOfDayAt } from '../calendar/blocks.ts'

const HOUR_MS = 3_600_000

/** What was chosen with a schedule. */
interface Chosen {
  /** The planned time may lack this day of the month: February has no 31st. */
  monthDay: number | null
  /** In milliseconds. The night on which clocks go forward may lack it. */
  timeOfDay: number | null
}
/** What a schedule goes on from; without it the steps count from now. */
export interface Planned extends Chosen {
  nextRunAt: number | null
}
export const FROM_NOW: Planned = { nextRunAt: null, monthDay: null, timeOfDay: null }

/** What to keep for a schedule that begins now. */
export const chosenAt = (now: number) => ({ monthDay: new Date(now).getDate(), timeOfDay: timeOfDayAt(now) })
export const columnsOf = ({ monthDay, timeOfDay }: Chosen) => ({ month_day: monthDay, time_of_day: timeOfDay })

/** The first time after `now` that lies whole steps after the planned one. */
export function nextOnTime(every: Schedule | 'hourly', { nextRunAt, monthDay, timeOfDay }: Planned, now: number): number {
  let next = nextRunAt ?? now
  const begun = chosenAt(next)
  const clock = { monthDay: monthDay ?? begun.monthDay, timeOfDay: timeOfDay ?? begun.timeOfDay }
  while (next <= now) next = every === 'hourly' ? next + HOUR_MS : advanceSchedule(every, next, clock)
  return next
}
