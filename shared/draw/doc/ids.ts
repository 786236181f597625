// Ids of the records of a drawing. They stand in file names, in the markup of pictures and in style sheets, so nothing but plain
// letters, digits and hyphens is taken from a stored one.
const DRAW_ID_PATTERN = /^[A-Za-z0-9_-]{1,128}$/
let made = 0

/** Unique within a process and, by its time, among all of them. */
export function drawId(prefix: string): string {
  made++
  return `${prefix}-${Date.now().toString(36)}-${made.toString(36)}`
}
export const isSafeDrawId = (value: unknown): value is string => typeof value === 'string' && DRAW_ID_PATTERN.test(value)
export const safeId = (value: unknown, prefix: string): string => (isSafeDrawId(value) ? value : drawId(prefix))
