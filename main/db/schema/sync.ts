// What syncing needs in the database itself: when each field was last edited, what was deleted for good,
// the log of edits and the published desks. The triggers see every write, whichever store makes it.
import type { SyncItemType } from '../../../shared/sync/items.ts'
import { JOINED_KINDS } from '../../../shared/sync/mergeContent.ts'
import { type Db, ensureColumns, ensureTable, ensureTrigger, hasTable, tableColumns } from './tools.ts'

/** The synced kinds of items and their tables. */
export const SYNC_TABLES: Readonly<Record<SyncItemType, string>> = {
  node: 'nodes',
  widget: 'widgets',
  timeblock: 'time_blocks',
  document: 'documents',
  table: 'zv_tables',
  row: 'zv_rows',
  file: 'zv_files',
}

/** What a row cannot be without: it goes to the trash with it, is deleted with it and comes back with it. */
export const OWNERS: Partial<Record<SyncItemType, { type: SyncItemType; column: string }>> = {
  widget: { type: 'node', column: 'task_id' },
  timeblock: { type: 'node', column: 'task_id' },
  row: { type: 'table', column: 'table_id' },
}

/** Not edits of the user: they have no time of their own. */
const UNTIMED = new Set([
  'id',
  'created_at',
  'updated_at',
  'trashed_at',
  'sync_rev',
  'needs_sync',
  'team_id',
  'shared_root_id',
  'body_rev',
  'from_others',
])

/** What the service has of a field in which two people's edits are put together: trigger, table, field, where it is kept, and as what. */
const BASES = [
  ['documents_base', 'documents', 'body', 'sync_bases', 'OLD.body'],
  ['zv_rows_base', 'zv_rows', 'cells_json', 'sync_cells', "coalesce(OLD.cells_json, '{}')"],
  ['nodes_base', 'nodes', 'description', 'sync_notes', "coalesce(OLD.description, '')"],
  ['nodes_attached', 'nodes', 'attachments_json', 'sync_attached', "coalesce(OLD.attachments_json, '[]')"],
  ['zv_tables_base', 'zv_tables', 'schema_json', 'sync_columns', 'OLD.schema_json'],
] as const

export function ensureSyncSchema(db: Db): void {
  // The earlier form named no scope. Nothing had ever been sent with it.
  if (hasTable(db, 'sync_gone') && !tableColumns(db, 'sync_gone').includes('scope')) db.exec('DROP TABLE sync_gone')
  // `shared_files` are those of shared desks (`desk:<root>`) and documents (`document:<id>`). State: named, somebody else's words name it;
  // own, to be sent from here; kept, its owner keeps it to themselves, which the service has to be told; there, the service has it; newer,
  // it has another version than the one here; stays, it does not travel. `saved_at` is the version that the service has.
  // Notes of what is gone from a scope, deleted for good or moved elsewhere. Sent: 0, the service has to be told; 1, it knows, or deletes
  // it with what it belonged to; 2, it was the service that said so.
  // `file_bytes` is what lies on this computer's disk, where that is known: the mark of the bytes, when they were written, and the marks that
  // another program began from which has the file open.
  db.exec(`
    CREATE TABLE IF NOT EXISTS sync_edits (type TEXT NOT NULL, id TEXT NOT NULL, times TEXT NOT NULL, PRIMARY KEY (type, id)) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS sync_gone (type TEXT NOT NULL, id TEXT NOT NULL, scope TEXT NOT NULL, base_rev INTEGER NOT NULL, sent INTEGER NOT NULL,
      noted_at INTEGER, PRIMARY KEY (type, id, scope)) WITHOUT ROWID;
    CREATE INDEX IF NOT EXISTS idx_sync_gone_unsent ON sync_gone(scope) WHERE sent = 0;
    CREATE TABLE IF NOT EXISTS sync_waiting (type TEXT NOT NULL, id TEXT NOT NULL, scope TEXT NOT NULL, rev INTEGER NOT NULL, reason TEXT NOT NULL,
      item TEXT NOT NULL, source TEXT NOT NULL, noted_at INTEGER, PRIMARY KEY (type, id, scope)) WITHOUT ROWID;
    CREATE INDEX IF NOT EXISTS idx_sync_waiting_reason ON sync_waiting(reason);
    CREATE TABLE IF NOT EXISTS sync_bases (id TEXT PRIMARY KEY REFERENCES documents(id) ON DELETE CASCADE, body TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS sync_words (id TEXT PRIMARY KEY REFERENCES widgets(id) ON DELETE CASCADE, content TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS sync_ahead (id TEXT PRIMARY KEY, words TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS sync_sent (id TEXT PRIMARY KEY, words TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS sync_cells (id TEXT PRIMARY KEY REFERENCES zv_rows(id) ON DELETE CASCADE, cells_json TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS sync_notes (id TEXT PRIMARY KEY REFERENCES nodes(id) ON DELETE CASCADE, description TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS sync_attached (id TEXT PRIMARY KEY REFERENCES nodes(id) ON DELETE CASCADE, attachments_json TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS sync_columns (id TEXT PRIMARY KEY REFERENCES zv_tables(id) ON DELETE CASCADE, schema_json TEXT NOT NULL);
    CREATE TABLE IF NOT EXISTS sync_begun_rows (id TEXT PRIMARY KEY REFERENCES zv_rows(id) ON DELETE CASCADE, base_rev INTEGER NOT NULL);
    CREATE TABLE IF NOT EXISTS shared_files (scope TEXT NOT NULL, id TEXT NOT NULL, state TEXT NOT NULL, name TEXT NOT NULL DEFAULT '',
      ext TEXT NOT NULL DEFAULT '', mime_type TEXT, size_bytes INTEGER NOT NULL DEFAULT 0, noted_at INTEGER NOT NULL, PRIMARY KEY (scope, id)) WITHOUT ROWID;
    CREATE INDEX IF NOT EXISTS idx_shared_files_id ON shared_files(id);
    CREATE TABLE IF NOT EXISTS file_bytes (id TEXT PRIMARY KEY, mark TEXT NOT NULL, time REAL NOT NULL,
      begun TEXT);
    CREATE TABLE IF NOT EXISTS sync_applying (one INTEGER PRIMARY KEY);
    DELETE FROM sync_applying;
    CREATE TABLE IF NOT EXISTS change_log (id TEXT PRIMARY KEY, partition_key TEXT NOT NULL, seq INTEGER, occurred_at TEXT NOT NULL,
      object_type TEXT NOT NULL, object_id TEXT NOT NULL, field TEXT NOT NULL, data_class TEXT NOT NULL, actor TEXT NOT NULL, payload TEXT NOT NULL,
      synced INTEGER DEFAULT 0, created_at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_change_log_synced ON change_log(synced, created_at);
    CREATE INDEX IF NOT EXISTS idx_change_log_object ON change_log(object_id, created_at);
  `)
  // Given by the sweep that forgets old notes: a note without a time is new.
  for (const table of ['sync_gone', 'sync_waiting']) ensureColumns(db, table, { noted_at: 'INTEGER' })
  // Those of a widget when it was carried off a shared desk.
  ensureColumns(db, 'sync_gone', { words: 'TEXT' })
  ensureColumns(db, 'shared_files', { saved_at: 'INTEGER NOT NULL DEFAULT 0' })
  ensureTable(db, 'zv_live_desks', {
    columns: `desk_id TEXT PRIMARY KEY, token TEXT NOT NULL UNIQUE, revision INTEGER NOT NULL DEFAULT 0, last_published_at INTEGER, last_error TEXT,
      paused INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL`,
    later: { last_check_at: 'INTEGER', last_skip: 'TEXT' },
  })
  for (const [type, table] of Object.entries(SYNC_TABLES)) ensureSyncTriggers(db, type as SyncItemType, table)
  for (const [name, table, column, kept, old] of BASES) {
    ensureTrigger(
      db,
      name,
      `CREATE TRIGGER ${name} BEFORE UPDATE OF ${column} ON ${table}
  WHEN NEW.${column} IS NOT OLD.${column} AND OLD.sync_rev > 0 AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR IGNORE INTO ${kept} VALUES (OLD.id, ${old});
END`,
    )
  }
  ensureTrigger(
    db,
    'widgets_base',
    `CREATE TRIGGER widgets_base BEFORE UPDATE OF content ON widgets
  WHEN NEW.content IS NOT OLD.content AND OLD.sync_rev > 0 AND NEW.kind IN (${JOINED_KINDS.map((kind) => `'${kind}'`).join(', ')})
    AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR IGNORE INTO sync_words VALUES (OLD.id, coalesce(OLD.content, ''));
END`,
  )
  // Where two people begin the same empty row, each gets one.
  ensureTrigger(
    db,
    'zv_rows_begun',
    `CREATE TRIGGER zv_rows_begun BEFORE UPDATE OF cells_json ON zv_rows
  WHEN OLD.cells_json = '{}' AND NEW.cells_json != '{}' AND OLD.sync_rev > 0 AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_begun_rows VALUES (OLD.id, OLD.sync_rev);
END`,
  )
  const isUpgrade = !db.prepare("SELECT 1 FROM sqlite_master WHERE name = 'widgets_document_shared'").get()
  // A new widget has its document only after it was shared.
  ensureTrigger(
    db,
    'widgets_document_shared',
    `CREATE TRIGGER widgets_document_shared AFTER UPDATE OF content ON widgets
  WHEN NEW.shared_root_id IS NOT NULL AND NEW.content IS NOT OLD.content AND NEW.kind ${SHOWS_DOCUMENT} AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE documents SET shared_root_id = NEW.shared_root_id WHERE id = NEW.content AND ${IS_PRIVATE_DOCUMENT};
END`,
  )
  // Desks that were shared before documents went along.
  if (isUpgrade)
    db.exec(`UPDATE documents SET shared_root_id = w.shared_root_id FROM widgets w
      WHERE w.content = documents.id AND w.kind ${SHOWS_DOCUMENT} AND w.shared_root_id IS NOT NULL AND w.trashed_at IS NULL
        AND documents.shared_root_id IS NULL AND documents.org_id = 'personal' AND documents.trashed_at IS NULL AND documents.doc_type != 'widget'`)
}

/** Widgets whose content is the id of an office document. */
export const SHOWS_DOCUMENT = "IN ('doc', 'sheet', 'slides', 'map', 'design', 'draw')"
/** An organisation's stay with the organisation, and files of widgets go with each person. */
export const IS_PRIVATE_DOCUMENT = "shared_root_id IS NULL AND org_id = 'personal' AND trashed_at IS NULL AND doc_type != 'widget'"

/**
 * To whom a row belongs, as the service names it: `personal`, `org:<id>` or `desk:<id of the shared root>`.
 * Widgets and rows belong where their desk or table belongs; when that went first, its own note tells.
 */
export function scopeExpression(type: SyncItemType, row: string): string {
  const owner = OWNERS[type]
  const desk = SHAREABLE_TYPES.has(type) ? `'desk:' || ${row}.shared_root_id, ` : ''
  if (!owner || type === 'timeblock') return `coalesce(${desk}nullif('org:' || ${row}.org_id, 'org:personal'), 'personal')`
  return `coalesce(${desk}(SELECT ${scopeExpression(owner.type, 'o')} FROM ${SYNC_TABLES[owner.type]} o WHERE o.id = ${row}.${owner.column}),
    (SELECT g.scope FROM sync_gone g WHERE g.type = '${owner.type}' AND g.id = ${row}.${owner.column}), 'personal')`
}
export const SHAREABLE_TYPES: ReadonlySet<SyncItemType> = new Set(['node', 'table', 'document', 'widget', 'row'])

/** Whether the desk or table is in the trash or gone: then every device deletes the row with it, and none has to be told. */
const goesWithOwner = (type: SyncItemType): string => {
  const owner = OWNERS[type]
  if (!owner) return '0'
  return `(OLD.${owner.column} IS NOT NULL AND NOT EXISTS (SELECT 1 FROM ${SYNC_TABLES[owner.type]} WHERE id = OLD.${owner.column} AND trashed_at IS NULL))`
}

/** A text that is no JSON must not keep its row from being edited. */
const cellsOf = (row: 'NEW' | 'OLD'): string => `json_each(CASE WHEN json_valid(${row}.cells_json) THEN ${row}.cells_json ELSE '{}' END)`

const FORGET_WORDS = ['sync_ahead', 'sync_sent'].map((table) => `  DELETE FROM ${table} WHERE id = OLD.id;\n`).join('')

function ensureSyncTriggers(db: Db, type: SyncItemType, table: string): void {
  const columns = tableColumns(db, table)
  const changed = columns
    .filter((column) => !UNTIMED.has(column))
    .map((column) =>
      column === 'cells_json'
        ? `SELECT 'cells_json.' || coalesce(n.key, o.key) FROM ${cellsOf('NEW')} n FULL JOIN ${cellsOf('OLD')} o ON o.key = n.key
           WHERE NEW.cells_json IS NOT OLD.cells_json AND n.value IS NOT o.value`
        : `SELECT '${column}' WHERE NEW.${column} IS NOT OLD.${column}`,
    )
    .join(' UNION ALL ')
  // Each edit is later than what its author saw, also with a wrong clock. What is in the trash follows its file: that deletes it for nobody anew.
  ensureTrigger(
    db,
    `${table}_mark_dirty`,
    `CREATE TRIGGER ${table}_mark_dirty AFTER UPDATE ON ${table} WHEN NEW.sync_rev IS OLD.sync_rev AND NEW.needs_sync IS OLD.needs_sync
  AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE ${table} SET needs_sync = 1 WHERE id = NEW.id AND needs_sync = 0 AND (OLD.trashed_at IS NULL OR NEW.trashed_at IS NULL);
  INSERT INTO sync_edits VALUES ('${type}', NEW.id, '{}') ON CONFLICT DO NOTHING;
  UPDATE sync_edits SET times = (
    WITH t AS (SELECT max(CAST(unixepoch('subsec') * 1000 AS INTEGER), coalesce(times ->> '$._', 0) + 1) AS t),
      edited(name) AS (${changed})
    SELECT json_patch(times, json_patch(json_object('_', t.t), json_group_object(name, t.t) FILTER (WHERE name IS NOT NULL)))
    FROM t LEFT JOIN edited
  ) WHERE type = '${type}' AND id = NEW.id;
END`,
  )
  const itsNote = `type = '${type}' AND id = NEW.id AND scope = ${scopeExpression(type, 'NEW')}`
  // A deletion that was undone here goes on from the revision of its tombstone, or the service would delete the row again.
  // One that others made stands: a repeated block makes its rows anew on each device, under the same ids.
  ensureTrigger(
    db,
    `${table}_arrived`,
    `CREATE TRIGGER ${table}_arrived AFTER INSERT ON ${table} BEGIN
  UPDATE ${table} SET sync_rev = (SELECT base_rev FROM sync_gone WHERE ${itsNote})
    WHERE id = NEW.id AND sync_rev = 0 AND EXISTS (SELECT 1 FROM sync_gone WHERE ${itsNote} AND sent < 2 AND base_rev > 0);
  DELETE FROM sync_gone WHERE ${itsNote};
  UPDATE ${table} SET needs_sync = 0 WHERE id = NEW.id AND needs_sync = 1 AND EXISTS (SELECT 1 FROM sync_applying);
END`,
  )
  // Before the delete, so that rows taken along by a foreign key still find their desk or its tombstone.
  // A row whose trashing was already sent needs none.
  ensureTrigger(
    db,
    `${table}_gone`,
    `CREATE TRIGGER ${table}_gone BEFORE DELETE ON ${table} BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT '${type}', OLD.id, ${scopeExpression(type, 'OLD')}, OLD.sync_rev, (OLD.trashed_at IS NOT NULL AND OLD.needs_sync = 0) OR (OLD.trashed_at IS NULL AND ${goesWithOwner(type)})
    WHERE NOT EXISTS (SELECT 1 FROM sync_applying);
  DELETE FROM sync_edits WHERE type = '${type}' AND id = OLD.id;
${['widget', 'document', 'row', 'node', 'table'].includes(type) ? FORGET_WORDS : ''}END`,
  )
  ensureMoveTrigger(db, type, table)
  ensureRestoreTrigger(db, type, table)
}

/** What moves to an organisation, or back, is gone from where it was; what was gone from the new place goes on there. */
function ensureMoveTrigger(db: Db, type: SyncItemType, table: string): void {
  const ownPlace = type === 'document' ? 'org_id, shared_root_id' : 'org_id'
  const column = type === 'timeblock' ? 'org_id' : (OWNERS[type]?.column ?? ownPlace)
  const itsNote = `type = '${type}' AND id = NEW.id AND scope = ${scopeExpression(type, 'NEW')}`
  ensureTrigger(
    db,
    `${table}_moved`,
    `CREATE TRIGGER ${table}_moved AFTER UPDATE OF ${column} ON ${table}
  WHEN ${scopeExpression(type, 'NEW')} IS NOT ${scopeExpression(type, 'OLD')} AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  INSERT OR REPLACE INTO sync_gone (type, id, scope, base_rev, sent)
    SELECT '${type}', OLD.id, ${scopeExpression(type, 'OLD')}, OLD.sync_rev, 0;
  UPDATE ${table} SET sync_rev = coalesce((SELECT base_rev FROM sync_gone WHERE ${itsNote}), 0), needs_sync = 1 WHERE id = NEW.id;
${type === 'widget' ? `  INSERT OR REPLACE INTO sync_words SELECT id, words FROM sync_gone WHERE ${itsNote} AND words IS NOT NULL;\n` : ''}  DELETE FROM sync_gone WHERE ${itsNote};
END`,
  )
}

/** Another device may have emptied its trash: with the desk everything on it is sent again. */
function ensureRestoreTrigger(db: Db, type: SyncItemType, table: string): void {
  const owned = Object.entries(OWNERS).filter(([, owner]) => owner.type === type)
  if (!owned.length) return
  const marks = owned.map(
    ([ownedType, owner]) =>
      `  UPDATE ${SYNC_TABLES[ownedType as SyncItemType]} SET needs_sync = 1 WHERE ${owner.column} = NEW.id AND needs_sync = 0;`,
  )
  ensureTrigger(
    db,
    `${table}_restored`,
    `CREATE TRIGGER ${table}_restored AFTER UPDATE OF trashed_at ON ${table}
  WHEN OLD.trashed_at IS NOT NULL AND NEW.trashed_at IS NULL AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
${marks.join('\n')}
END`,
  )
}
