// Work items outlive the desk they were on: when it goes, they lose their parent and show in Focus.
import { momentText } from '../../shared/workItems/due.ts'
import type { Database } from './sqliteFile.ts'

export interface DetachHook {
  onDetached(itemId: string, formerParentId: string): void
}

/** Notes where an item came from, so that Focus can say it. */
export function workItemDetachHook(db: Database): DetachHook {
  return {
    onDetached(itemId, formerParentId) {
      try {
        db.prepare(
          `INSERT INTO wi_local (item_id, detached_from_id) VALUES (?, ?) ON CONFLICT (item_id) DO UPDATE SET detached_from_id = excluded.detached_from_id`,
        ).run(itemId, formerParentId)
      } catch (error) {
        console.error('[workItems] detach bookkeeping failed:', error)
      }
    },
  }
}

/**
 * What was written into a desk's list of tasks stands in Focus beside them, and becomes one of them before the desk goes. One that is a desk of
 * its own goes with it, as do the steps of a task that was deleted by itself, and what was thrown away before.
 */
export function keepOpenTasks(db: Database, deskIds: readonly string[]): void {
  const tasks = db
    .prepare<[string], { id: string; due: number | null }>(
      `WITH RECURSIVE going(id, trashed_at) AS (
         SELECT id, trashed_at FROM nodes desk WHERE id IN (SELECT value FROM json_each(?)) AND kind = 'task'
           AND (EXISTS (SELECT 1 FROM widgets WHERE task_id = desk.id)
             OR NOT EXISTS (SELECT 1 FROM nodes above WHERE above.id = desk.parent_id AND above.kind = 'task'))
         UNION SELECT task.id, task.trashed_at FROM going JOIN nodes task ON task.parent_id = going.id
           WHERE task.kind = 'task' AND task.trashed_at IS going.trashed_at
       )
       SELECT task.id, task.due_date AS due FROM going JOIN nodes task ON task.parent_id = going.id
       WHERE task.kind = 'task' AND task.archived = 0 AND task.shared_root_id IS NULL
         AND task.status IN ('open', 'in_progress') AND task.trashed_at IS going.trashed_at
         AND NOT EXISTS (SELECT 1 FROM widgets WHERE task_id = task.id)
         AND NOT EXISTS (SELECT 1 FROM nodes item WHERE item.parent_id = task.id AND item.kind = 'work_item')`,
    )
    .all(JSON.stringify(deskIds))
  const keep = db.prepare(
    `UPDATE nodes SET kind = 'work_item', sort_order = 0, due_at = coalesce(due_at, ?), work_item_state = coalesce(work_item_state, status),
       intent_class = coalesce(intent_class, 'to_do'), approval_state = coalesce(approval_state, 'auto'), wi_origin = coalesce(wi_origin, 'human')
     WHERE id = ?`,
  )
  for (const { id, due } of tasks) keep.run(due === null ? null : momentText(due), id)
}

/** Frees the work items that stand directly under these nodes, trashed ones too. Gives their number. */
export function detachWorkItemsOf(db: Database, parentIds: readonly string[], hook: DetachHook): number {
  const items = db
    .prepare<[string], { id: string; parent: string }>(
      `SELECT id, parent_id AS parent FROM nodes WHERE kind = 'work_item' AND parent_id IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(parentIds))
  const free = db.prepare('UPDATE nodes SET parent_id = NULL, trashed_at = NULL, updated_at = ? WHERE id = ?')
  const now = Date.now()
  for (const { id, parent } of items) {
    free.run(now, id)
    try {
      hook.onDetached(id, parent)
    } catch {
      // The item is safe; only the note about its former desk is missing.
    }
  }
  return items.length
}

/** The same for everything below the given roots. */
export function detachAndReviveWorkItemDescendants(db: Database, rootIds: readonly string[], hook: DetachHook): number {
  const below = db
    .prepare<[string], string>(
      `WITH RECURSIVE below(id) AS (
         SELECT id FROM nodes WHERE id IN (SELECT value FROM json_each(?))
         UNION SELECT nodes.id FROM nodes JOIN below ON nodes.parent_id = below.id
       ) SELECT id FROM below`,
    )
    .pluck()
    .all(JSON.stringify(rootIds))
  return detachWorkItemsOf(db, below, hook)
}

const SHARED_TABLES = ['zv_rows', 'widgets', 'zv_tables', 'nodes'] as const

/** Removes the local copy of a desk that is no longer shared with the user. Gives the number of rows removed. */
export function pruneSharedRows(db: Database, rootId: string, tables: readonly (typeof SHARED_TABLES)[number][], hook: DetachHook): number {
  if (!rootId) return 0
  return db.transaction(() => {
    const shared = db.prepare<[string], string>('SELECT id FROM nodes WHERE shared_root_id = ?').pluck().all(rootId)
    detachAndReviveWorkItemDescendants(db, shared, hook)
    let removed = 0
    for (const table of tables) {
      if (!SHARED_TABLES.includes(table)) continue
      const kinds = table === 'nodes' ? "AND kind != 'work_item'" : ''
      removed += db.prepare(`DELETE FROM ${table} WHERE shared_root_id = ? ${kinds}`).run(rootId).changes
    }
    return removed
  })()
}
