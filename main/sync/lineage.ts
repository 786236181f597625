// The service may have gone back to an older backup. What this computer had sent since then is in no other place, so all is offered once more.
import { PERSONAL_ORG_ID } from '../../shared/records/common.ts'
import type { SyncItemType } from '../../shared/sync/items.ts'
import { asSyncApply } from '../db/origin.ts'
import { SYNC_TABLES, scopeExpression } from '../db/schema/sync.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { SHARED_DESKS } from './cursors.ts'

const keyOf = (name: string) => `service_lineage:${name}`

/** `name`: personal, `org:<id>`, or "shared" for all shared desks. True when everything there goes out again. */
export function noteLineage(name: string, lineage: string): boolean {
  const known = getMeta(keyOf(name))
  if (known === lineage) return false
  setMeta(keyOf(name), lineage)
  if (!known) return false
  sendAnew(name === SHARED_DESKS ? 'GLOB ?' : '= ?', name === SHARED_DESKS ? 'desk:*' : name || PERSONAL_ORG_ID)
  return true
}

function sendAnew(comparison: string, scope: string): void {
  asSyncApply(() => {
    for (const [type, table] of Object.entries(SYNC_TABLES)) {
      // Whatever it is based on is taken where the service lacks the row; else the later edits of both hold. Files send their bytes too.
      const revision = type === 'file' ? 0 : 1
      sql(
        `UPDATE ${table} AS r SET sync_rev = ${revision}, needs_sync = 1 WHERE sync_rev > 0 AND ${scopeExpression(type as SyncItemType, 'r')} ${comparison}`,
      ).run(scope)
    }
    sql(`UPDATE sync_gone SET sent = 0 WHERE sent = 1 AND scope ${comparison}`).run(scope)
  })
}
