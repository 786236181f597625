// On which days an event or planned time stands, for every calendar that is drawn.
import type { ExternalEvent } from '../../../shared/records/calendar.ts'
import { addDays, DAY_MS, startOfDay } from '../../../shared/workItems/due.ts'

/** More than a year: a term or a leave has to be found on its last day too. */
const MOST_DAYS = 400

/** The local days of an event. Whole days are dates, written as midnights in UTC. */
export function daysOfEvent({ startMs, endMs, allDay }: Pick<ExternalEvent, 'startMs' | 'endMs' | 'allDay'>): number[] {
  if (!allDay) {
    const days = [startOfDay(startMs)]
    for (let day = addDays(startMs, 1); startOfDay(day) < endMs && days.length < MOST_DAYS; day = addDays(day, 1))
      days.push(startOfDay(day))
    return days
  }
  const start = new Date(startMs)
  const first = new Date(start.getUTCFullYear(), start.getUTCMonth(), start.getUTCDate()).getTime()
  const count = Math.min(MOST_DAYS, Math.max(1, Math.round((endMs - startMs) / DAY_MS)))
  return Array.from({ length: count }, (_, day) => addDays(first, day))
}
