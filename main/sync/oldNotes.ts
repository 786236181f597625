// Lets go of notes about rows that are gone, and of received rows whose desk or table never came.
import type { SyncItemType } from '../../shared/sync/items.ts'
import { SYNC_TABLES } from '../db/schema/sync.ts'
import { inTransaction, sql } from '../db/statements.ts'
import { UNKNOWN_KIND } from './newerVersions.ts'

/** A device that was away for less still finds them. */
const KEPT_MS = 365 * 86_400_000

export function forgetOldNotes(now = Date.now()): void {
  inTransaction(() => {
    for (const table of ['sync_gone', 'sync_waiting']) sql(`UPDATE ${table} SET noted_at = ? WHERE noted_at IS NULL`).run(now)
    // What still lives in another place keeps its note: without it, the service would take its return for an old copy and delete it.
    // What the service has and was not told of stays too.
    for (const [type, table] of Object.entries(SYNC_TABLES) as [SyncItemType, string][])
      sql(
        `DELETE FROM sync_gone WHERE type = ? AND noted_at < ? AND (sent > 0 OR base_rev = 0) AND NOT EXISTS (SELECT 1 FROM ${table} r WHERE r.id = sync_gone.id)`,
      ).run(type, now - KEPT_MS)
    // Rows that wait for a newer version of the application are counted for the user, and come with it.
    sql("DELETE FROM sync_waiting WHERE noted_at < ? AND reason NOT IN ('refused', ?)").run(now - KEPT_MS, UNKNOWN_KIND)
  })
}
