// The page's one voice for dates: days, times and how long ago, and the text that date fields hold.
export * from '../../../shared/dates.ts'
export { formatTimeAgo } from '../../../shared/timeAgo.ts'

const digits = (value: number, count = 2) => String(value).padStart(count, '0')

/** What a date field wants. */
export function toDateField(time: number | null): string {
  if (time === null) return ''
  const date = new Date(time)
  return `${digits(date.getFullYear(), 4)}-${digits(date.getMonth() + 1)}-${digits(date.getDate())}`
}

/** The day in a date field at that hour; nothing while the year is still being typed: the field then reports years like 0002. */
export function readDateField(text: string, hour = 0): number | null {
  const [year = 0, month = 0, day = 0] = text.split('-').map(Number)
  return year >= 1900 && month && day ? new Date(year, month - 1, day, hour).getTime() : null
}
