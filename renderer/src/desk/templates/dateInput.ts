// Dates as a date field holds them: "YYYY-MM-DD" of the local calendar.
const digits = (value: number, count: number) => String(value).padStart(count, '0')

export function toDateInputValue(time: number | null | undefined): string {
  if (!time) return ''
  const date = new Date(time)
  return `${digits(date.getFullYear(), 4)}-${digits(date.getMonth() + 1, 2)}-${digits(date.getDate(), 2)}`
}

/** The last second of that day: something due on a day is on time until the day is over. */
export function endOfDayFromDateInput(text: string): number | null {
  const [year, month, day] = text.split('-').map(Number)
  if (!year || !month || !day) return null
  return new Date(year, month - 1, day, 23, 59, 59).getTime()
}
