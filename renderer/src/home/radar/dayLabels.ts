// How long ago and how soon, in words. Days are calendar days where the user is.
import { calendarDaysBetween } from '../../../../shared/workItems/due.ts'

export function daysAgoLabel(now: number, then: number): string {
  const days = calendarDaysBetween(then, now)
  if (days <= 0) return 'today'
  return days === 1 ? 'yesterday' : `${days} days ago`
}

export function daysUntilLabel(now: number, then: number): string {
  const days = calendarDaysBetween(now, then)
  if (days <= 0) return 'today'
  return days === 1 ? 'tomorrow' : `in ${days} days`
}

export function minutesUntilLabel(now: number, then: number): string {
  const minutes = Math.round((then - now) / 60_000)
  if (minutes <= 0) return 'now'
  if (minutes === 1) return 'in 1 minute'
  return minutes < 60 ? `in ${minutes} minutes` : 'within the hour'
}
