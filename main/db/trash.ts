// Deleting is moving to the trash. Seven days later a node is purged; the user can do that at once.
import type { PermanentDelete, TrashedNode } from '../../shared/records/node.ts'
import { getDb } from './database.ts'
import { getNode, listSubtree } from './nodeRecords.ts'
import { getActiveOrgId } from './session.ts'
import type { Database } from './sqliteFile.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'
import { PURGE_WINDOW_MS, trashLimit } from './trashLimit.ts'
import { detachWorkItemsOf, keepOpenTasks, workItemDetachHook } from './workItemDetach.ts'

export class WorkItemDeleteRefusedError extends Error {
  override name = 'WorkItemDeleteRefusedError'
  constructor() {
    super('Tasks in Focus are dismissed or reclassified, never deleted directly.')
  }
}

const IN_LIST = 'IN (SELECT value FROM json_each(?))'

function requireDeletable(node: { id: string; kind: string; sharedRootId: string | null }): void {
  if (node.kind === 'work_item') throw new WorkItemDeleteRefusedError()
  if (node.sharedRootId === node.id) throw new Error('This desk is shared — leave the share or archive it for yourself instead.')
}

/** Gives the trashed ids: the node and what was live below it. */
export function trashNode(id: string): string[] {
  return inTransaction(() => {
    const node = getNode(id)
    if (!node || node.trashedAt !== null) return []
    requireDeletable(node)
    const ids = listSubtree(id, true)
    sql(`UPDATE nodes SET trashed_at = ? WHERE id ${IN_LIST}`).run(Date.now(), JSON.stringify(ids))
    return ids
  })
}

/** Exactly these, so that undoing a delete brings back what it took and nothing more. */
export function restoreNodes(ids: readonly string[]): void {
  sql(`UPDATE nodes SET trashed_at = NULL WHERE trashed_at IS NOT NULL AND id ${IN_LIST}`).run(JSON.stringify(ids))
}

export function listTrash(): TrashedNode[] {
  return sql<[string], Omit<TrashedNode, 'purgeAt'>>(
    `SELECT id, kind, title, trashed_at AS trashedAt FROM nodes
     WHERE trashed_at IS NOT NULL AND org_id = ? AND kind != 'work_item'
       AND NOT EXISTS (SELECT 1 FROM nodes parent WHERE parent.id = nodes.parent_id AND parent.trashed_at IS NOT NULL)
     ORDER BY trashed_at DESC, id`,
  )
    .all(getActiveOrgId())
    .map((node) => ({ ...node, purgeAt: node.trashedAt + PURGE_WINDOW_MS }))
}

/** The root and every trashed node below it, the root first. */
export function restoreTree(rootId: string): string[] {
  return inTransaction(() => {
    const trashed = sqlValue<[string], string>('SELECT id FROM nodes WHERE trashed_at IS NOT NULL AND id = ?')
    if (!trashed.get(rootId)) return []
    const children = sqlValue<[string], string>(
      'SELECT id FROM nodes WHERE parent_id = ? AND trashed_at IS NOT NULL ORDER BY sort_order, created_at',
    )
    const ids: string[] = []
    const seen = new Set<string>()
    const visit = (id: string): void => {
      if (seen.has(id)) return
      seen.add(id)
      ids.push(id)
      children.all(id).forEach(visit)
    }
    visit(rootId)
    sql(`UPDATE nodes SET trashed_at = NULL, updated_at = ? WHERE id ${IN_LIST}`).run(Date.now(), JSON.stringify(ids))
    return ids
  })
}

// ── for good ─────────────────────────────────────────────────────────────────

/** Widgets go first: their tombstones say to which organisation they belonged by way of their desk. */
export function deleteNodes(db: Database, ids: readonly string[]): string[] {
  const list = JSON.stringify(ids)
  const widgetIds = db.prepare<[string], string>(`SELECT id FROM widgets WHERE task_id ${IN_LIST}`).pluck().all(list)
  db.prepare(`DELETE FROM widgets WHERE task_id ${IN_LIST}`).run(list)
  db.prepare(`DELETE FROM time_blocks WHERE task_id ${IN_LIST}`).run(list)
  // Tables without a foreign key. What wires wrote is the desk's own text.
  for (const [table, column] of [
    ['wire_runs', 'task_id'],
    ['focus_clusters', 'task_id'],
    ['desk_layouts', 'desk_id'],
    ['zv_node_relations', 'node_a'],
    ['zv_node_relations', 'node_b'],
  ] as const)
    db.prepare(`DELETE FROM ${table} WHERE ${column} ${IN_LIST}`).run(list)
  const remove = db.prepare('DELETE FROM nodes WHERE id = ?')
  for (const id of [...ids].reverse()) remove.run(id)
  return widgetIds
}

/** Removes what has been in the trash for longer; work items on it stay and go to Focus. Gives the number of nodes removed. */
export function purgeTrashedNodes(before = trashLimit()): number {
  return inTransaction(() => {
    const db = getDb()
    const expired = () => sqlValue<[number], string>("SELECT id FROM nodes WHERE trashed_at < ? AND kind != 'work_item'").all(before)
    const all = expired()
    if (!all.length) return 0
    keepOpenTasks(db, all)
    const revived = detachWorkItemsOf(db, all, workItemDetachHook(db))
    const ids = expired()
    deleteNodes(db, ids)
    if (revived) console.log(`[purgeTrashedNodes] revived ${revived} work item(s) at purge (detached)`)
    return ids.length
  })
}

let purged = false
/** With the first listing of the tree in this run. */
export function purgeOncePerSession(): void {
  if (purged) return
  purged = true
  try {
    purgeTrashedNodes()
  } catch (error) {
    console.error('[purgeTrashedNodes] failed:', error)
  }
}

/** A desk that was restored by itself, or made on another device meanwhile, is in use and not part of what is in the trash. */
function keepLive(below: readonly string[]): void {
  const list = JSON.stringify(below)
  sql(
    `UPDATE nodes SET parent_id = NULL, updated_at = ? WHERE trashed_at IS NULL AND kind != 'work_item' AND id ${IN_LIST}
     AND parent_id IN (SELECT id FROM nodes WHERE trashed_at IS NOT NULL AND id ${IN_LIST})`,
  ).run(Date.now(), list, list)
}

export function deletePermanent(id: string): PermanentDelete {
  return inTransaction(() => {
    const node = getNode(id)
    const nothing = { memoryRows: 0, chunkRows: 0, ledgerRows: 0, reviewPoints: 0 }
    if (!node) return { purgedNodes: 0, revived: 0, memory: nothing, nodeIds: [], widgetIds: [] }
    requireDeletable(node)
    const db = getDb()
    if (node.trashedAt !== null) keepLive(listSubtree(id))
    // Work items leave the tree first, so that what is then left below the node is what goes.
    const below = listSubtree(id)
    keepOpenTasks(db, below)
    const revived = detachWorkItemsOf(db, below, workItemDetachHook(db))
    const nodeIds = listSubtree(id)
    const widgetIds = deleteNodes(db, nodeIds)
    const memory = purgeMemoryForSubjects(db, { nodeIds, widgetIds })
    const reviewPoints = sql(`DELETE FROM review_points WHERE object_id ${IN_LIST}`).run(JSON.stringify([...nodeIds, ...widgetIds])).changes
    console.log(
      `[purge] ${nodeIds.length} node(s), ${widgetIds.length} widget(s), ${memory.memoryRows} memories; ${revived} work item(s) revived`,
    )
    return { purgedNodes: nodeIds.length, revived, memory: { ...memory, reviewPoints }, nodeIds, widgetIds }
  })
}

/** What was learned from objects that the user deleted for good goes with them. */
export function purgeMemoryForSubjects(
  db: Database,
  { nodeIds, widgetIds }: { nodeIds: readonly string[]; widgetIds: readonly string[] },
): { memoryRows: number; chunkRows: number; ledgerRows: number } {
  const gone = new Set([...nodeIds, ...widgetIds])
  const all = JSON.stringify([...gone])
  const nodes = JSON.stringify(nodeIds)
  const count = (statement: string, ...args: string[]): number => {
    try {
      return db.prepare(statement).run(...args).changes
    } catch (error) {
      if (error instanceof Error && error.message.includes('no such table')) return 0
      throw error
    }
  }
  // References have the form `kind:id`.
  const named = db
    .prepare<[], { id: string; ref: string }>("SELECT id, source_ref AS ref FROM zv_memory WHERE source_ref LIKE '%:%'")
    .all()
    .filter(({ ref }) => gone.has(ref.slice(ref.lastIndexOf(':') + 1)))
  return {
    memoryRows: count(
      `DELETE FROM zv_memory WHERE subject ${IN_LIST} OR source_ref ${IN_LIST} OR id ${IN_LIST}`,
      nodes,
      all,
      JSON.stringify(named.map(({ id }) => id)),
    ),
    chunkRows: count(`DELETE FROM zv_chunks WHERE room_id ${IN_LIST} OR source_id ${IN_LIST}`, nodes, all),
    ledgerRows: count(`DELETE FROM zv_chunk_ledger WHERE source_id ${IN_LIST}`, all),
  }
}
