// The node tree: rooms and folders, desks, focus tasks and, as leaves, work items. Trash and purge stand in trash.ts.

import { newId } from '../../shared/newId.ts'
import type { Node, NodeDraft, NodePatch, StaleDesk } from '../../shared/records/node.ts'
import { NODE_STATUSES } from '../../shared/records/node.ts'
import { emitAutomationEvent } from './automation.ts'
import { notesBesideOthers } from './besideOthers.ts'
import { type ColumnShape, toColumns } from './columns.ts'
import { getDb } from './database.ts'
import { getNode, listSubtree, selectNodes } from './nodeRecords.ts'
import { isSyncApply } from './origin.ts'
import { SHOWS_RECORD } from './schema/core.ts'
import { nodesTableAcceptsWorkItems } from './schema/workItems.ts'
import { getActiveOrgId, PERSONAL_ORG_ID } from './session.ts'
import { inTransaction, sql, sqlLists, sqlValue, updateColumns } from './statements.ts'
import { purgeOncePerSession } from './trash.ts'

export { getNode, mapNodeRow, rowToNode, selectNodes } from './nodeRecords.ts'

const DAY = 86_400_000

export class WorkItemParentRefusedError extends Error {
  override name = 'WorkItemParentRefusedError'
  constructor() {
    super('Nothing can be placed under a task in Focus.')
  }
}
export class WorkItemCreationRefusedError extends Error {
  override name = 'WorkItemCreationRefusedError'
  constructor() {
    super('WORK_ITEMS_NOT_MIGRATED')
  }
}

/** Folders, desks and focus tasks of the active organisation, archived ones included. A desk is as new as the newest work on it. */
export function listNodes(): Node[] {
  purgeOncePerSession()
  const nodes = selectNodes(
    "org_id = ? AND kind IN ('folder', 'task', 'task-item') AND trashed_at IS NULL ORDER BY sort_order, created_at",
    getActiveOrgId(),
  )
  const worked = new Map(sqlLists<[], [string, number]>('SELECT task_id, max(updated_at) FROM widgets GROUP BY task_id').all())
  return nodes.map((node) => ({ ...node, updatedAt: Math.max(node.updatedAt, worked.get(node.id) ?? 0) }))
}

const within = (value: unknown, fallback: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(5, Math.max(1, Math.round(value))) : fallback

export function createNode(draft: NodeDraft): Node {
  return inTransaction(() => {
    const id = draft.id || newId()
    const existing = draft.id ? getNode(id) : null
    if (existing) return existing
    if (draft.kind === 'work_item' && !nodesTableAcceptsWorkItems(getDb())) throw new WorkItemCreationRefusedError()
    const parentId = draft.parentId || null
    if (parentId) requireParent(parentId)
    const now = Date.now()
    sql(`INSERT INTO nodes (id, parent_id, kind, title, description, priority, interest, importance, sort_order, created_at, updated_at,
      due_date, estimate_minutes, is_plan, shared_from_handle, org_id) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`).run(
      id,
      parentId,
      draft.kind,
      draft.title ?? '',
      draft.description ?? '',
      within(draft.priority, 3),
      within(draft.interest, 3),
      within(draft.importance, 3),
      nextSortOrder(parentId),
      now,
      now,
      draft.dueDate ?? null,
      draft.estimateMinutes ?? null,
      Number(draft.isPlan === true),
      draft.sharedFromHandle ?? null,
      getActiveOrgId(),
    )
    return getNode(id) as Node
  })
}

function nextSortOrder(parentId: string | null): number {
  return (sqlValue<[string | null], number | null>('SELECT max(sort_order) FROM nodes WHERE parent_id IS ?').get(parentId) ?? -1) + 1
}

/** Throws a sentence unless something may be put under this node. */
function requireParent(id: string): void {
  const kind = sqlValue<[string], string>('SELECT kind FROM nodes WHERE id = ?').get(id)
  if (!kind) throw new Error('The place for this no longer exists.')
  if (kind === 'work_item') throw new WorkItemParentRefusedError()
}

const PATCHABLE = {
  title: ['title', 'text'],
  description: ['description', 'text'],
  status: ['status', 'text'],
  priority: ['priority', 'number'],
  interest: ['interest', 'number'],
  importance: ['importance', 'number'],
  sortOrder: ['sort_order', 'number'],
  archived: ['archived', 'flag'],
  estimateMinutes: ['estimate_minutes', 'number or none'],
  extensionsMinutes: ['extensions_minutes', 'number'],
  dueDate: ['due_date', 'number or none'],
  planStart: ['plan_start', 'number or none'],
  isMilestone: ['is_milestone', 'flag'],
  progressPct: ['progress_pct', 'number'],
  mustStart: ['must_start', 'number or none'],
  deadline: ['deadline', 'number or none'],
  cost: ['cost', 'number or none'],
  isPlan: ['is_plan', 'flag'],
  resumeMarkdown: ['resume_markdown', 'text or none'],
  resumeUpdatedAt: ['resume_updated_at', 'number or none'],
  sharedFromHandle: ['shared_from_handle', 'text or none'],
  plannedStartAt: ['planned_start_at', 'number or none'],
  assignee: ['assignee', 'text or none'],
  dependsOn: ['depends_on', 'text or none'],
  lagDays: ['lag_days', 'number or none'],
  attachmentsJson: ['attachments_json', 'text or none'],
} as const satisfies ColumnShape<Exclude<keyof NodePatch, 'parentId'>>

/** Null for an unknown node, and when the new parent is the node itself or lies below it. */
/** `began`: the notes from which the new ones were written, if that is known. */
export function updateNode(id: string, patch: NodePatch, began?: string): Node | null {
  const completed = { now: false }
  const node = inTransaction(() => {
    const before = getNode(id)
    if (!before) return null
    const columns = toColumns(PATCHABLE, patch)
    if (typeof columns.description === 'string') columns.description = notesBesideOthers(columns.description, before.description, began)
    for (const rank of ['priority', 'interest', 'importance'] as const) if (rank in columns) columns[rank] = within(columns[rank], 3)
    if ('status' in columns) {
      if (before.kind === 'work_item') throw new Error('work_item status is derived from work_item_state — use workItems.setState')
      if (!NODE_STATUSES.some((status) => status === columns.status)) throw new Error(`There is no status "${columns.status}".`)
      if (columns.status !== before.status) {
        const now = Date.now()
        columns.completed_at = columns.status === 'done' ? now : null
        if (columns.status === 'in_progress') columns.started_at = now
        completed.now = before.kind === 'task' && columns.status === 'done'
      }
      // A focus task closed in Focus would otherwise stay closed there for good.
      if (before.kind === 'task') columns.work_item_state = null
    }
    if (patch.parentId !== undefined && (patch.parentId || null) !== before.parentId) {
      const parentId = patch.parentId || null
      if (!mayMove(id, parentId)) return null
      columns.parent_id = parentId
      if (before.kind !== 'work_item') columns.sort_order ??= nextSortOrder(parentId)
    }
    if (Object.keys(columns).length) updateColumns('nodes', id, { ...columns, updated_at: Date.now() })
    return getNode(id)
  })
  if (node && completed.now && !isSyncApply()) emitAutomationEvent({ name: 'task-completed', nodeId: id })
  return node
}

function mayMove(id: string, parentId: string | null): boolean {
  if (!parentId) return true
  requireParent(parentId)
  return !listSubtree(id).includes(parentId)
}

/** Places the node before the given sibling, or last; a work item keeps its place in Focus. Null as in `updateNode`. */
export function moveNode(id: string, parentId: string | null, beforeId: string | null): Node | null {
  return inTransaction(() => {
    const node = getNode(id)
    if (!node || !mayMove(id, parentId || null)) return null
    updateColumns('nodes', id, { parent_id: parentId || null, updated_at: Date.now() })
    // Only a drag in Focus gives work items an order: numbered here, they would stand before all that is due.
    if (node.kind === 'work_item') return getNode(id)
    const siblings = sql<[string | null, string, string], { id: string; sortOrder: number }>(
      `SELECT id, sort_order AS sortOrder FROM nodes WHERE parent_id IS ? AND org_id = ? AND id != ?
       AND kind != 'work_item' ORDER BY sort_order, created_at`,
    ).all(parentId || null, node.orgId, id)
    const at = siblings.findIndex((sibling) => sibling.id === beforeId)
    siblings.splice(at < 0 ? siblings.length : at, 0, { id, sortOrder: -1 })
    const place = sql('UPDATE nodes SET sort_order = ? WHERE id = ?')
    siblings.forEach((sibling, position) => {
      if (sibling.sortOrder !== position) place.run(position, sibling.id)
    })
    return getNode(id)
  })
}

const SHARED_CONTAINER_ID = 'shared-with-me'
/** Moves the subtree with its widgets, and the tables and documents that they show; all are sent anew there. Gives the moved ids. */
export function moveNodeToOrg(id: string, orgId: string, teamId: string | null): string[] {
  // What others share stays with the person, and its folder has one id on all devices.
  if (!orgId || id === SHARED_CONTAINER_ID) return []
  return inTransaction(() => {
    const ids = listSubtree(id)
    if (!ids.length) return []
    const nodes = JSON.stringify(ids)
    const inNodes = 'IN (SELECT value FROM json_each(?))'
    const tables = JSON.stringify(tablesOfDesks(nodes))
    const documents = JSON.stringify(documentsOnlyOn(nodes))
    sql(`UPDATE nodes SET org_id = ?, team_id = ?, needs_sync = 1, sync_rev = 0 WHERE id ${inNodes}`).run(orgId, teamId, nodes)
    sql(`UPDATE documents SET org_id = ?, team_id = ?, needs_sync = 1, sync_rev = 0 WHERE id ${inNodes}`).run(orgId, teamId, documents)
    // Where it was filed is a folder of the one that it leaves.
    sql(`UPDATE zv_files SET org_id = ?, team_id = ?, parent_id = NULL, needs_sync = 1, sync_rev = 0 WHERE doc_id ${inNodes}`).run(
      orgId,
      teamId,
      documents,
    )
    // A parent left behind in the other organisation would hide the node there and here.
    sql('UPDATE nodes SET parent_id = NULL WHERE id = ? AND parent_id IN (SELECT id FROM nodes WHERE org_id != ?)').run(id, orgId)
    sql(`UPDATE widgets SET needs_sync = 1, sync_rev = 0 WHERE task_id ${inNodes}`).run(nodes)
    sql(`UPDATE zv_tables SET org_id = ?, team_id = ?, needs_sync = 1, sync_rev = 0 WHERE id ${inNodes}`).run(orgId, teamId, tables)
    sql(`UPDATE zv_rows SET needs_sync = 1, sync_rev = 0 WHERE table_id ${inNodes}`).run(tables)
    return ids
  })
}

/**
 * The tables that belong to the desks (a list as JSON). One that was made on another desk stays with that desk, and one that was taken off
 * these since, and may stand on a private one, is nobody else's business.
 */
const tablesOfDesks = (desks: string): string[] =>
  sqlValue<[{ desks: string }], string>(
    `SELECT t.id FROM zv_tables t WHERE t.task_id IN (SELECT value FROM json_each(@desks)) AND (
       NOT EXISTS (SELECT 1 FROM widgets w WHERE w.${SHOWS_RECORD} AND w.content = t.id)
       OR EXISTS (SELECT 1 FROM widgets w WHERE w.task_id IN (SELECT value FROM json_each(@desks)) AND w.trashed_at IS NULL AND instr(w.content, t.id)))
     UNION SELECT t.id FROM widgets w JOIN zv_tables t ON t.id = w.content
     WHERE w.task_id IN (SELECT value FROM json_each(@desks)) AND w.kind = 'table' AND t.task_id IS NULL`,
  ).all({ desks })

/** The documents that belong to whom the desks (a list as JSON) belong, and stand nowhere else. Of what others wrote there none is taken. */
const documentsOnlyOn = (desks: string): string[] =>
  sqlValue<[{ desks: string }], string>(
    `SELECT d.id FROM widgets w JOIN nodes n ON n.id = w.task_id JOIN documents d ON d.id = w.content AND d.org_id = n.org_id
     WHERE w.${SHOWS_RECORD} AND w.trashed_at IS NULL AND w.shared_root_id IS NULL AND d.trashed_at IS NULL
       AND w.task_id IN (SELECT value FROM json_each(@desks)) AND NOT EXISTS (
         SELECT 1 FROM widgets other WHERE other.content = d.id AND other.trashed_at IS NULL
           AND other.task_id NOT IN (SELECT value FROM json_each(@desks)))`,
  ).all({ desks })

/** The folder under which desks shared by others appear. */
export function ensureSharedContainer(): string {
  const title = 'Shared with me'
  return inTransaction(() => {
    const found = sqlValue<[string, string], string>(
      `SELECT id FROM nodes WHERE parent_id IS NULL AND kind = 'folder' AND title = ? AND org_id = ? AND trashed_at IS NULL ORDER BY created_at LIMIT 1`,
    ).get(title, PERSONAL_ORG_ID)
    if (found) return found
    // The same id on every device, or there would be one folder of each.
    const id = getNode(SHARED_CONTAINER_ID) ? newId() : SHARED_CONTAINER_ID
    const now = Date.now()
    sql(`INSERT INTO nodes (id, kind, title, sort_order, created_at, updated_at, org_id) VALUES (?, 'folder', ?, ?, ?, ?, ?)`).run(
      id,
      title,
      nextSortOrder(null),
      now,
      now,
      PERSONAL_ORG_ID,
    )
    return id
  })
}

/** Desks on which nothing happened for so many days, the quietest first. */
export function staleDesks(thresholdDays = 7, now = Date.now()): StaleDesk[] {
  return sql<[string, number], { id: string; title: string; last: number }>(
    `SELECT id, title, last FROM (
       SELECT id, title, max(updated_at,
         coalesce((SELECT max(updated_at) FROM widgets WHERE task_id = desk.id), 0),
         coalesce((SELECT max(ts) FROM activity_log WHERE task_id = desk.id), 0)) AS last
       FROM nodes desk
       WHERE org_id = ? AND kind = 'task' AND trashed_at IS NULL AND archived = 0 AND status NOT IN ('done', 'parked')
         AND NOT EXISTS (SELECT 1 FROM nodes parent WHERE parent.id = desk.parent_id AND parent.kind = 'task')
     ) WHERE last < ? ORDER BY last`,
  )
    .all(getActiveOrgId(), now - thresholdDays * DAY)
    .map(({ id, title, last }) => ({
      id,
      title: title || 'Untitled desk',
      lastActivityMs: last,
      daysQuiet: Math.floor((now - last) / DAY),
    }))
}
