// Dates and times as the fields of a form hold them.
const two = (value: number) => String(value).padStart(2, '0')

export function dateField(ms: number): string {
  const at = new Date(ms)
  return `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())}`
}
export function timeField(ms: number): string {
  const at = new Date(ms)
  return `${two(at.getHours())}:${two(at.getMinutes())}`
}
/** null while one of them is incomplete: of a year that is being typed, the field reports 0002 and 0027. */
export function readFields(date: string, time: string): number | null {
  const ms = new Date(`${date}T${time}:00`).getTime()
  return date >= '1900' && time && Number.isFinite(ms) ? ms : null
}

// Up to a long night shift: what runs past midnight cannot be drawn into the calendar.
const LENGTHS = [15, 30, 45, 60, 90, 120, 180, 240, 360, 480, 600, 720]
export function lengthOptions(own: number): number[] {
  return LENGTHS.includes(own) ? LENGTHS : [...LENGTHS, own].sort((a, b) => a - b)
}

export const REPEATS = [
  { value: '', label: 'Does not repeat' },
  { value: 'daily', label: 'Every day' },
  { value: 'weekly', label: 'Every week' },
  { value: 'monthly', label: 'Every month' },
]
