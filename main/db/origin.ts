// Writes that came from another device. The triggers of the synced tables look at `sync_applying`: inside
// such a write they neither mark rows for sending nor note an edit.
import type { WriteOrigin } from '../../shared/records/common.ts'
import { getDb } from './database.ts'
import { inTransaction, sql } from './statements.ts'

let depth = 0

/** Runs the write as one that another device made. It must not wait for anything. */
export function asSyncApply<T>(write: () => T): T {
  if (depth > 0 && getDb().inTransaction) return write()
  return inTransaction(() => {
    sql('INSERT OR IGNORE INTO sync_applying (one) VALUES (1)').run()
    depth++
    try {
      const result = write()
      if (result instanceof Promise) console.error('[sync] asSyncApply was given an async write; its rows keep their dirty flag')
      return result
    } finally {
      depth--
      sql('DELETE FROM sync_applying').run()
    }
  })
}

export function byOrigin<T>(origin: WriteOrigin | string | undefined, write: () => T): T {
  return origin === 'sync' ? asSyncApply(write) : write()
}

/** Whether the running write came from another device. */
export function isSyncApply(): boolean {
  return depth > 0
}
