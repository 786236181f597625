// The rows of widgets: reading them, writing them, and keeping the widgets of one sync group alike.
// The rules of what a new or changed widget brings with it stand in widgets.ts.

import { newId } from '../../shared/newId.ts'
import { collides, findFreeSpot } from '../../shared/placement/overlaps.ts'
import type { Obstacle } from '../../shared/placement/types.ts'
import { placeOnDesk, REFERENCE_VIEW } from '../../shared/placement/zones.ts'
import type { Widget, WidgetDraft } from '../../shared/records/widget.ts'
import { clampToKindMin, FALLBACK_START_SIZE, startSizeFor } from '../../shared/widgetSizes.ts'
import { type ColumnShape, toColumns } from './columns.ts'
import { faultCode } from './faults.ts'
import { notify } from './notices.ts'
import { sql, sqlLists, sqlValue, updateColumns } from './statements.ts'

const SHAPE = {
  taskId: ['task_id', 'text'],
  kind: ['kind', 'text'],
  title: ['title', 'text'],
  content: ['content', 'text'],
  x: ['x', 'number'],
  y: ['y', 'number'],
  width: ['width', 'number'],
  height: ['height', 'number'],
  zIndex: ['z_index', 'number'],
  color: ['color', 'text or none'],
  status: ['status', 'text or none'],
  pinned: ['pinned', 'flag'],
  pinnedScreenX: ['pinned_screen_x', 'number or none'],
  pinnedScreenY: ['pinned_screen_y', 'number or none'],
  pinnedZone: ['pinned_zone', 'text or none'],
  parentSectionId: ['parent_section_id', 'text or none'],
  layout: ['layout', 'text or none'],
  sourceAppId: ['source_app_id', 'text or none'],
  mode: ['mode', 'text or none'],
  livingQuery: ['living_query', 'text or none'],
  livingGeneratedAt: ['living_generated_at', 'number or none'],
  livingPaused: ['living_paused', 'flag'],
  archived: ['archived', 'flag'],
  syncGroupId: ['sync_group_id', 'text or none'],
} as const satisfies ColumnShape<string>

type Field = keyof typeof SHAPE | 'id' | 'createdAt' | 'updatedAt'
type WidgetRow = Omit<Widget, 'pinned' | 'livingPaused' | 'archived'> & { pinned: number; livingPaused: number; archived: number }

const FIELDS: Readonly<Record<Field, string>> = {
  id: 'id',
  createdAt: 'created_at',
  updatedAt: 'updated_at',
  ...(Object.fromEntries(Object.entries(SHAPE).map(([field, [column]]) => [field, column])) as Record<keyof typeof SHAPE, string>),
}
const SELECT = `SELECT ${Object.entries(FIELDS)
  .map(([field, column]) => `${column} AS ${field}`)
  .join(', ')} FROM widgets`

export function rowToWidget(row: WidgetRow): Widget {
  return { ...row, pinned: row.pinned === 1, livingPaused: row.livingPaused === 1, archived: row.archived === 1 }
}

/** The records that a condition over the table selects. The condition is part of the statement, never input. */
export function selectWidgets(condition: string, ...args: unknown[]): Widget[] {
  return sql<unknown[], WidgetRow>(`${SELECT} WHERE ${condition}`)
    .all(...args)
    .map(rowToWidget)
}

/** Any widget, trashed ones too. */
export function getWidget(id: string): Widget | null {
  return selectWidgets('id = ?', id)[0] ?? null
}

export function widgetTrashTime(id: string): number | null {
  return sqlValue<[string], number | null>('SELECT trashed_at FROM widgets WHERE id = ?').get(id) ?? null
}

export function nextStackingOrder(taskId: string): number {
  return sqlValue<[string], number>('SELECT coalesce(max(z_index), 0) + 1 FROM widgets WHERE task_id = ?').get(taskId) ?? 1
}

function sizeOf(draft: WidgetDraft) {
  const start = startSizeFor(draft.kind) ?? FALLBACK_START_SIZE
  return clampToKindMin(draft.kind, { width: draft.width ?? start.width, height: draft.height ?? start.height })
}

function standingOn(taskId: string): (Obstacle & { id: string })[] {
  return sqlLists<[string], [id: string, kind: string, x: number, y: number, width: number, height: number]>(
    `SELECT id, kind, x, y, width, height FROM widgets WHERE task_id = ? AND trashed_at IS NULL AND archived = 0 AND pinned = 0
     AND parent_section_id IS NULL AND kind <> 'minimap'`,
  )
    .all(taskId)
    .map(([id, kind, x, y, width, height]) => ({ id, kind, x, y, width, height }))
}

function freeSpot(draft: WidgetDraft, size: { width: number; height: number }) {
  if (draft.x !== undefined || draft.y !== undefined) return { x: draft.x ?? 60, y: draft.y ?? 60 }
  const { x, y } = placeOnDesk({ kind: draft.kind, ...size, view: REFERENCE_VIEW, obstacles: standingOn(draft.taskId) })
  return { x, y }
}

/** For one that was away while others may have come to its place. */
export function standBeside({ id, taskId }: Pick<Widget, 'id' | 'taskId'>): void {
  const standing = standingOn(taskId)
  const own = standing.find((one) => one.id === id)
  const others = standing.filter((one) => one !== own)
  if (own && others.some((other) => collides(own, other, 0))) writeWidget(id, findFreeSpot(own, others))
}

/** Writes a new widget with its standard size and place; an id that exists gives that widget unchanged. */
export function insertWidget(draft: WidgetDraft): { widget: Widget; isNew: boolean } {
  const existing = draft.id ? getWidget(draft.id) : null
  if (existing) return { widget: existing, isNew: false }
  const id = draft.id || newId()
  const now = Date.now()
  const size = sizeOf(draft)
  const fields = { ...draft, ...size, ...freeSpot(draft, size), zIndex: nextStackingOrder(draft.taskId) }
  const columns = { ...toColumns(SHAPE, fields), id, created_at: now, updated_at: now }
  try {
    insertColumns(columns)
  } catch (error) {
    throw faultCode(error) === 'SQLITE_CONSTRAINT_FOREIGNKEY' ? new Error('The desk for this no longer exists.') : error
  }
  notify('widgetChanged', id)
  return { widget: getWidget(id) as Widget, isNew: true }
}

function insertColumns(columns: Record<string, unknown>): void {
  const names = Object.keys(columns)
  sql(`INSERT INTO widgets (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`).run(...Object.values(columns))
}

/** Writes a whole record back as it was, out of the trash. */
export function writeWidgetBack(widget: Widget): void {
  const columns = { ...toColumns(SHAPE, widget), created_at: widget.createdAt ?? Date.now(), updated_at: Date.now(), trashed_at: null }
  if (!updateColumns('widgets', widget.id, columns)) insertColumns({ id: widget.id, ...columns })
  notify('widgetChanged', widget.id)
}

/** Changes the given fields of one widget; false when there is none. */
export function writeWidget(id: string, fields: Partial<Widget>): boolean {
  const changed = updateColumns('widgets', id, { ...toColumns(SHAPE, fields), updated_at: Date.now() })
  if (changed && ('title' in fields || 'content' in fields)) notify('widgetChanged', id)
  return changed
}

export type SharedFields = Partial<Pick<Widget, 'title' | 'content' | 'color'>>

/**
 * Gives every widget of the group what its members share. Trashed ones take it too, so that a restored one is up to date; but what was taken
 * off a shared desk is no longer for its people to read.
 */
export function writeToGroup(groupId: string, fields: SharedFields, condition = 'TRUE'): void {
  const columns = toColumns(SHAPE, fields)
  const names = Object.keys(columns)
  if (!names.length) return
  const differs = names.map((name) => `${name} IS NOT ?`).join(' OR ')
  const ids = sqlValue<unknown[], string>(
    `UPDATE widgets SET ${names.map((name) => `${name} = ?`).join(', ')}, updated_at = ?
     WHERE sync_group_id = ? AND (trashed_at IS NULL OR shared_root_id IS NULL) AND ${condition} AND (${differs}) RETURNING id`,
  ).all(...Object.values(columns), Date.now(), groupId, ...Object.values(columns))
  for (const id of ids) notify('widgetChanged', id)
}

/** Moves the live widgets of a group to the trash with one time stamp, by which they are restored together. */
export function trashGroup(groupId: string, at: number): void {
  const ids = sqlValue<[number, string], string>(
    'UPDATE widgets SET trashed_at = ? WHERE sync_group_id = ? AND trashed_at IS NULL RETURNING id',
  ).all(at, groupId)
  for (const id of ids) notify('widgetChanged', id)
}

export function restoreGroup(groupId: string, trashedAt: number): void {
  const ids = sqlValue<[string, number], string>(
    'UPDATE widgets SET trashed_at = NULL WHERE sync_group_id = ? AND trashed_at = ? RETURNING id',
  ).all(groupId, trashedAt)
  for (const id of ids) notify('widgetChanged', id)
}
