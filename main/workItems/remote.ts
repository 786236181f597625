// Work items as other devices send them. Only rows of work items are ever written: an id may name a desk here.
import { isObject, PERSONAL_ORG_ID } from '../../shared/records/common.ts'
import { WORK_ITEM_COLUMNS } from '../../shared/records/workItemColumns.ts'
import { normalizeAssigneeIds } from '../../shared/workItems/assignees.ts'
import { canonicalIntentClass } from '../../shared/workItems/intents.ts'
import { statusForWorkItemState, WORK_ITEM_SCHEMA_EPOCH } from '../../shared/workItems/states.ts'
import type { RemoteVerdict, WorkItemSyncEvent } from '../../shared/workItems/sync.ts'
import { asSyncApply } from '../db/origin.ts'
import { sql, updateColumns } from '../db/statements.ts'
import { forgetTags } from './capture/tags.ts'
import { kindOfNode } from './reads.ts'

type Stored = string | number | null
type Column = (typeof WORK_ITEM_COLUMNS)[number]['column']

/** Every value that comes from elsewhere goes through here on its way to its column. */
export function wireColumnValue(column: Column, value: unknown): Stored {
  if (column === 'assignee_ids') return normalizeAssigneeIds(value) || null
  return typeof value === 'string' || (typeof value === 'number' && Number.isFinite(value)) ? value : null
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '')

/** The given one wins over this device's columns, as far as it names them. */
export function applyRemoteWorkItemSnapshot(snapshot: Record<string, unknown>, orgId: string | null): RemoteVerdict {
  const id = typeof snapshot.id === 'number' ? String(snapshot.id) : text(snapshot.id)
  if (!id) return 'not-work-item'
  const kind = kindOfNode(id)
  if (kind && kind !== 'work_item') return 'not-work-item'
  const given = WORK_ITEM_COLUMNS.filter(({ attribute }) => !kind || (attribute in snapshot && snapshot[attribute] !== undefined))
  const columns: Record<string, Stored> = Object.fromEntries(
    given.map(({ column, attribute }) => [column, wireColumnValue(column, snapshot[attribute])]),
  )
  if (kind) {
    if (typeof snapshot.title === 'string') columns.title = snapshot.title
    if (Object.keys(columns).length) updateColumns('nodes', id, columns)
    return normalizeAppliedWorkItem(id)
  }
  const now = Date.now()
  const made = {
    id,
    // Its desk may not be on this device: a teammate's own, or one that is still on its way.
    parent_id: kindOfNode(text(snapshot.parentId)) ? text(snapshot.parentId) : null,
    kind: 'work_item',
    title: text(snapshot.title),
    description: text(snapshot.description),
    created_at: now,
    updated_at: now,
    org_id: orgId || PERSONAL_ORG_ID,
    // An arrival is not sent back.
    needs_sync: 0,
    ...columns,
  }
  const names = Object.keys(made)
  sql(`INSERT INTO nodes (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`).run(...Object.values(made))
  return normalizeAppliedWorkItem(id)
}

export function applyRemoteWorkItemAttr(id: string, attribute: string, value: unknown): RemoteVerdict {
  if (kindOfNode(id) !== 'work_item') return 'not-work-item'
  const entry = WORK_ITEM_COLUMNS.find((known) => known.attribute === attribute)
  if (entry) updateColumns('nodes', id, { [entry.column]: wireColumnValue(entry.column, value) })
  else if (attribute === 'title' || attribute === 'description') updateColumns('nodes', id, { [attribute]: text(value) })
  return normalizeAppliedWorkItem(id)
}

export function applyRemoteWorkItemTrash(id: string, trashed: boolean): void {
  sql("UPDATE nodes SET trashed_at = ? WHERE id = ? AND kind = 'work_item'").run(trashed ? Date.now() : null, id)
}

/**
 * Puts right what follows from the arrived values: fields travel one by one, so a state may come without its status. A row from a newer
 * version stays untouched until this one is updated.
 */
export function normalizeAppliedWorkItem(id: string): RemoteVerdict {
  forgetTags()
  const row = sql<[string], { kind: string; epoch: number | null; state: string | null; intent: string | null; parent: string | null }>(
    `SELECT kind, schema_epoch AS epoch, work_item_state AS state, intent_class AS intent, parent_id AS parent FROM nodes WHERE id = ?`,
  ).get(id)
  if (row?.kind !== 'work_item') return 'not-work-item'
  if ((row.epoch ?? 0) > WORK_ITEM_SCHEMA_EPOCH) return 'parked-epoch'
  updateColumns('nodes', id, {
    status: statusForWorkItemState(row.state),
    intent_class: canonicalIntentClass(row.intent) ?? row.intent,
    parent_id: row.parent && kindOfNode(row.parent) === 'work_item' ? null : row.parent,
  })
  return 'applied'
}

/** One event of the live edit stream, written so that it is not pushed back. */
export function applyWorkItemSyncEvent(event: unknown): RemoteVerdict {
  if (!isSyncEvent(event)) return 'not-work-item'
  return asSyncApply(() => {
    if (event.type === 'create') return applyRemoteWorkItemSnapshot(event.snapshot, event.orgId)
    if (event.type === 'attr') return applyRemoteWorkItemAttr(event.id, event.attr, event.value)
    applyRemoteWorkItemTrash(event.id, event.trashed)
    return 'applied'
  })
}

function isSyncEvent(event: unknown): event is WorkItemSyncEvent {
  if (!isObject(event)) return false
  if (event.type === 'create') return isObject(event.snapshot)
  if (typeof event.id !== 'string') return false
  return event.type === 'trash' || (event.type === 'attr' && typeof event.attr === 'string')
}
