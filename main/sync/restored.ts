// After a backup was put back, the service and the person's other devices have newer rows, and the next pass would undo the restore. The
// person says which of the two holds.
import type { SyncItem, SyncItemType } from '../../shared/sync/items.ts'
import { SYNC_TABLES } from '../db/schema/sync.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { type Row, readTimes, writeTimes } from './rows.ts'

const UNSETTLED = 'restore_unsettled'
const HOLDS = 'restore_holds'
const OTHERS_HOLD = 'others_hold'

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
  if (othersHoldUntil()) setMeta(OTHERS_HOLD, '')
}

/** By the clock that times the edits. */
const NOW = "SELECT CAST(unixepoch('subsec') * 1000 AS INTEGER)"
/** This computer is no longer kept by itself: where something also changed elsewhere meanwhile, that holds, as the settings say. */
export const yieldToOthers = (): void => setMeta(OTHERS_HOLD, String(sqlValue<[], number>(NOW).get()))
const othersHoldUntil = (): number => Number(getMeta(OTHERS_HOLD))

/** What changed here alone keeps its times: without them nobody would take it who had edited it before. */
export function yieldRow(type: SyncItemType, { id, needs_sync: isUnsent }: Row): void {
  const until = othersHoldUntil()
  if (until && isUnsent && (readTimes(type, id)._ ?? 0) <= until) writeTimes(type, id, {})
}

/** Ours is later than theirs, whatever the clocks said. */
export function holdRestored({ id, itemType: type, rev, edited }: SyncItem): void {
  const times = readTimes(type, id)
  const later = Object.entries(edited).map(([field, time]) => [field, Math.max(times[field] ?? 0, time + 1)])
  writeTimes(type, id, { ...times, ...Object.fromEntries(later) })
  sql(`UPDATE ${SYNC_TABLES[type]} SET sync_rev = ?, needs_sync = 1 WHERE id = ?`).run(rev, id)
}
