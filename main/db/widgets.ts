// Widgets on desks: what creating, changing, trashing and restoring one brings with it.

import type { Rect } from '../../shared/placement/types.ts'
import { isObject } from '../../shared/records/common.ts'
import type { Widget, WidgetDraft, WidgetPatch } from '../../shared/records/widget.ts'
import { fromWidgetFileRef } from '../../shared/widgetFiles.ts'
import { clampToKindMin } from '../../shared/widgetSizes.ts'
import { besideOthers } from './besideOthers.ts'
import { onDatabaseClose } from './database.ts'
import { getDocumentMeta, updateDocument } from './documents.ts'
import { notify } from './notices.ts'
import { isSyncApply } from './origin.ts'
import { SHOWS_RECORD } from './schema/core.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'
import { trashLimit } from './trashLimit.ts'
import { deskOrg, getWidgetFile, promoteWidget, takeNameBack, updateWidgetFile } from './widgetFiles.ts'
import { getWidget, insertWidget, nextStackingOrder, type SharedFields, selectWidgets, writeToGroup, writeWidget } from './widgetRecords.ts'

export { getWidget }

let isPurged = false
onDatabaseClose(() => {
  isPurged = false
})

/** The desk's widgets that are not in the trash, from the bottom of the stack up. */
export function listWidgetsByTask(taskId: string): Widget[] {
  purgeOnce()
  return selectWidgets('task_id = ? AND trashed_at IS NULL ORDER BY z_index, created_at, id', taskId)
}

const AT_ONCE = 300

/** The widgets that meet the view, with all that is pinned and every section with what it holds: these are placed by each other. */
export function listWidgetsInView(taskId: string, view: Rect): { widgets: Widget[]; isWhole: boolean } {
  const { x, y, width, height } = view
  const count = sqlValue<[string], number>('SELECT count(*) FROM widgets WHERE task_id = ? AND trashed_at IS NULL').get(taskId) ?? 0
  if (count <= AT_ONCE || ![x, y, width, height].every(Number.isFinite)) return { widgets: listWidgetsByTask(taskId), isWhole: true }
  const seen = selectWidgets(
    `task_id = ? AND trashed_at IS NULL AND (kind = 'section' OR pinned = 1 OR parent_section_id IS NOT NULL
       OR (x < ? AND x + width > ? AND y < ? AND y + height > ?)) ORDER BY z_index, created_at, id`,
    taskId,
    x + width,
    x,
    y + height,
    y,
  )
  return { widgets: seen, isWhole: false }
}

export function listWidgetsByKind(kind: string): Widget[] {
  return selectWidgets('kind = ? AND trashed_at IS NULL ORDER BY updated_at DESC, created_at DESC', kind)
}

export function widgetCountsByTask(taskIds: readonly string[]): Record<string, number> {
  const counts = new Map(taskIds.map((id) => [id, 0]))
  const rows = sql<[string], { taskId: string; count: number }>(
    `SELECT task_id AS taskId, count(*) AS count FROM widgets
     WHERE task_id IN (SELECT value FROM json_each(?)) AND trashed_at IS NULL GROUP BY task_id`,
  ).all(JSON.stringify(taskIds))
  for (const { taskId, count } of rows) counts.set(taskId, count)
  return Object.fromEntries(counts)
}

/** A new work widget is filed in Files at once. One that another device made brings its own file. */
export function createWidget(draft: WidgetDraft): Widget {
  return inTransaction(() => {
    const { widget, isNew } = insertWidget(draft)
    if (!isNew || widget.syncGroupId || isSyncApply()) return widget
    fileQuietly(widget.id)
    return getWidget(widget.id) as Widget
  })
}

/** For makers that may come too late: null when the desk is gone. */
export function createOptionalWidget(draft: WidgetDraft): Widget | null {
  const hasDesk = sqlValue<[string], number>('SELECT 1 FROM nodes WHERE id = ? AND trashed_at IS NULL').get(draft.taskId)
  return hasDesk ? createWidget(draft) : null
}

// The widget matters more than its file: the sweep after the next start files what failed here.
export function fileQuietly(widgetId: string): void {
  try {
    promoteWidget(widgetId)
  } catch (error) {
    console.error(`[widgets] ${widgetId} could not be filed:`, error)
  }
}

/** Content, title and colour reach every widget of the same sync group; everything else stays the widget's own. */
/** `began`: the content from which the new one was written, if that is known. */
export function updateWidget(id: string, given: WidgetPatch, began?: string): Widget | null {
  return inTransaction(() => {
    const before = getWidget(id)
    if (!before || !isObject(given)) return before
    const patch = besideOthers(given, before, began)
    if (!writeWidget(id, clampToKindMin(patch.kind ?? before.kind, patch))) return null
    const group = patch.syncGroupId === undefined ? before.syncGroupId : patch.syncGroupId
    const shared = changedSharedFields(before, patch)
    if (group && shared) {
      const fileId = fromWidgetFileRef(group)
      if (fileId && shared.title && shared.content === undefined && !isSyncApply()) takeNameBack(fileId, shared.title)
      // The file may have words of the person's other computer, which that one brings to a shared desk itself.
      const file = fileId ? updateWidgetFile(fileId, shared, before.content) : null
      // The file may have kept its title, and then the widget keeps it too.
      writeToGroup(group, file ? { title: file.title, content: file.content, color: file.color } : shared)
      if (file && shared.content !== undefined && file.content !== shared.content)
        writeToGroup(group, { content: shared.content }, 'shared_root_id IS NOT NULL')
    }
    // Another device sends the document's name itself.
    if (shared?.title?.trim() && !isSyncApply()) renameShownDocument(before, shared.title)
    return getWidget(id)
  })
}

/** A document that is called as its widget goes on being called so. A widget without a name shows the document's. */
function renameShownDocument({ content, title }: Widget, to: string): void {
  const document = getDocumentMeta(content)
  if (document && (!title.trim() || document.title === title)) updateDocument(document.id, { title: to })
}

function changedSharedFields(before: Widget, patch: WidgetPatch): SharedFields | null {
  const fields: SharedFields = {}
  if (patch.content !== undefined && patch.content !== before.content) fields.content = patch.content
  if (patch.title !== undefined && patch.title !== before.title) fields.title = patch.title
  if (patch.color !== undefined && patch.color !== before.color) fields.color = patch.color
  return Object.keys(fields).length ? fields : null
}

export function deleteWidget(id: string): boolean {
  const changed = sql('UPDATE widgets SET trashed_at = ? WHERE id = ? AND trashed_at IS NULL').run(Date.now(), id).changes > 0
  if (changed) notify('widgetChanged', id)
  return changed
}

export const isShown = (id: string) =>
  sqlValue<[string], number>(`SELECT 1 FROM widgets WHERE ${SHOWS_RECORD} AND content = ? AND trashed_at IS NULL LIMIT 1`).get(id) !==
  undefined

/** People of a shared desk, or of another organisation, know only the tables of their own. */
export function moveTable(id: string, taskId: string): boolean {
  if (isShown(id)) return false
  const { changes } = sql(
    `UPDATE zv_tables SET task_id = @taskId, updated_at = @now WHERE id = @id AND trashed_at IS NULL AND org_id = @orgId
     AND shared_root_id IS NULL AND EXISTS (SELECT 1 FROM nodes WHERE id = @taskId AND shared_root_id IS NULL)`,
  ).run({ id, taskId, orgId: deskOrg(taskId), now: Date.now() })
  return changes > 0
}

/** When each came back from the trash, since the program began. */
const backSince = new Map<string, number>()
export const noteWidgetBack = (id: string): void => void backSince.set(id, Date.now())
export const cameWidgetBack = (id: string, after: number): boolean => (backSince.get(id) ?? 0) > after

export function restoreWidget(id: string): boolean {
  return inTransaction(() => {
    const { content = '', taskId = '' } = getWidget(id) ?? {}
    const deskOfTable = sqlValue<[string], string | null>('SELECT task_id FROM zv_tables WHERE id = ?').get(content)
    // Cut and pasted, its table went along to another desk.
    if (deskOfTable && deskOfTable !== taskId && !isSyncApply()) moveTable(content, taskId)
    const changed =
      sql('UPDATE widgets SET trashed_at = NULL, updated_at = ? WHERE id = ? AND trashed_at IS NOT NULL').run(Date.now(), id).changes > 0
    if (!changed) return false
    noteWidgetBack(id)
    notify('widgetChanged', id)
    if (isSyncApply()) return true
    // In the trash of a shared desk it heard of nothing.
    const isShared = sqlValue<[string], number>('SELECT 1 FROM widgets WHERE id = ? AND shared_root_id IS NOT NULL').get(id)
    const file = isShared ? getWidgetFile(fromWidgetFileRef(getWidget(id)?.syncGroupId) ?? '') : null
    if (file && !file.trashed) writeWidget(id, { title: file.title, content: file.content, color: file.color })
    fileQuietly(id)
    return true
  })
}

export function bringToFront(id: string): Widget | null {
  return inTransaction(() => {
    const widget = getWidget(id)
    if (!widget) return null
    writeWidget(id, { zIndex: nextStackingOrder(widget.taskId) })
    return getWidget(id)
  })
}

/** Deletes what has been in the trash for a week, except what its file can still bring back. */
export function purgeTrashedWidgets(before = trashLimit()): string[] {
  const ids = sqlValue<[number], string>(
    `DELETE FROM widgets WHERE trashed_at < ? AND NOT EXISTS (
       SELECT 1 FROM documents d WHERE d.id = substr(widgets.sync_group_id, 4) AND d.trashed_at = widgets.trashed_at) RETURNING id`,
  ).all(before)
  for (const id of ids) notify('widgetChanged', id)
  return ids
}

function purgeOnce(): void {
  if (isPurged) return
  isPurged = true
  try {
    purgeTrashedWidgets()
  } catch (error) {
    console.error('[widgets] the trash could not be emptied:', error)
  }
}
