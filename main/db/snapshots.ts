// A desk's own history: its widgets as they were, to go back to or to branch from.
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { BranchedDesk, BroughtBack, RestoredDesk, Snapshot, SnapshotMeta } from '../../shared/records/desk.ts'
import type { Widget } from '../../shared/records/widget.ts'
import type { WidgetFile } from '../../shared/records/widgetFile.ts'
import { bodyKeptElsewhere } from '../../shared/widgetContent/names.ts'
import { fromWidgetFileRef, toWidgetFileRef } from '../../shared/widgetFiles.ts'
import { captureDocSnapshot } from './documentSnapshots.ts'
import { documentTrashTime, isLiveWidgetFile, restoreDocument, trashDocument } from './documents.ts'
import { createNode } from './nodes.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'
import { copyWidgets } from './widgetCopies.ts'
import { getWidgetFile, updateWidgetFile } from './widgetFiles.ts'
import { getWidget, selectWidgets, widgetTrashTime, writeWidget, writeWidgetBack } from './widgetRecords.ts'
import { deleteWidget, fileQuietly, listWidgetsByTask, restoreWidget, updateWidget } from './widgets.ts'

export const MAX_PER_TASK = 40

const SELECT = 'SELECT id, task_id AS taskId, at, label, widget_count AS widgetCount'
const NEWEST_FIRST = 'ORDER BY at DESC, rowid DESC'

export function listSnapshots(taskId: string): SnapshotMeta[] {
  return sql<[string], SnapshotMeta>(`${SELECT} FROM canvas_snapshots WHERE task_id = ? ${NEWEST_FIRST}`).all(taskId)
}

export function getSnapshot(id: string): Snapshot | null {
  const row = sql<[string], SnapshotMeta & { payload: string }>(`${SELECT}, payload FROM canvas_snapshots WHERE id = ?`).get(id)
  if (!row) return null
  const { payload, ...meta } = row
  const widgets = parseJson(payload)
  return { meta, widgets: Array.isArray(widgets) ? widgets.filter((widget): widget is Widget => isObject(widget) && !!widget.id) : [] }
}

/** Stores the desk as it is; when nothing changed since the newest snapshot, that one comes back. */
export function createSnapshot(taskId: string, label = ''): SnapshotMeta {
  return inTransaction(() => {
    const widgets = listWidgetsByTask(taskId)
    const meta: SnapshotMeta = { id: newId(), taskId, at: Date.now(), label, widgetCount: widgets.length }
    const hasDesk = sqlValue<[string], number>('SELECT 1 FROM nodes WHERE id = ?').get(taskId)
    if (!hasDesk) return { ...meta, id: '' }
    const payload = JSON.stringify(widgets)
    const newest = sql<[string], SnapshotMeta & { payload: string }>(
      `${SELECT}, payload FROM canvas_snapshots WHERE task_id = ? ${NEWEST_FIRST} LIMIT 1`,
    ).get(taskId)
    if (newest?.payload === payload) {
      const { payload: _, ...same } = newest
      return same
    }
    sql('INSERT INTO canvas_snapshots (id, task_id, at, label, widget_count, payload) VALUES (?, ?, ?, ?, ?, ?)').run(
      meta.id,
      taskId,
      meta.at,
      label,
      meta.widgetCount,
      payload,
    )
    sql(
      `DELETE FROM canvas_snapshots WHERE task_id = ? AND id NOT IN
       (SELECT id FROM canvas_snapshots WHERE task_id = ? ${NEWEST_FIRST} LIMIT ${MAX_PER_TASK})`,
    ).run(taskId, taskId)
    return meta
  })
}

/** Brings the desk back to the snapshot. What came later goes to the trash, from where it can be restored. */
export function restoreSnapshot(id: string, taken?: BroughtBack): RestoredDesk | null {
  return inTransaction(() => {
    // Read first: storing the desk as it is may drop the oldest snapshot, which may be this one.
    const snapshot = getSnapshot(id)
    if (!snapshot) return null
    const { taskId } = snapshot.meta
    createSnapshot(taskId, 'Before restore')
    if (taken) takeBack(taken)
    const broughtBack = whatIsAway(snapshot.widgets)
    for (const file of snapshot.widgets.map(fileOf)) if (file?.trashed) restoreDocument(file.id)
    broughtBack.documents.forEach(restoreDocument)
    const kept = new Set(snapshot.widgets.map((widget) => widget.id))
    for (const widget of listWidgetsByTask(taskId)) if (!kept.has(widget.id)) deleteWidget(widget.id)
    for (const widget of snapshot.widgets) writeBack({ ...widget, taskId })
    return { taskId, widgets: listWidgetsByTask(taskId), broughtBack }
  })
}

const groupsOf = ({ id, syncGroupId }: Widget) => [getWidget(id)?.syncGroupId ?? null, syncGroupId]

/** Also one in the trash: beside it the widget would get a second one with the same words. */
function fileOf(widget: Widget): WidgetFile | undefined {
  const files = groupsOf(widget).flatMap((group) => getWidgetFile(fromWidgetFileRef(group) ?? '') ?? [])
  return files.find((file) => !file.trashed) ?? files[0]
}

function whatIsAway(widgets: readonly Widget[]): BroughtBack {
  const away = widgets.filter(({ id }) => !getWidget(id) || widgetTrashTime(id) !== null)
  const files = new Map(away.flatMap((widget) => fileOf(widget) ?? []).map((file) => [file.id, file]))
  const goneWith = (id: string) => selectWidgets('sync_group_id = ? AND trashed_at = ?', toWidgetFileRef(id), documentTrashTime(id))
  const shown = widgets.flatMap(({ kind, content }) => bodyKeptElsewhere(kind, content) ?? [])
  return {
    widgets: away.flatMap(({ id }) => getWidget(id) ?? []),
    documents: shown.flatMap(({ type, id }) => (type === 'document' && documentTrashTime(id) ? id : [])),
    files: Array.from(files.values(), (file) => ({ ...file, goneWith: goneWith(file.id).map(({ id }) => id) })),
  }
}

/** The steps before the restoration bring them back next, and with them what was written since the snapshot. */
function takeBack({ widgets, files, documents }: BroughtBack): void {
  documents.forEach(trashDocument)
  for (const { id, title, content, color, trashed, goneWith } of files) {
    const file = updateWidgetFile(id, { title, content, color })
    if (!trashed || !file || file.trashed) continue
    // Restored from the Trash, it brings back those that went there with it.
    goneWith.forEach(restoreWidget)
    trashDocument(id)
  }
  for (const { id, taskId, syncGroupId, ...widget } of widgets) {
    deleteWidget(id)
    writeWidget(id, widget)
  }
}

/** The instance of a file shows what the file holds, so what the widget showed then goes into the file, whose version is kept. */
function writeBack(widget: Widget): void {
  const group = groupsOf(widget).find(isLiveWidgetFile)
  const file = getWidgetFile(fromWidgetFileRef(group) ?? '')
  if (!group || !file) {
    writeWidgetBack(widget)
    fileQuietly(widget.id)
    return
  }
  const { title, content, color } = widget
  writeWidgetBack({ ...widget, title: file.title, content: file.content, color: file.color, syncGroupId: group })
  if (content !== file.content) captureDocSnapshot(file.id, 'Before restore')
  updateWidget(widget.id, { title, content, color })
}

/** A new desk with copies of the snapshot's widgets; the desk it comes from, its tables, documents and files stay as they are. */
export function branchSnapshot(id: string, title: string): BranchedDesk | null {
  return inTransaction(() => {
    const snapshot = getSnapshot(id)
    if (!snapshot) return null
    const desk = createNode({ parentId: null, kind: 'task', title: title.trim() || 'Branched desk' })
    return { taskId: desk.id, missing: copyWidgets(desk.id, snapshot.widgets).missing }
  })
}
