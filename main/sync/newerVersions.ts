// What newer versions of the application have sent: what this one has no place for is counted, and read once more after its update.
import { isObject } from '../../shared/records/common.ts'
import { SYNC_ITEM_TYPES } from '../../shared/sync/items.ts'
import { asSyncApply } from '../db/origin.ts'
import { SYNC_TABLES } from '../db/schema/sync.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { forgetCursors } from './cursors.ts'
import { travellingColumns } from './rows.ts'

const COLUMNS = 'sync_columns'
export const UNKNOWN_KIND = 'unknown kind'

/** Rows of kinds that came later. The service keeps them, so their names are enough. */
export function noteUnknownKinds(received: readonly unknown[], place: string): number {
  const kinds: readonly unknown[] = SYNC_ITEM_TYPES
  const unknown = received.filter(isObject).filter(({ itemType, id, rev }) => {
    return typeof itemType === 'string' && !kinds.includes(itemType) && typeof id === 'string' && typeof rev === 'number'
  })
  for (const { itemType, id, rev, deleted } of unknown) {
    if (deleted === true) sql('DELETE FROM sync_waiting WHERE type = ? AND id = ? AND scope = ?').run(itemType, id, place)
    else
      sql(`INSERT OR REPLACE INTO sync_waiting (type, id, scope, rev, reason, item, source) VALUES (?, ?, ?, ?, ?, '{}', '{}')`).run(
        itemType,
        id,
        place,
        rev,
        UNKNOWN_KIND,
      )
  }
  return unknown.length
}

/** New columns and kinds have passed by here unseen until now: everything is read from the beginning, and merged. */
export function readAgainAfterUpdate(): void {
  const columns = JSON.stringify(SYNC_ITEM_TYPES.map((type) => [type, ...travellingColumns(type).map(({ name }) => name)]))
  const before = getMeta(COLUMNS)
  if (columns === before) return
  setMeta(COLUMNS, columns)
  if (before === null) return
  sql('DELETE FROM sync_waiting WHERE reason = ?').run(UNKNOWN_KIND)
  // One below the service's, or each row would be taken for known.
  asSyncApply(() => {
    for (const table of Object.values(SYNC_TABLES)) sql(`UPDATE ${table} SET sync_rev = sync_rev - 1 WHERE sync_rev > 0`).run()
  })
  forgetCursors()
}
