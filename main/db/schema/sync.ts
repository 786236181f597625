// What syncing needs in the database itself: when each field was last edited, what was deleted for good,
// the log of edits and the published desks. The triggers see every write, whichever store makes it.
import { type Db, ensureTable, ensureTrigger, tableColumns } from './tools.ts'

/** The synced kinds of items and their tables. */
export const SYNC_TABLES = {
  node: 'nodes',
  widget: 'widgets',
  timeblock: 'time_blocks',
  document: 'documents',
  table: 'zv_tables',
  row: 'zv_rows',
  file: 'zv_files',
} as const
export type SyncItemType = keyof typeof SYNC_TABLES

/** Not edits of the user: they have no time of their own. */
const UNTIMED = new Set(['id', 'created_at', 'updated_at', 'trashed_at', 'sync_rev', 'needs_sync', 'team_id', 'shared_root_id', 'body_rev'])

export function ensureSyncSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS sync_edits (type TEXT NOT NULL, id TEXT NOT NULL, times TEXT NOT NULL, PRIMARY KEY (type, id)) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS sync_gone (type TEXT NOT NULL, id TEXT NOT NULL, base_rev INTEGER NOT NULL, org_id TEXT NOT NULL, root_id TEXT,
      PRIMARY KEY (type, id)) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS sync_applying (one INTEGER PRIMARY KEY);
    DELETE FROM sync_applying;
    CREATE TABLE IF NOT EXISTS change_log (id TEXT PRIMARY KEY, partition_key TEXT NOT NULL, seq INTEGER, occurred_at TEXT NOT NULL,
      object_type TEXT NOT NULL, object_id TEXT NOT NULL, field TEXT NOT NULL, data_class TEXT NOT NULL, actor TEXT NOT NULL, payload TEXT NOT NULL,
      synced INTEGER DEFAULT 0, created_at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_change_log_synced ON change_log(synced, created_at);
    CREATE INDEX IF NOT EXISTS idx_change_log_object ON change_log(object_id, created_at);
  `)
  ensureTable(db, 'zv_live_desks', {
    columns: `desk_id TEXT PRIMARY KEY, token TEXT NOT NULL UNIQUE, revision INTEGER NOT NULL DEFAULT 0, last_published_at INTEGER, last_error TEXT,
      paused INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL`,
    later: { last_check_at: 'INTEGER', last_skip: 'TEXT' },
  })
  for (const [type, table] of Object.entries(SYNC_TABLES)) ensureSyncTriggers(db, type as SyncItemType, table)
}

/** Widgets and rows belong where their desk or table belongs; when that went first, its own tombstone tells. */
const scopeOf = (type: SyncItemType): string => {
  if (type !== 'widget' && type !== 'row') return "coalesce(OLD.org_id, 'personal')"
  const [owner, table, column] = type === 'widget' ? ['node', 'nodes', 'task_id'] : ['table', 'zv_tables', 'table_id']
  return `coalesce((SELECT org_id FROM ${table} WHERE id = OLD.${column}),
    (SELECT org_id FROM sync_gone WHERE type = '${owner}' AND id = OLD.${column}), 'personal')`
}

function ensureSyncTriggers(db: Db, type: SyncItemType, table: string): void {
  const columns = tableColumns(db, table)
  const changed = columns
    .filter((column) => !UNTIMED.has(column))
    .map((column) =>
      column === 'cells_json'
        ? `SELECT 'cells_json.' || coalesce(n.key, o.key) FROM json_each(NEW.cells_json) n FULL JOIN json_each(OLD.cells_json) o ON o.key = n.key
           WHERE NEW.cells_json IS NOT OLD.cells_json AND n.value IS NOT o.value`
        : `SELECT '${column}' WHERE NEW.${column} IS NOT OLD.${column}`,
    )
    .join(' UNION ALL ')
  // Each edit is later than what its author saw, also with a wrong clock.
  ensureTrigger(
    db,
    `${table}_mark_dirty`,
    `CREATE TRIGGER ${table}_mark_dirty AFTER UPDATE ON ${table} WHEN NEW.sync_rev IS OLD.sync_rev AND NEW.needs_sync IS OLD.needs_sync
  AND NOT EXISTS (SELECT 1 FROM sync_applying) BEGIN
  UPDATE ${table} SET needs_sync = 1 WHERE id = NEW.id AND needs_sync = 0;
  INSERT INTO sync_edits VALUES ('${type}', NEW.id, '{}') ON CONFLICT DO NOTHING;
  UPDATE sync_edits SET times = (
    WITH t AS (SELECT max(CAST(unixepoch('subsec') * 1000 AS INTEGER), coalesce(times ->> '$._', 0) + 1) AS t),
      edited(name) AS (${changed})
    SELECT json_patch(times, json_patch(json_object('_', t.t), json_group_object(name, t.t) FILTER (WHERE name IS NOT NULL)))
    FROM t LEFT JOIN edited
  ) WHERE type = '${type}' AND id = NEW.id;
END`,
  )
  ensureTrigger(
    db,
    `${table}_arrived`,
    `CREATE TRIGGER ${table}_arrived AFTER INSERT ON ${table} BEGIN
  DELETE FROM sync_gone WHERE type = '${type}' AND id = NEW.id;
  UPDATE ${table} SET needs_sync = 0 WHERE id = NEW.id AND needs_sync = 1 AND EXISTS (SELECT 1 FROM sync_applying);
END`,
  )
  // Before the delete, so that rows taken along by a foreign key still find their desk or its tombstone.
  // A row whose trashing was already sent needs none.
  ensureTrigger(
    db,
    `${table}_gone`,
    `CREATE TRIGGER ${table}_gone BEFORE DELETE ON ${table} BEGIN
  INSERT OR REPLACE INTO sync_gone SELECT '${type}', OLD.id, OLD.sync_rev, ${scopeOf(type)}, ${columns.includes('shared_root_id') ? 'OLD.shared_root_id' : 'NULL'}
    WHERE (OLD.trashed_at IS NULL OR OLD.needs_sync = 1) AND NOT EXISTS (SELECT 1 FROM sync_applying);
  DELETE FROM sync_edits WHERE type = '${type}' AND id = OLD.id;
END`,
  )
}
