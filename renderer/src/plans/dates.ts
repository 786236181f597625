// How plans write dates, and what date fields hold.
import { dayOf, startOfDay } from '../../../shared/plans/days.ts'

const shortDay = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'short' })
const longDay = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'short', year: 'numeric' })
const weekday = new Intl.DateTimeFormat(undefined, { weekday: 'short', day: 'numeric', month: 'short' })

/** The year only where it is another one than that of the other time. */
export const formatDay = (time: number, beside = Date.now()): string =>
  (new Date(time).getFullYear() === new Date(beside).getFullYear() ? shortDay : longDay).format(time)
export const formatWeekday = (time: number): string => weekday.format(time)

export function toDateField(time: number | null): string {
  if (time === null) return ''
  const date = new Date(time)
  const digits = (value: number, count = 2) => String(value).padStart(count, '0')
  return `${digits(date.getFullYear(), 4)}-${digits(date.getMonth() + 1)}-${digits(date.getDate())}`
}

/** The day a field names; nothing while the year is still being typed. */
export function readDateField(text: string): number | null {
  const [year = 0, month = 0, day = 0] = text.split('-').map(Number)
  return year >= 1900 && month && day ? dayOf(new Date(year, month - 1, day).getTime()) : null
}

export const today = (now = Date.now()): number => startOfDay(dayOf(now))
export const amount = new Intl.NumberFormat(undefined, { maximumFractionDigits: 2 })
export const counted = (count: number, word: string): string => `${count} ${word}${count === 1 ? '' : 's'}`
