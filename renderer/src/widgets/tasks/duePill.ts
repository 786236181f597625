// How a linked desk says when it is due.
import { calendarDaysBetween } from '../../../../shared/workItems/due.ts'

export interface DuePill {
  text: string
  tone?: 'bad' | 'warn'
}

export function duePill(due: number | null, now: number): DuePill | null {
  if (due === null) return null
  const days = calendarDaysBetween(now, due)
  if (days < 0) return { text: `${-days}d late`, tone: 'bad' }
  if (days === 0) return { text: 'due today', tone: 'warn' }
  return days === 1 ? { text: 'due tomorrow', tone: 'warn' } : { text: `due in ${days}d` }
}
