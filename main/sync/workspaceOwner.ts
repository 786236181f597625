// To which account this workspace belongs, so that the next person who signs in here does not get it without being asked.
import { isObject, PERSONAL_ORG_ID, parseJson } from '../../shared/records/common.ts'
import { asSyncApply } from '../db/origin.ts'
import { SYNC_TABLES, scopeExpression } from '../db/schema/sync.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { inTransaction, sql, sqlValue } from '../db/statements.ts'
import { platform } from '../platform/contract.ts'
import { applyRefusedAgain } from './apply.ts'
import { SHARED_DESKS, SHARED_FILES, writeCursor } from './cursors.ts'
import { readAgainAfterUpdate, UNKNOWN_KIND } from './newerVersions.ts'
import { cutOldTies } from './oldTies.ts'

const OWNER = 'sync_account'
const VERSION = 'sync_app_version'

export interface WorkspaceOwner {
  accountId: string
  email: string
}
export function workspaceOwner(): WorkspaceOwner | null {
  const owner = parseJson(getMeta(OWNER))
  return isObject(owner) && typeof owner.accountId === 'string' ? { accountId: owner.accountId, email: String(owner.email ?? '') } : null
}

/** With another account everything is sent anew, and nothing that the former one knew holds. */
export function giveWorkspaceTo(accountId: string, email: string): void {
  if (!accountId) return
  const former = workspaceOwner()
  inTransaction(() => {
    setMeta(OWNER, JSON.stringify({ accountId, email }))
    if (former && former.accountId !== accountId) startAnew()
  })
}

function startAnew(): void {
  // As a received write: to the triggers, a write of the mark alone would be an edit.
  asSyncApply(() => {
    for (const [type, table] of Object.entries(SYNC_TABLES))
      sql(
        `UPDATE ${table} AS r SET sync_rev = 0, needs_sync = 1 WHERE ${scopeExpression(type as keyof typeof SYNC_TABLES, 'r')} NOT GLOB 'org:*'`,
      ).run()
  })
  for (const table of ['sync_gone', 'sync_waiting']) sql(`DELETE FROM ${table} WHERE scope NOT GLOB 'org:*'`).run()
  sql(`DELETE FROM sync_bases WHERE id IN (SELECT id FROM documents WHERE org_id = ?)`).run(PERSONAL_ORG_ID)
  sql(`DELETE FROM sync_words WHERE id IN (SELECT id FROM widgets WHERE sync_rev = 0)`).run()
  sql(`DELETE FROM sync_cells WHERE id IN (SELECT id FROM zv_rows WHERE sync_rev = 0)`).run()
  for (const table of ['sync_notes', 'sync_attached'])
    sql(`DELETE FROM ${table} WHERE id IN (SELECT id FROM nodes WHERE sync_rev = 0)`).run()
  sql(`DELETE FROM sync_columns WHERE id IN (SELECT id FROM zv_tables WHERE sync_rev = 0)`).run()
  sql("UPDATE change_log SET synced = 0, seq = NULL WHERE object_type = 'link'").run()
  writeCursor(PERSONAL_ORG_ID, 0)
  writeCursor(SHARED_DESKS, 0)
  // What the other account's service has says nothing of this one.
  sql("UPDATE shared_files SET state = 'own' WHERE state = 'there' AND id IN (SELECT id FROM zv_files)").run()
  writeCursor(SHARED_FILES, 0)
}

export interface PassBegun {
  /** The address of another account that this workspace was synced with; null when the pass may begin. */
  otherOwner: string | null
  /** Rows that only a newer version of the application can store. */
  refused: number
}

export function beginPass(accountId: string): PassBegun {
  const owner = workspaceOwner()
  const version = platform().host.version
  if (getMeta(VERSION) !== version) {
    applyRefusedAgain()
    setMeta(VERSION, version)
  }
  readAgainAfterUpdate()
  cutOldTies()
  const refused = sqlValue<[string], number>("SELECT count(*) FROM sync_waiting WHERE reason IN ('refused', ?)").get(UNKNOWN_KIND) ?? 0
  return { otherOwner: owner && owner.accountId !== accountId ? owner.email || 'another account' : null, refused }
}
