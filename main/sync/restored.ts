// After a backup was put back, the service and the person's other devices have newer rows, and the next pass would undo the restore. The
// person says which of the two holds.
import type { SyncItem } from '../../shared/sync/items.ts'
import { SYNC_TABLES } from '../db/schema/sync.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { readTimes, writeTimes } from './rows.ts'

const UNSETTLED = 'restore_unsettled'
const HOLDS = 'restore_holds'

export const noteRestored = (): void => setMeta(UNSETTLED, '1')
export const isRestoreUnsettled = (): boolean => getMeta(UNSETTLED) === '1'

/** With `holds`, the next pull changes nothing that is here: it goes out again, on top of what came later. */
export function settleRestore(holds: boolean): void {
  setMeta(UNSETTLED, '')
  setMeta(HOLDS, holds ? '1' : '')
}
export const doesRestoreHold = (): boolean => getMeta(HOLDS) === '1'
export function endRestore(): void {
  if (doesRestoreHold()) setMeta(HOLDS, '')
}

/** Ours is later than theirs, whatever the clocks said. */
export function holdRestored({ id, itemType: type, rev, edited }: SyncItem): void {
  const times = readTimes(type, id)
  const later = Object.entries(edited).map(([field, time]) => [field, Math.max(times[field] ?? 0, time + 1)])
  writeTimes(type, id, { ...times, ...Object.fromEntries(later) })
  sql(`UPDATE ${SYNC_TABLES[type]} SET sync_rev = ?, needs_sync = 1 WHERE id = ?`).run(rev, id)
}
