// In the times of a row, which travel with it: up to which edit it has the words that were written on each computer. By them a computer
// knows its own words again when the service's answer was lost, and whether a row has brought what already showed ahead of it.
import { newId } from '../../shared/newId.ts'
import type { EditTimes } from '../../shared/sync/items.ts'

const PREFIX = 'words '
/** New with each start: two computers may have begun as copies of one workspace. */
export const OWN_MARK = `${PREFIX}${newId().replaceAll('-', '').slice(0, 10)}`
const MOST = 8

/** Of both, the latest ones. */
export function marksOf(...times: readonly EditTimes[]): EditTimes {
  const marks = new Map<string, number>()
  for (const [field, at] of times.flatMap((one) => Object.entries(one)))
    if (field.startsWith(PREFIX)) marks.set(field, Math.max(at, marks.get(field) ?? 0))
  return Object.fromEntries([...marks].sort((a, b) => b[1] - a[1]).slice(0, MOST))
}

/** Undefined where an older version has written the row: nothing tells then. */
export function hasWords(times: EditTimes, mark: string | undefined, at: number): boolean | undefined {
  if (mark === undefined || !Object.keys(times).some((field) => field.startsWith(PREFIX))) return undefined
  return (times[mark] ?? 0) >= at
}
