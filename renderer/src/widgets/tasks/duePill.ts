// How a linked desk says when it is due.
import { calendarDaysBetween, DAY_MS } from '../../../../shared/workItems/due.ts'

export interface DuePill {
  text: string
  tone?: 'bad' | 'warn'
}

export function duePill(due: number | null, now: number): DuePill | null {
  if (due === null) return null
  // A day that has begun counts whole, but what is due on today's date is due today.
  const days = calendarDaysBetween(now, due) === 0 ? 0 : Math.ceil((due - now) / DAY_MS) || 0
  if (days < 0) return { text: `${-days}d late`, tone: 'bad' }
  if (days === 0) return { text: 'due today', tone: 'warn' }
  return days === 1 ? { text: 'due tomorrow', tone: 'warn' } : { text: `due in ${days}d` }
}
