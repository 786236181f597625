// Moments as the model reads them: by the user's clock, with how far it is from UTC.
const two = (value: number) => String(value).padStart(2, '0')
export const dayText = (date: Date) => `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
/** For what speaks of "Tuesday": it says nothing to whoever does not know when it was said. */
export const weekdayText = (date: Date) => `${date.toLocaleDateString('en-US', { weekday: 'long' })}, ${dayText(date)}`
const clockText = (date: Date) => `${two(date.getHours())}:${two(date.getMinutes())}`
function offsetText(date: Date): string {
  const minutes = -date.getTimezoneOffset()
  return `UTC${minutes < 0 ? '-' : '+'}${two(Math.floor(Math.abs(minutes) / 60))}:${two(Math.abs(minutes) % 60)}`
}

export const localText = (date: Date) => `${dayText(date)} ${clockText(date)} ${offsetText(date)}`
