// Creates and changes work items. Nothing else writes an item's state, and its status always follows from it.

import { newId } from '../../shared/newId.ts'
import type { WorkItem } from '../../shared/records/workItem.ts'
import { WORK_ITEM_COLUMNS } from '../../shared/records/workItemColumns.ts'
import { normalizeAssigneeIds } from '../../shared/workItems/assignees.ts'
import { DAY_MS, parseDueValue, storedDue } from '../../shared/workItems/due.ts'
import { canonicalIntentClass, DEFAULT_INTENT_CLASS } from '../../shared/workItems/intents.ts'
import type { WorkItemDraft, WorkItemPatch } from '../../shared/workItems/items.ts'
import {
  CLOSURE_STATES,
  initialWorkItemState,
  isWorkItemState,
  MAX_GROUP_DEPTH,
  statusForWorkItemState,
  WORK_ITEM_SCHEMA_EPOCH,
} from '../../shared/workItems/states.ts'
import { emitAutomationEvent } from '../db/automation.ts'
import { notesBesideOthers } from '../db/besideOthers.ts'
import { type ColumnKind, toColumns } from '../db/columns.ts'
import { getDb } from '../db/database.ts'
import { emitObjectEvent, markReviewed } from '../db/events.ts'
import { listSubtree } from '../db/nodeRecords.ts'
import { isSyncApply } from '../db/origin.ts'
import { nodesTableAcceptsWorkItems } from '../db/schema/workItems.ts'
import { getActiveOrgId, getSelfAccountId, PERSONAL_ORG_ID } from '../db/session.ts'
import { inTransaction, sql, sqlValue, updateColumns } from '../db/statements.ts'
import { noteTagChange } from './capture/tags.ts'
import { postLoopClosure } from './notifications.ts'
import { getWorkItem, kindOfNode } from './reads.ts'
import { BY_STATE, IS_OPEN_WORK_ITEM } from './scope.ts'

/** Who writes: for the log, and since what the user does is no news to them. */
export interface WorkItemActor {
  kind: 'human' | 'agent' | 'system' | (string & {})
  agentRef?: string
  missionRef?: string
}

const REFUSALS = {
  WORK_ITEMS_NOT_MIGRATED: 'This device has not finished updating for Focus yet. Restart Ombrix and try again.',
  WORK_ITEM_ASSIGNEES_REFUSED: 'That is not a list of people to assign.',
  WORK_ITEM_PARENT_REFUSED: 'Nothing nests under a task in Focus.',
} as const

export class WorkItemWriteRefusedError extends Error {
  override name = 'WorkItemWriteRefusedError'
  readonly code: keyof typeof REFUSALS
  constructor(code: keyof typeof REFUSALS) {
    super(REFUSALS[code])
    this.code = code
  }
}

function logActor(operation: string, id: string, actor: WorkItemActor | undefined): void {
  if (!actor || actor.kind === 'human') return
  const agent = actor.agentRef ? ` agent=${actor.agentRef}` : ''
  const mission = actor.missionRef ? ` mission=${actor.missionRef}` : ''
  console.log(`[workItems] ${operation} ${id} by ${actor.kind}${agent}${mission}`)
}

type Attribute = (typeof WORK_ITEM_COLUMNS)[number]['attribute']
const kindOfColumn = (type: 'TEXT' | 'REAL' | 'INTEGER'): ColumnKind => (type === 'TEXT' ? 'text or none' : 'number or none')
const MANIFEST = Object.fromEntries(
  WORK_ITEM_COLUMNS.map(({ attribute, column, type }) => [attribute, [column, kindOfColumn(type)]]),
) as unknown as Record<Attribute, readonly [string, ColumnKind]>

/** Written by the store itself, or once and for all when the item is made. */
const NOT_PATCHABLE: readonly Attribute[] = [
  'workItemState',
  'originatorId',
  'recipientId',
  'sourceRef',
  'sourceType',
  'wiOrigin',
  'confidence',
  'schemaEpoch',
]
const PATCHABLE = {
  title: ['title', 'text'],
  notes: ['description', 'text'],
  sortOrder: ['sort_order', 'number'],
  ...(Object.fromEntries(Object.entries(MANIFEST).filter(([attribute]) => !NOT_PATCHABLE.includes(attribute as Attribute))) as Record<
    Exclude<Attribute, (typeof NOT_PATCHABLE)[number]>,
    readonly [string, ColumnKind]
  >),
} satisfies Record<string, readonly [string, ColumnKind]>

/** Throws `WorkItemWriteRefusedError`. A draft whose id exists already gives that item. */
export function createWorkItem(draft: WorkItemDraft, actor?: WorkItemActor): WorkItem {
  if (!nodesTableAcceptsWorkItems(getDb())) throw new WorkItemWriteRefusedError('WORK_ITEMS_NOT_MIGRATED')
  const assigneeIds = normalizeAssigneeIds(draft.assigneeIds)
  if (assigneeIds === false) throw new WorkItemWriteRefusedError('WORK_ITEM_ASSIGNEES_REFUSED')
  const orgId = getActiveOrgId()
  const originatorId = draft.originatorId ?? (orgId === PERSONAL_ORG_ID ? null : getSelfAccountId())
  const workItemState = initialWorkItemState(draft.approvalState, draft.state)
  const now = Date.now()
  const id = draft.id || newId()
  const item = inTransaction(() => {
    const existing = draft.id ? getWorkItem(id) : null
    if (existing) return existing
    const parentKind = draft.parentId ? kindOfNode(draft.parentId) : null
    if (parentKind === 'work_item') throw new WorkItemWriteRefusedError('WORK_ITEM_PARENT_REFUSED')
    const columns = {
      id,
      // A desk that went away meanwhile must not take the captured text with it.
      parent_id: parentKind ? draft.parentId : null,
      kind: 'work_item',
      title: String(draft.title ?? ''),
      description: String(draft.notes ?? ''),
      status: statusForWorkItemState(workItemState),
      created_at: now,
      updated_at: now,
      org_id: orgId,
      ...toColumns(MANIFEST, {
        ...draft,
        dueAt: storedDue(draft.dueAt),
        assigneeIds,
        originatorId,
        recipientId: draft.recipientId ?? originatorId,
        intentClass: canonicalIntentClass(draft.intentClass) ?? DEFAULT_INTENT_CLASS,
        approvalState: draft.approvalState ?? 'auto',
        wiOrigin: draft.wiOrigin ?? 'human',
        workItemState,
        schemaEpoch: WORK_ITEM_SCHEMA_EPOCH,
      }),
    }
    const names = Object.keys(columns)
    sql(`INSERT INTO nodes (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`).run(...Object.values(columns))
    noteTagChange(null, draft.tags)
    return getWorkItem(id)
  })
  if (!item) throw new Error('work_item creation failed post-insert')
  logActor('create', id, actor)
  return item
}

/** False for an unknown state and for anything that is no item of Focus. Any state may follow any other. */
export function setWorkItemState(id: string, state: unknown, actor?: WorkItemActor): boolean {
  if (!isWorkItemState(state)) return false
  const item = getWorkItem(id)
  if (!item) return false
  const status = statusForWorkItemState(state)
  const now = Date.now()
  updateColumns('nodes', id, {
    work_item_state: state,
    status,
    updated_at: now,
    // Reopened items would otherwise still say why they once faded.
    reason_code: item.reasonCode === 'decayed' ? null : item.reasonCode,
    completed_at: status === 'done' ? (item.completedAt ?? now) : null,
  })
  logActor(`setState:${state}`, id, actor)
  if (status === 'done' && item.status !== 'done' && !isSyncApply()) {
    // A step of a desk and a captured To Do are tasks like any other: what waits for their end is told. News that was read is none.
    if (item.kind === 'task' || state === 'completed') emitAutomationEvent({ name: 'task-completed', nodeId: id })
    const title = item.title || 'Untitled task'
    const what = { objectId: id, deskId: item.parentId, changeSummary: `Completed "${title}"` }
    const isUser = !actor || actor.kind === 'human'
    emitObjectEvent({ eventType: 'WorkItemCompleted', category: isUser ? 'user' : 'system', ...what })
    // What the user has closed elsewhere is no news on its desk.
    if (isUser) markReviewed(id)
  }
  if (CLOSURE_STATES.includes(state)) {
    try {
      postLoopClosure(item, state)
    } catch (error) {
      console.error('[workItems] the notice of a closed item failed:', error)
    }
  }
  return true
}

/** The changed item, or null when the change is refused as a whole. `began`: the notes from which the new ones were written, if known. */
export function updateWorkItemFields(id: string, patch: WorkItemPatch, actor?: WorkItemActor, began?: string): WorkItem | null {
  const written = inTransaction(() => {
    const item = getWorkItem(id)
    if (!item) return false
    const columns = item.kind === 'task' ? taskColumns(patch) : itemColumns(id, patch)
    if (!columns) return false
    if (typeof columns.description === 'string') columns.description = notesBesideOthers(columns.description, item.description, began)
    // Its place in a list says nothing new of an item. By its age it is put in order, and Undo has to bring that order back.
    const isOnlyMoved = Object.keys(columns).every((name) => name === 'sort_order' || name === 'group_id')
    if (Object.keys(columns).length) updateColumns('nodes', id, isOnlyMoved ? columns : { ...columns, updated_at: Date.now() })
    if ('tags' in columns) noteTagChange(item.tags, patch.tags)
    return true
  })
  if (!written) return null
  logActor('updateFields', id, actor)
  return getWorkItem(id)
}

export const reclassifyWorkItem = (id: string, intentClass: string, actor?: WorkItemActor): WorkItem | null =>
  updateWorkItemFields(id, { intentClass }, actor)

type Columns = Record<string, string | number | null>

function itemColumns(id: string, patch: WorkItemPatch): Columns | null {
  const fields = { ...patch, ...(patch.notes === null && { notes: '' }) }
  if (fields.dueAt) fields.dueAt = storedDue(fields.dueAt)
  if (fields.intentClass !== undefined) {
    fields.intentClass = canonicalIntentClass(fields.intentClass)
    if (!fields.intentClass) return null
  }
  if (fields.assigneeIds !== undefined) {
    const assigneeIds = normalizeAssigneeIds(fields.assigneeIds)
    if (assigneeIds === false) return null
    fields.assigneeIds = assigneeIds
  }
  if (fields.groupId && !mayJoinGroup(id, fields.groupId)) return null
  return toColumns(PATCHABLE, fields)
}

/** Focus tasks are desk tasks: they keep their due time as a number, and take few fields from here. */
function taskColumns(patch: WorkItemPatch): Columns | null {
  const columns: Columns = {}
  for (const [key, value] of Object.entries(patch)) {
    if (value === undefined) continue
    if (key === 'title' && typeof value === 'string' && value.trim()) columns.title = value.trim()
    else if (key === 'notes' && (value === null || typeof value === 'string')) columns.description = value ?? ''
    else if (key === 'dueAt' && (value === null || (typeof value === 'string' && parseDueValue(value))))
      columns.due_date = parseDueValue(value)?.ms ?? null
    else if (key === 'intentClass' && canonicalIntentClass(value)) columns.intent_class = canonicalIntentClass(value)
    else if (key === 'assigneeIds') {
      const assigneeIds = normalizeAssigneeIds(value)
      if (assigneeIds === false) return null
      columns.assignee_ids = assigneeIds
    } else return null
  }
  return Object.keys(columns).length ? columns : null
}

/** Groups hold three levels at most, the item's own members counted, and never close into a circle. */
function mayJoinGroup(id: string, leaderId: string): boolean {
  if (kindOfNode(leaderId) !== 'work_item') return false
  const leaderOf = sqlValue<[string], string | null>('SELECT group_id FROM nodes WHERE id = ?')
  const above = new Set([id])
  for (let leader: string | null = leaderId; leader; leader = leaderOf.get(leader) ?? null) {
    if (above.has(leader) || above.size >= MAX_GROUP_DEPTH) return false
    above.add(leader)
  }
  let height = 1
  for (let level = listMembers([id]); level.length && height < MAX_GROUP_DEPTH; height++) level = listMembers(level)
  return above.size - 1 + height <= MAX_GROUP_DEPTH
}

const listMembers = (leaders: readonly string[]): string[] =>
  sqlValue<[string], string>("SELECT id FROM nodes WHERE kind = 'work_item' AND group_id IN (SELECT value FROM json_each(?))").all(
    JSON.stringify(leaders),
  )

// ── what only this device keeps ──────────────────────────────────────────────
const KEEP_LOCAL = (column: 'snooze_until' | 'read_at' | 'detached_from_id') =>
  `INSERT INTO wi_local (item_id, ${column}) VALUES (?, ?) ON CONFLICT (item_id) DO UPDATE SET ${column} = excluded.${column}`

/** Out of every queue until then; null wakes it. What belongs to it goes along, unless it was put to sleep by itself. */
export function snoozeWorkItem(id: string, until: number | null): void {
  const now = Date.now()
  const timeOf = sqlValue<[string], number | null>('SELECT snooze_until FROM wi_local WHERE item_id = ?')
  const wakesAt = (item: string) => Math.max(now, timeOf.get(item) ?? 0)
  inTransaction(() => {
    const before = wakesAt(id)
    for (const item of listWithSteps(id)) if (wakesAt(item) === before) sql(KEEP_LOCAL('snooze_until')).run(item, until)
  })
}

/** The steps of a task stand below it, the members of a group name it. */
function listWithSteps(id: string): Set<string> {
  const found = new Set([id])
  for (let level = [id]; level.length; ) {
    const next = [...level.flatMap((item) => listSubtree(item)), ...listMembers(level)]
    level = next.filter((item) => !found.has(item))
    for (const item of level) found.add(item)
  }
  return found
}

export function markWorkItemRead(id: string): void {
  sql(KEEP_LOCAL('read_at')).run(id, Date.now())
}
export function clearWorkItemDetached(id: string): void {
  sql(KEEP_LOCAL('detached_from_id')).run(id, null)
}

const LOOSE_THOUGHT_DECAY_DAYS = 14

/** Its place in a list was changed since: the item is no younger for that, but nobody has forgotten it. */
const WAS_MOVED_SINCE = `EXISTS (SELECT 1 FROM sync_edits WHERE type = 'node' AND id = nodes.id
  AND max(coalesce(times ->> '$.sort_order', 0), coalesce(times ->> '$.group_id', 0)) >= ?)`

/** What was only to be remembered fades two weeks after its last change, after its day, or after its snooze has ended. */
export function decayLooseThoughts(now = Date.now()): number {
  const before = now - LOOSE_THOUGHT_DECAY_DAYS * DAY_MS
  return sql(
    `UPDATE nodes ${BY_STATE} SET work_item_state = 'dismissed', status = 'parked', reason_code = 'decayed', updated_at = ?
     WHERE ${IS_OPEN_WORK_ITEM} AND intent_class = 'to_remember' AND trashed_at IS NULL AND updated_at < ?
       AND (due_at IS NULL OR due_at < ?) AND NOT EXISTS (SELECT 1 FROM wi_local WHERE item_id = nodes.id AND snooze_until >= ?) AND NOT ${WAS_MOVED_SINCE}`,
  ).run(now, before, new Date(before).toISOString(), before, before).changes
}
