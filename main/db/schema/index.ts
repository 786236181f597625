// The one ordered list of schema steps, run at every opening. Each step may run any number of times.
import { ensureAgentSchema, ensureConversationSchema } from './assistant.ts'
import { ensureAutomationSchema, ensureVaultSchema } from './automation.ts'
import { ensureContactsSchema, ensureExternalCalendarSchema, ensureTimeBlockSchema } from './calendar.ts'
import {
  ensureDeskSideSchema,
  ensureDocumentSchema,
  ensureEventSchema,
  ensureFileSchema,
  ensureNodeSchema,
  ensureTableSchema,
  ensureWidgetSchema,
  TASK_PLANNING_COLUMNS,
} from './core.ts'
import { ensureDiagnosticsSchema } from './diagnostics.ts'
import { ensureChunkTables, ensureKnowledgeSchema, ensureMemorySchema } from './knowledge.ts'
import { ensureMailStoreSchema, ensureMailTagSchema } from './mail.ts'
import { ensureMeetingSchema, ensurePlanSchema, ensureSegmentFts } from './meetings.ts'
import { ensureSyncSchema } from './sync.ts'
import { type Db, ensureColumns } from './tools.ts'
import { ensureWebSchema } from './web.ts'
import {
  ensureNotificationSchema,
  ensureSignalSchema,
  ensureWorkItemSchema,
  migrateIntentTaxonomyV2,
  migrateNodeKinds,
} from './workItems.ts'

/** Raise it with every change that an earlier release's file has to go through. */
export const SCHEMA_VERSION = 8

/** All or nothing: a failing step leaves the file as it was. */
export function applySchemaAndMigrations(db: Db): void {
  // Rebuilding a table would otherwise delete what points at its rows. Not possible inside a transaction.
  db.pragma('foreign_keys = OFF')
  try {
    db.transaction(runSteps)(db)
  } finally {
    db.pragma('foreign_keys = ON')
  }
}

function runSteps(db: Db): void {
  ensureNodeSchema(db)
  ensureWidgetSchema(db)
  ensureDocumentSchema(db)
  ensureTableSchema(db)
  ensureFileSchema(db)
  ensureDeskSideSchema(db)
  ensureEventSchema(db)
  ensureKnowledgeSchema(db)
  ensureMemorySchema(db)
  ensureChunkTables(db)
  ensureConversationSchema(db)
  ensureAgentSchema(db)
  ensureMeetingSchema(db)
  ensureSegmentFts(db)
  ensurePlanSchema(db)
  ensureWebSchema(db)
  ensureAutomationSchema(db)
  ensureVaultSchema(db)
  ensureDiagnosticsSchema(db)

  migrateNodeKinds(db)
  ensureWorkItemSchema(db)
  ensureNotificationSchema(db)
  const intents = migrateIntentTaxonomyV2(db)
  if (Object.keys(intents.renamed).length)
    console.log(
      `[migrateIntentTaxonomyV2] renamed ${JSON.stringify(intents.renamed)}; ${intents.notificationsRemapped} notification rows remapped`,
    )
  ensureSignalSchema(db)
  ensureColumns(db, 'nodes', TASK_PLANNING_COLUMNS)
  ensureExternalCalendarSchema(db)
  ensureContactsSchema(db)
  ensureMailTagSchema(db)
  ensureMailStoreSchema(db)
  ensureTimeBlockSchema(db)
  // Last of the columns: its triggers list them.
  ensureSyncSchema(db)

  migratePlanFlag(db)
  removeOrphans(db)
}

/** Once per database: a folder with tasks below it was a plan before plans had a mark. */
export function migratePlanFlag(db: Db): void {
  const marker = 'plan_flag_grandfathered_v1'
  if (db.prepare('SELECT 1 FROM sync_meta WHERE key = ?').get(marker)) return
  db.exec(`
    WITH RECURSIVE above(id) AS (
      SELECT parent_id FROM nodes WHERE kind = 'task' AND parent_id IS NOT NULL
      UNION SELECT nodes.parent_id FROM nodes JOIN above ON nodes.id = above.id WHERE nodes.parent_id IS NOT NULL
    )
    UPDATE nodes SET is_plan = 1 WHERE kind = 'folder' AND is_plan = 0 AND id IN (SELECT id FROM above);
    INSERT INTO sync_meta (key, value) VALUES ('${marker}', '1');
  `)
}

function removeOrphans(db: Db): void {
  db.exec(`
    DELETE FROM time_blocks WHERE task_id IS NOT NULL AND task_id NOT IN (SELECT id FROM nodes);
    DELETE FROM contact_links WHERE node_id NOT IN (SELECT id FROM nodes);
  `)
  reconcileNodeOrphans(db)
}

/** Unlinks what names a node that is gone; deletes nothing. */
export function reconcileNodeOrphans(db: Db): void {
  db.exec(`
    UPDATE nodes SET parent_id = NULL WHERE parent_id IS NOT NULL AND parent_id NOT IN (SELECT id FROM nodes);
    UPDATE mail_folders SET node_id = NULL WHERE node_id IS NOT NULL AND node_id NOT IN (SELECT id FROM nodes);
    UPDATE zv_tables SET task_id = NULL WHERE task_id IS NOT NULL AND task_id NOT IN (SELECT id FROM nodes);
  `)
}
