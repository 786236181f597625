// Days as the task list shows and stores them: always calendar days where the user is.
import { formatDay, formatShortWeekday } from '../../../../shared/dates.ts'
import { calendarDaysBetween, endOfDueDay } from '../../../../shared/workItems/due.ts'

export interface DueChip {
  text: string
  tone: 'alert' | 'warning' | 'muted'
}

export function dueChipFor(due: number | null | undefined, now = Date.now()): DueChip | null {
  if (due === null || due === undefined) return null
  const days = calendarDaysBetween(now, due)
  if (days < 0) return { text: days === -1 ? 'Yesterday' : `${-days}d overdue`, tone: 'alert' }
  if (days === 0) return { text: 'Today', tone: 'alert' }
  if (days === 1) return { text: 'Tomorrow', tone: 'warning' }
  return { text: days < 7 ? formatShortWeekday(due) : formatDay(due, now), tone: 'muted' }
}

const two = (value: number) => String(value).padStart(2, '0')
/** What a date field wants. */
export function dayOf(time: number | null): string {
  if (time === null) return ''
  const date = new Date(time)
  return `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}

/**
 * The day in a date field at that hour, null for an empty field; its end tells the day in other time zones too. Undefined while it is being
 * typed: the field then reports years like 0002.
 */
export function timeOfDay(day: string, hour: number | 'end'): number | null | undefined {
  if (!day) return null
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  if (year < 1900) return undefined
  const midnight = new Date(year, month - 1, date)
  return hour === 'end' ? endOfDueDay(midnight.getTime()) : midnight.setHours(hour)
}
