// The columns that only work items use, what this device keeps about them, and their notices and signals.
import { LEGACY_INTENT_CLASS_MAP } from '../../../shared/records/workItem.ts'
import { WORK_ITEM_COLUMNS } from '../../../shared/records/workItemColumns.ts'
import { NODE_KIND_CHECK } from './core.ts'
import { type Db, ensureColumns, findCheck, hasTable, rebuildTable, tableColumns, tableDefinition } from './tools.ts'

/** Whether this workspace's tree can hold work items yet. */
export function nodesTableAcceptsWorkItems(db: Db): boolean {
  const definition = tableDefinition(db, 'nodes')
  return definition ? (findCheck(definition, 'kind')?.text.includes("'work_item'") ?? false) : false
}

export function migrateNodeKinds(db: Db): void {
  const definition = tableDefinition(db, 'nodes')
  if (!definition || !findCheck(definition, 'kind') || nodesTableAcceptsWorkItems(db)) return
  rebuildTable(db, 'nodes', (old) => {
    const check = findCheck(old, 'kind')
    return check ? old.slice(0, check.from) + NODE_KIND_CHECK + old.slice(check.to) : old
  })
}

export function ensureWorkItemSchema(db: Db): void {
  ensureColumns(db, 'nodes', Object.fromEntries(WORK_ITEM_COLUMNS.map(({ column, type }) => [column, type])))
  db.exec(`
    CREATE TABLE IF NOT EXISTS wi_local (item_id TEXT PRIMARY KEY, snooze_until INTEGER, read_at INTEGER, local_flags TEXT, detached_from_id TEXT);
    CREATE TABLE IF NOT EXISTS wi_deliveries (id TEXT PRIMARY KEY, item_id TEXT NOT NULL, channel TEXT NOT NULL, dedupe_key TEXT UNIQUE, delivered_at INTEGER);
    DELETE FROM wi_local WHERE item_id NOT IN (SELECT id FROM nodes);
    DELETE FROM wi_deliveries WHERE item_id NOT IN (SELECT id FROM nodes);
    CREATE INDEX IF NOT EXISTS idx_nodes_work_item_state ON nodes(org_id, work_item_state) WHERE kind = 'work_item';
  `)
  db.exec(`UPDATE nodes SET assignee_ids = json_array(assignee_ids)
    WHERE assignee_ids IS NOT NULL AND assignee_ids GLOB 'acc_*' AND NOT json_valid(assignee_ids)`)
}

export function ensureNotificationSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS wi_notifications (id TEXT PRIMARY KEY, ref TEXT, queue TEXT NOT NULL, title TEXT NOT NULL, body TEXT NOT NULL DEFAULT '',
      deliver_at INTEGER NOT NULL, delivered_at INTEGER, collapsed INTEGER NOT NULL DEFAULT 0, dedupe_key TEXT UNIQUE,
      category TEXT NOT NULL DEFAULT 'attention', layer TEXT NOT NULL DEFAULT 'inbox', trigger TEXT NOT NULL, escalated INTEGER NOT NULL DEFAULT 0,
      wi_origin TEXT NOT NULL DEFAULT 'system', critical INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_wi_notifications_due ON wi_notifications(delivered_at, deliver_at);
    CREATE INDEX IF NOT EXISTS idx_wi_notifications_queue ON wi_notifications(queue, delivered_at);
  `)
}

export interface IntentMigration {
  ran: boolean
  renamed: Record<string, number>
  notificationsRemapped: number
}

/** Rewrites older names of intent classes, noting each item's first one. */
export function migrateIntentTaxonomyV2(db: Db): IntentMigration {
  const result: IntentMigration = { ran: false, renamed: {}, notificationsRemapped: 0 }
  if (!tableColumns(db, 'nodes').includes('intent_class')) return result
  result.ran = true
  db.exec(
    'CREATE TABLE IF NOT EXISTS wi_intent_taxonomy_backup (item_id TEXT PRIMARY KEY, old_class TEXT NOT NULL, migrated_at INTEGER NOT NULL)',
  )
  const old = new Set(
    db.prepare<[], string>("SELECT DISTINCT intent_class FROM nodes WHERE kind = 'work_item' AND intent_class IS NOT NULL").pluck().all(),
  )
  const keep = db.prepare(`INSERT INTO wi_intent_taxonomy_backup SELECT id, intent_class, ? FROM nodes
    WHERE kind = 'work_item' AND intent_class = ? ON CONFLICT DO NOTHING`)
  const rename = db.prepare("UPDATE nodes SET intent_class = ? WHERE kind = 'work_item' AND intent_class = ?")
  const queues = hasTable(db, 'wi_notifications') ? db.prepare('UPDATE wi_notifications SET queue = ? WHERE queue = ?') : null
  for (const [legacy, canonical] of Object.entries(LEGACY_INTENT_CLASS_MAP)) {
    if (old.has(legacy)) {
      keep.run(Date.now(), legacy)
      result.renamed[legacy] = rename.run(canonical, legacy).changes
    }
    result.notificationsRemapped += queues?.run(canonical, legacy).changes ?? 0
  }
  return result
}

export function ensureSignalSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS wi_signal (id TEXT PRIMARY KEY, kind TEXT NOT NULL, target_kind TEXT, target_ref TEXT, occurred_at INTEGER NOT NULL, payload TEXT);
    CREATE INDEX IF NOT EXISTS idx_wi_signal_at ON wi_signal(occurred_at DESC);
    CREATE TABLE IF NOT EXISTS wi_signal_match (signal_id TEXT NOT NULL, item_id TEXT NOT NULL, confidence REAL NOT NULL, prompted_at INTEGER,
      outcome TEXT, PRIMARY KEY (signal_id, item_id));
  `)
}
