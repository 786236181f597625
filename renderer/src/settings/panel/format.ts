// Ages, sizes and shares as the settings write them.

/** "2h ago"; hours and days are rounded from the smaller unit, so a day and a half is two. */
export function relativeAge(time: number | null, now = Date.now()): string {
  if (time === null) return 'none yet'
  if (now - time < 60_000) return 'just now'
  const minutes = Math.round((now - time) / 60_000)
  if (minutes < 60) return `${minutes} min ago`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`
}

export const gigabytes = (bytes: number) => `${(bytes / 1e9).toFixed(1)} GB`
export const percentage = (part: number | null | undefined) => (typeof part === 'number' ? `${Math.round(part * 100)}%` : 'not measured')
export { counted as plural } from '../../../../shared/counted.ts'
