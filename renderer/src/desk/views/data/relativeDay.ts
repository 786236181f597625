// When something was changed, in whole days: "today", "3d ago", "12 Mar".
import { formatDay } from '../../../lib/dates.ts'

const DAY = 86_400_000

export function relativeDay(time: number, now = Date.now()): string {
  const days = Math.round((now - time) / DAY)
  if (days <= 0) return 'today'
  if (days === 1) return 'yesterday'
  return days < 7 ? `${days}d ago` : formatDay(time, now)
}
