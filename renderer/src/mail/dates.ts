/** As short as the list has room for: the hour today, the day this year. */
export function mailDate(date: number, now = new Date()): string {
  if (!date) return ''
  const day = new Date(date)
  if (day.toDateString() === now.toDateString()) return day.toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' })
  const year = day.getFullYear() === now.getFullYear() ? undefined : 'numeric'
  return day.toLocaleDateString(undefined, { day: 'numeric', month: 'short', year })
}
export const fullMailDate = (date: number): string =>
  date ? new Date(date).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' }) : ''
