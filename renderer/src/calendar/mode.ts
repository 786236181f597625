// Which view of the calendar is open. It is remembered on this computer.
import { addDays } from '../../../shared/workItems/due.ts'
import { formatLongWeekday, formatMonth, formatShortMonth } from '../lib/dates.ts'
import { startOfWeek } from './overview/diary.ts'

export type CalendarMode = 'day' | 'week' | 'month' | 'year'
const KEY = 'calendar.mode'
const MODES: readonly CalendarMode[] = ['day', 'week', 'month', 'year']

export function readMode(): CalendarMode {
  try {
    return MODES.find((mode) => mode === localStorage.getItem(KEY)) ?? 'week'
  } catch {
    return 'week'
  }
}
export function writeMode(mode: CalendarMode): void {
  try {
    localStorage.setItem(KEY, mode)
  } catch {
    // Only the next start forgets it.
  }
}

export function titleOf(mode: CalendarMode, day: number): string {
  if (mode === 'year') return `${new Date(day).getFullYear()}`
  if (mode === 'day') return formatLongWeekday(day)
  const from = mode === 'week' ? startOfWeek(day) : day
  const to = mode === 'week' ? addDays(from, 6) : day
  if (new Date(from).getMonth() === new Date(to).getMonth()) return formatMonth(to)
  const sameYear = new Date(from).getFullYear() === new Date(to).getFullYear()
  const first = formatShortMonth(from)
  return `${sameYear ? first.replace(/ \d+$/, '') : first} – ${formatShortMonth(to)}`
}
