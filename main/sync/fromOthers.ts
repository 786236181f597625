// What other people may set in the rows that they share with this person, on a desk or in an organisation. Their words are taken as they
// come; where a row belongs, with what it is tied, and how long it has been in the trash is never theirs to say alone.
import { PERSONAL_ORG_ID } from '../../shared/records/common.ts'
import type { RowValues, StoredValue, SyncItem, SyncItemType } from '../../shared/sync/items.ts'
import { fromWidgetFileRef } from '../../shared/widgetFiles.ts'
import { isPlacedByPerson } from './ownPlacings.ts'
import type { Row } from './rows.ts'
import { deskScope, groupForOthers, groupWithin, type Scope, scopeOfRow } from './scopes.ts'

interface Columns {
  /** Also by a single edit that runs ahead of its row. */
  edited: readonly string[]
  /** On a shared desk each person has their own: they are neither sent nor taken. */
  own?: readonly string[]
}
/** What stands in no list, as each new column, comes with its row alone, which is checked as a whole (`needOf`, `mayMove`). */
const COLUMNS: Readonly<Record<SyncItemType, Columns>> = {
  node: {
    edited: [
      ...['title', 'description', 'status', 'priority', 'interest', 'importance', 'sort_order', 'tags', 'assignee', 'cost'],
      ...['started_at', 'completed_at', 'plan_start', 'planned_start_at', 'due_date', 'due_at', 'deadline', 'must_start'],
      ...['estimate_minutes', 'extensions_minutes', 'is_milestone', 'progress_pct', 'work_item_state'],
    ],
    own: ['archived', 'resume_markdown', 'resume_updated_at', 'shared_from_handle'],
  },
  widget: {
    edited: [
      ...['title', 'content', 'mode', 'color', 'status', 'x', 'y', 'width', 'height', 'z_index', 'layout', 'parent_section_id'],
      ...['pinned', 'pinned_zone', 'pinned_screen_x', 'pinned_screen_y'],
    ],
    own: ['archived'],
  },
  table: { edited: ['title', 'schema_json'] },
  row: { edited: ['cells_json', 'sort_order'] },
  document: { edited: ['title', 'body'], own: ['archived'] },
  timeblock: { edited: ['title', 'start_ms', 'duration_min', 'status'] },
  file: { edited: ['display_name'] },
}

const listed = (columns: readonly string[] | undefined, column: string) => columns?.includes(column) === true
export const mayRunAhead = (scope: Scope, type: SyncItemType, column: string): boolean =>
  scope === PERSONAL_ORG_ID || listed(COLUMNS[type].edited, column)
export const isEachOnesOwn = (scope: Scope, type: SyncItemType, column: string): boolean =>
  scope.startsWith('desk:') && listed(COLUMNS[type].own, column)

/** The values of a received row as they hold here. `trashTime`: when what is deleted now went to the trash. */
export function valuesToTake({ id, itemType: type, values }: SyncItem, scope: Scope, ours: Row | null, trashTime: () => number): RowValues {
  if (scope === PERSONAL_ORG_ID) return values
  // Nobody deletes a shared desk for the others, and the rest can be brought back for as long as if it was deleted here.
  const isTrashed = typeof values.trashed_at === 'number' && scope !== deskScope(id)
  const taken = { ...values, trashed_at: isTrashed ? (ours?.trashed_at ?? trashTime()) : null }
  if (type !== 'widget' || values.sync_group_id === undefined) return taken
  return { ...taken, sync_group_id: groupToTake(id, values.sync_group_id, ours, scope) }
}

/** All widgets of a group have one text, so none of others may join that of a private widget or file. */
function groupToTake(id: string, given: StoredValue, ours: Row | null, scope: Scope): StoredValue {
  const own = ours?.trashed_at === null && typeof ours.sync_group_id === 'string' ? ours.sync_group_id : null
  if (typeof given !== 'string') return isOwnGroup(own, scope) ? own : null
  const file = fromWidgetFileRef(given)
  if (file && (scopeOfRow('document', file) === scope || isPlacedByPerson(file, scope, id))) return given
  return isOwnGroup(own, scope) ? own : groupWithin(scope, given)
}

function isOwnGroup(group: string | null, scope: Scope): boolean {
  if (group === null || groupForOthers(scope, group) !== group) return false
  const file = fromWidgetFileRef(group)
  return !file || scopeOfRow('document', file) !== scope
}
