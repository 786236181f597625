// What becomes of an organisation's rows on this computer once its person is no longer in it. They go, since they are no longer this
// person's to read; what was changed here and never reached the others stays as their own when they say so.
import type { LeftOrganisation } from '../../bridge/families/workspaceSync.ts'
import { isObject, PERSONAL_ORG_ID, parseJson } from '../../shared/records/common.ts'
import type { SyncItemType } from '../../shared/sync/items.ts'
import { withOtherIds } from '../../shared/widgetContent/names.ts'
import { toWidgetFileRef } from '../../shared/widgetFiles.ts'
import { getDb } from '../db/database.ts'
import { purgeDocument } from '../db/documents.ts'
import { fileBlobs } from '../db/files.ts'
import { asSyncApply } from '../db/origin.ts'
import { SYNC_TABLES, scopeExpression } from '../db/schema/sync.ts'
import { getActiveOrgId, getMeta, setMeta } from '../db/session.ts'
import { sql, sqlValue } from '../db/statements.ts'
import { deleteNodes, purgeMemoryForSubjects } from '../db/trash.ts'
import { detachWorkItemsOf, workItemDetachHook } from '../db/workItemDetach.ts'
import { writeCursor } from './cursors.ts'
import { orgScope } from './scopes.ts'
import { workspaceOwner } from './workspaceOwner.ts'

export interface OrganisationName {
  id: string
  name: string
}

const memberKey = (orgId: string) => `sync_member:${orgId}`
interface Member {
  accountId: string
  name: string
}
function memberOf(orgId: string): Member | null {
  const member = parseJson(getMeta(memberKey(orgId)))
  if (isObject(member) && typeof member.accountId === 'string') return { accountId: member.accountId, name: String(member.name ?? '') }
  // Earlier versions noted nobody: then it was whoever the workspace belongs to.
  const owner = workspaceOwner()
  return owner && { accountId: owner.accountId, name: '' }
}

const WITH_ORG = ['nodes', 'documents', 'zv_tables', 'zv_files', 'time_blocks'] as const
const orgsHere = () =>
  sqlValue<[], string>(`${WITH_ORG.map((table) => `SELECT org_id FROM ${table}`).join(' UNION ')}`)
    .all()
    .filter((id) => id && id !== PERSONAL_ORG_ID)

const IN_LIST = 'IN (SELECT value FROM json_each(?))'
/** The live rows of the organisation that meet the condition. Those of a desk shared with people are the desk's. */
const idsOf = (type: SyncItemType, orgId: string, condition: string, ...lists: readonly (readonly string[])[]): string[] =>
  sqlValue<string[], string>(
    `SELECT r.id FROM ${SYNC_TABLES[type]} r WHERE ${scopeExpression(type, 'r')} = ? AND r.trashed_at IS NULL AND (${condition})`,
  ).all(orgScope(orgId), ...lists.map((list) => JSON.stringify(list)))
const UNSENT = 'r.needs_sync = 1'

/** A document and its entry in Files are one thing to its author, and so are a note and the file it is kept in. */
const ONCE: Partial<Record<SyncItemType, string>> = { file: 'r.doc_id IS NULL', document: "r.doc_type != 'widget'" }
function countUnsent(orgId: string): number {
  const types = Object.keys(SYNC_TABLES) as SyncItemType[]
  const count = (condition: (type: SyncItemType) => string) =>
    types.reduce((sum, type) => sum + idsOf(type, orgId, condition(type)).length, 0)
  return (
    count((type) => `${UNSENT} AND ${ONCE[type] ?? 'true'}`) ||
    Math.min(
      1,
      count(() => UNSENT),
    )
  )
}

/** Organisations with rows on this computer that this account was in and is not in any more. `now`: all that it is in. */
export function findLeftOrganisations(accountId: string, now: readonly OrganisationName[]): LeftOrganisation[] {
  for (const { id, name } of now) {
    const text = JSON.stringify({ accountId, name } satisfies Member)
    if (getMeta(memberKey(id)) !== text) setMeta(memberKey(id), text)
  }
  const stays = new Set(now.map(({ id }) => id))
  return orgsHere().flatMap((id) => {
    const member = stays.has(id) ? null : memberOf(id)
    if (member?.accountId !== accountId) return []
    return { id, name: member.name, unsent: countUnsent(id) }
  })
}

/** False while it is the workspace that is open. */
export function removeLeftOrganisation(orgId: string, keepsUnsent: boolean): boolean {
  if (!orgId || orgId === PERSONAL_ORG_ID || orgId === getActiveOrgId()) return false
  const files = asSyncApply(() => {
    if (keepsUnsent) keepUnsent(orgId)
    keepPrivateRecords(orgId)
    return removeRows(orgId)
  })
  for (const { id, ext } of files) void fileBlobs.remove(id, ext)
  return true
}

// ── what stays ───────────────────────────────────────────────────────────────
/** With the desks and tables that it stands in, but not with what others have put there. */
function keepUnsent(orgId: string): void {
  const rows = idsOf('row', orgId, UNSENT)
  const tables = idsOf('table', orgId, `${UNSENT} OR r.id IN (SELECT table_id FROM zv_rows WHERE id ${IN_LIST})`, rows)
  const documents = idsOf('document', orgId, UNSENT)
  const blocks = idsOf('timeblock', orgId, UNSENT)
  const written = idsOf('widget', orgId, UNSENT)
  const nodes = idsOf(
    'node',
    orgId,
    `${UNSENT} OR r.id IN (SELECT task_id FROM widgets WHERE id ${IN_LIST}) OR r.id IN (SELECT task_id FROM time_blocks WHERE id ${IN_LIST})`,
    written,
    blocks,
  )
  const shown = [...documents, ...tables]
  const widgets = [...written, ...idsOf('widget', orgId, `r.task_id ${IN_LIST} AND r.content ${IN_LIST}`, nodes, shown)]
  const texts = [
    ...sqlValue<[string], string>(`SELECT body FROM documents WHERE id ${IN_LIST}`).all(JSON.stringify(documents)),
    ...sqlValue<[string], string>(`SELECT content FROM widgets WHERE id ${IN_LIST}`).all(JSON.stringify(widgets)),
    ...sqlValue<[string], string>(`SELECT cells_json FROM zv_rows WHERE id ${IN_LIST}`).all(JSON.stringify(rows)),
  ]
  const named = idsOf('file', orgId, "r.kind = 'file'").filter((id) => texts.some((text) => text.includes(id)))
  const files = idsOf('file', orgId, `${UNSENT} OR r.id ${IN_LIST} OR r.doc_id ${IN_LIST}`, named, documents)

  const kept: readonly [SyncItemType, readonly string[]][] = [
    ['node', nodes],
    ['table', tables],
    ['document', documents],
    ['file', files],
    ['timeblock', blocks],
    ['widget', widgets],
    ['row', rows],
  ]
  for (const [column, table, ids] of [
    ['parent_id', 'nodes', nodes],
    ['parent_id', 'zv_files', files],
    ['task_id', 'zv_tables', tables],
  ] as const) {
    const around = column === 'task_id' ? nodes : ids
    sql(`UPDATE ${table} SET ${column} = NULL WHERE id ${IN_LIST} AND ${column} NOT ${IN_LIST}`).run(
      JSON.stringify(ids),
      JSON.stringify(around),
    )
  }
  const onDesks = sqlValue<[string], string>(`SELECT id FROM widgets WHERE task_id ${IN_LIST}`).all(JSON.stringify(nodes))
  // The others' rows go before their desk or table changes hands.
  sql(`DELETE FROM widgets WHERE task_id ${IN_LIST} AND id NOT ${IN_LIST}`).run(JSON.stringify(nodes), JSON.stringify(widgets))
  sql(`DELETE FROM zv_rows WHERE table_id ${IN_LIST} AND id NOT ${IN_LIST}`).run(JSON.stringify(tables), JSON.stringify(rows))
  for (const [type, ids] of kept) {
    const hasOrg = type !== 'widget' && type !== 'row'
    const home = hasOrg ? `org_id = '${PERSONAL_ORG_ID}',${type === 'timeblock' ? '' : ' team_id = NULL,'}` : ''
    sql(`UPDATE ${SYNC_TABLES[type]} SET ${home} sync_rev = 0, needs_sync = 1 WHERE id ${IN_LIST}`).run(JSON.stringify(ids))
  }
  // The bytes of a file lie under its id.
  const stored = new Set(
    sqlValue<[string], string>(`SELECT id FROM zv_files WHERE kind = 'file' AND id ${IN_LIST}`).all(JSON.stringify(files)),
  )
  // Earlier states of a desk still have what others put there.
  renameKept([...kept.flatMap(([, ids]) => ids).filter((id) => !stored.has(id)), ...onDesks])
}

/** Whoever is invited again gets the organisation's own with the ids that they had: beside these, not instead of them. */
function renameKept(kept: readonly string[]): void {
  const end = `-${Date.now().toString(36)}`
  const ids = new Map(kept.map((id) => [id, id + end]))
  const names = JSON.stringify(
    Object.fromEntries(
      [...ids].flatMap(([id, own]) => [
        [id, own],
        [toWidgetFileRef(id), toWidgetFileRef(own)],
      ]),
    ),
  )
  const db = getDb()
  db.pragma('defer_foreign_keys = ON')
  // Events are never changed.
  const columns = sql<[], { place: string; name: string }>(
    `SELECT t.name AS place, c.name FROM pragma_table_list t JOIN pragma_table_info(t.name) c
     WHERE t.schema = 'main' AND t.type = 'table' AND t.name NOT LIKE 'sqlite_%' AND t.name != 'events' AND (c.name = 'id' OR c.name GLOB '*_id')`,
  ).all()
  for (const { place, name } of columns)
    db.prepare(
      `UPDATE "${place}" SET "${name}" = (SELECT n.value FROM json_each(@names) n WHERE n.key = "${place}"."${name}")
       WHERE "${name}" IN (SELECT key FROM json_each(@names))`,
    ).run({ names })
  const own = JSON.stringify([...ids.values()])
  for (const [table, key] of [
    ...Object.values(SYNC_TABLES).map((name) => [name, 'id']),
    ['canvas_snapshots', 'task_id'],
    ['doc_snapshots', 'doc_id'],
    ['desk_layouts', 'desk_id'],
  ]) {
    const rows = sql<[string], Record<string, unknown>>(`SELECT rowid, * FROM ${table} WHERE ${key} ${IN_LIST}`).all(own)
    for (const row of rows)
      for (const [name, text] of Object.entries(row)) {
        const next = typeof text === 'string' ? withOtherIds(text, ids) : text
        if (next !== text) db.prepare(`UPDATE ${table} SET "${name}" = ? WHERE rowid = ?`).run(next, row.rowid)
      }
  }
}

/** These never leave the computer, so all of them are the person's own; with the organisation gone nothing would lead to them. */
const PRIVATE = [
  'ai_chat_conversations',
  'zv_knowledge',
  'zv_snippets',
  'zv_meetings',
  'vault_entries',
  'connected_apps',
  'zv_apps',
  'zv_forms',
  'zv_sign_requests',
  'zv_flows',
  'zv_reports',
  'zv_smart_folders',
  'zv_memory',
  'focus_sessions',
  'activity_log',
  'browsing_history',
] as const
function keepPrivateRecords(orgId: string): void {
  for (const table of PRIVATE) sql(`UPDATE OR IGNORE ${table} SET org_id = ? WHERE org_id = ?`).run(PERSONAL_ORG_ID, orgId)
}

// ── what goes ────────────────────────────────────────────────────────────────
function removeRows(orgId: string): { id: string; ext: string }[] {
  const db = getDb()
  const scope = orgScope(orgId)
  const all = (type: SyncItemType) =>
    sqlValue<[string], string>(`SELECT r.id FROM ${SYNC_TABLES[type]} r WHERE ${scopeExpression(type, 'r')} = ?`).all(scope)
  const [nodes, documents, tables, blocks, fileIds] = [all('node'), all('document'), all('table'), all('timeblock'), all('file')]
  const files = sql<[string], { id: string; ext: string }>(`SELECT id, ext FROM zv_files WHERE kind = 'file' AND id ${IN_LIST}`).all(
    JSON.stringify(fileIds),
  )
  for (const id of documents) purgeDocument(id)
  sql(`DELETE FROM zv_tables WHERE id ${IN_LIST}`).run(JSON.stringify(tables))
  sql(`DELETE FROM time_blocks WHERE id ${IN_LIST}`).run(JSON.stringify(blocks))
  // A person's own tasks on these desks stay theirs.
  sql(`DELETE FROM nodes WHERE kind = 'work_item' AND id ${IN_LIST}`).run(JSON.stringify(nodes))
  detachWorkItemsOf(db, nodes, workItemDetachHook(db))
  const widgets = deleteNodes(db, nodes)
  sql(`DELETE FROM zv_file_tags WHERE entry_id ${IN_LIST}`).run(JSON.stringify(fileIds))
  sql(`DELETE FROM zv_files WHERE id ${IN_LIST}`).run(JSON.stringify(fileIds))
  purgeMemoryForSubjects(db, { nodeIds: nodes, widgetIds: [...widgets, ...documents, ...tables, ...fileIds] })
  sql(`DELETE FROM zv_document_metadata WHERE doc_id ${IN_LIST}`).run(JSON.stringify(documents))
  // What searches have made of it; of what stays they make it anew.
  for (const table of ['zv_chunks', 'zv_chunk_ledger', 'zv_embeddings', 'zv_local_ai_ledger'])
    sql(`DELETE FROM ${table} WHERE org_id = ?`).run(orgId)
  for (const table of ['sync_gone', 'sync_waiting']) sql(`DELETE FROM ${table} WHERE scope = ?`).run(scope)
  // Whoever is invited again gets all of it again.
  writeCursor(orgId, 0)
  sql('DELETE FROM sync_meta WHERE key = ?').run(memberKey(orgId))
  return files
}
