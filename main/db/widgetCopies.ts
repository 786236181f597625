// Copies of work widgets. Each has a table or document of its own, and what names another one of them names its copy.
import { newId } from '../../shared/newId.ts'
import type { CopiedWidgets, MadeWithCopies, Widget, WidgetCopy, WidgetLink } from '../../shared/records/widget.ts'
import type { WidgetFile } from '../../shared/records/widgetFile.ts'
import { bodyKeptElsewhere, withOtherIds } from '../../shared/widgetContent/names.ts'
import { fromWidgetFileRef, toWidgetFileRef } from '../../shared/widgetFiles.ts'
import { DOCUMENT_FILE_TYPES, widgetFileTypeOf } from '../../shared/widgetFileTypes.ts'
import { copyDocument, documentTrashTime, restoreDocument, trashDocument, updateDocument } from './documents.ts'
import { tellNoChangeOf } from './shown.ts'
import { inTransaction, sqlValue } from './statements.ts'
import { copyTable, deleteTable, restoreTable, rowIdsOfTable } from './tables.ts'
import { bodiesOfTemplate, type KeptBodies } from './templates.ts'
import { deskOrg, getWidgetFile, promoteWidget, widgetFileInstances } from './widgetFiles.ts'
import { createLink, updateLink, wiresFrom } from './widgetLinks.ts'
import { getWidget, insertWidget, selectWidgets, widgetTrashTime } from './widgetRecords.ts'
import { deleteWidget, fileQuietly, isShown, moveTable, restoreWidget, updateWidget } from './widgets.ts'

type Shown = Pick<WidgetCopy, 'kind' | 'content'>
const bodyOf = ({ kind, content }: Shown) => bodyKeptElsewhere(kind, content ?? '')

type MadeBodies = Pick<MadeWithCopies, 'tables' | 'documents'>

/** Copies each table and document that the widgets show, once. `ids` learns the new ones; what is gone it does not know. */
function copyBodies(shown: readonly Shown[], taskId: string, ids: Map<string, string>, kept?: KeptBodies): MadeBodies {
  const tables = new Set<string>()
  const documents = new Set<string>()
  for (const { type, id } of shown.flatMap((one) => bodyOf(one) ?? [])) {
    if (ids.has(id)) continue
    const rows = type === 'table' ? (kept?.tables.get(id)?.rows.map((row) => row.id) ?? rowIdsOfTable(id)) : []
    if (!rows || (type === 'document' && !kept?.documents.has(id) && documentTrashTime(id) === undefined)) continue
    for (const own of [id, ...rows]) ids.set(own, newId())
    if (type === 'table') tables.add(id)
    else documents.add(id)
  }
  // Only now: they may name each other.
  const orgId = deskOrg(taskId)
  for (const id of tables) copyTable(id, { taskId, orgId }, ids, kept?.tables.get(id))
  for (const id of documents) copyDocument(id, orgId, ids, kept?.documents.get(id))
  const copiesOf = (originals: ReadonlySet<string>) => [...originals].flatMap((id) => ids.get(id) ?? [])
  const made = { tables: copiesOf(tables), documents: copiesOf(documents) }
  tellNoChangeOf([...made.tables, ...made.documents])
  return made
}

const isCut = ({ id, isPasted }: WidgetCopy): boolean => !!isPasted && !!id && widgetTrashTime(id) !== null

/**
 * The table or document of a widget that was cut, as long as no other one shows it: it goes along, with comments and earlier versions, and
 * with the forms and charts that know it.
 */
function bodyOfCut(copy: WidgetCopy, taskId: string): string | null {
  const body = isCut(copy) ? bodyOf(copy) : null
  if (!body || (body.type === 'document' && documentTrashTime(body.id) !== null)) return null
  if (body.type === 'table' && !moveTable(body.id, taskId)) return null
  return isShown(body.id) ? null : body.id
}

const stays = (copy: WidgetCopy, ids: ReadonlyMap<string, string>): boolean => {
  const body = bodyOf(copy)
  return body !== null && ids.get(body.id) !== body.id
}

/** Widgets and tables that stand in its text, or that its shapes follow, may have been cut with it. */
function renameInDocument(id: string, ids: ReadonlyMap<string, string>): void {
  const body = sqlValue<[string], string>('SELECT body FROM documents WHERE id = ?').get(id)
  const renamed = body && withOtherIds(body, ids)
  if (renamed && renamed !== body) updateDocument(id, { body: JSON.parse(renamed) })
}

/** A widget that was cut stood in Files as well, and is there still: pasted, it is the same one. */
function fileOfCut(copy: WidgetCopy, taskId: string): WidgetFile | null {
  const group = isCut(copy) ? getWidget(copy.id ?? '')?.syncGroupId : null
  const file = getWidgetFile(fromWidgetFileRef(group) ?? '')
  return file && !file.trashed && file.orgId === deskOrg(taskId) && !widgetFileInstances(file.id).length ? file : null
}

/** Among the same people, and none that was pasted since. */
const HAS_OTHERS = `SELECT max(w.created_at) < @cutAt FROM widgets w JOIN nodes n ON n.id = w.task_id JOIN nodes desk ON desk.id = @taskId
  WHERE w.sync_group_id = @group AND w.trashed_at IS NULL AND n.org_id = desk.org_id AND n.shared_root_id IS desk.shared_root_id`

/** One of several in step that was cut is in step with them again; pasted once more, it is a copy. */
function groupOfCut(copy: WidgetCopy, taskId: string): string | undefined {
  const group = isCut(copy) ? getWidget(copy.id ?? '')?.syncGroupId : null
  if (!group) return undefined
  const hasOthers = sqlValue<[object], number | null>(HAS_OTHERS).get({ taskId, group, cutAt: widgetTrashTime(copy.id ?? '') })
  return hasOthers ? group : undefined
}

/** As it is in Files by now. What it names may have been copied with it. */
function showFile(widgetId: string, { id, title, content, color }: WidgetFile, ids: ReadonlyMap<string, string>): void {
  updateWidget(widgetId, { syncGroupId: toWidgetFileRef(id), title, color, content: withOtherIds(content, ids) })
}

/** What all widgets of the group show now; the one that is copied may have been read a while ago. */
function sharedIn(group: string): Partial<Widget> {
  const [member] = selectWidgets('sync_group_id = ? AND trashed_at IS NULL LIMIT 1', group)
  return member ? { title: member.title, content: member.content, color: member.color } : {}
}

const filesOf = (widgets: readonly Widget[]) => widgets.flatMap(({ syncGroupId }) => fromWidgetFileRef(syncGroupId) ?? [])
const nameOf = ({ kind, title }: WidgetCopy) =>
  title?.trim() || (widgetFileTypeOf(kind) ?? DOCUMENT_FILE_TYPES.get(kind))?.label || 'Work widget'

const STANDS_ON_SHARED_DESK = `SELECT 1 FROM widgets w JOIN nodes n ON n.id = w.task_id
  WHERE w.id = ? AND n.id <> ? AND n.shared_root_id IS NOT NULL`

/** Copies in step with their originals get none: what runs between those reaches them anyway. */
function copyWires(copies: readonly WidgetCopy[], taskId: string, ids: ReadonlyMap<string, string>): WidgetLink[] {
  const copied = new Set(copies.flatMap(({ id }) => id ?? []))
  return copies.flatMap(({ id, wires }) => {
    const source = ids.get(id ?? '')
    if (!id || !source) return []
    // Somebody else may have drawn it there, where it has to ask before it runs by itself.
    const mayRun = !sqlValue<[string, string], number>(STANDS_ON_SHARED_DESK).get(id, taskId)
    return (wires ?? wiresFrom(id, copied)).flatMap(({ targetWidgetId, type, verb, enabled }) => {
      const target = copied.has(targetWidgetId) && ids.get(targetWidgetId)
      const link = target && createLink(source, target, taskId, type)
      return (link && updateLink(link.id, { verb, enabled: enabled && mayRun })) || []
    })
  })
}

/**
 * Brings all of them onto the desk, or none. Whoever lies in a section that is copied too lies in its copy. Those of a template show what
 * they showed when it was saved.
 */
export function copyWidgets(taskId: string, asked: readonly WidgetCopy[], templateId?: string): CopiedWidgets {
  return inTransaction(() => {
    const isThere = sqlValue<[string], number>('SELECT 1 FROM nodes WHERE id = ? AND trashed_at IS NULL').get(taskId)
    if (!isThere) throw new Error('The desk for this no longer exists.')
    const copies = asked.map((copy) => ({ ...copy, inStepWith: copy.inStepWith ?? groupOfCut(copy, taskId) }))
    const ids = new Map(copies.flatMap(({ id }) => (id ? [[id, newId()] as const] : [])))
    const independent = copies.filter(({ inStepWith }) => !inStepWith)
    const moved = independent.flatMap((copy) => bodyOfCut(copy, taskId) ?? [])
    for (const id of moved) ids.set(id, id)
    // The file of a table that could not move goes on showing that one.
    const files = new Map(independent.map((copy) => [copy, stays(copy, ids) ? null : fileOfCut(copy, taskId)]))
    const bodies = copyBodies(independent, taskId, ids, templateId ? bodiesOfTemplate(templateId) : undefined)
    for (const id of moved) renameInDocument(id, ids)
    tellNoChangeOf(moved)
    const isGone = (copy: WidgetCopy) => {
      const body = bodyOf(copy)
      return body !== null && !ids.has(body.id)
    }
    const contentOf = (copy: WidgetCopy) => (isGone(copy) ? '' : withOtherIds(copy.content ?? '', ids))

    const made = copies.map((given, at) => {
      const { inStepWith, wires, ...copy } = given
      const file = files.get(given)
      const { widget } = insertWidget({
        ...copy,
        ...(inStepWith ? sharedIn(inStepWith) : { content: contentOf(copy) }),
        // A text that writes itself does so in one place, or each would write over the other.
        ...(asked[at]?.inStepWith && { livingPaused: !!copy.livingQuery }),
        id: ids.get(copy.id ?? '') ?? newId(),
        taskId,
        parentSectionId: ids.get(copy.parentSectionId ?? '') ?? null,
        syncGroupId: inStepWith ?? null,
      })
      if (file) showFile(widget.id, file, ids)
      else if (!inStepWith) fileQuietly(widget.id)
      return getWidget(widget.id) ?? widget
    })
    const newFiles = filesOf(made.filter((_, at) => copies[at] && !copies[at].inStepWith && !files.get(copies[at])))
    return {
      widgets: made,
      wires: copyWires(
        asked.filter(({ inStepWith }) => !inStepWith),
        taskId,
        ids,
      ),
      made: { widgets: made.map(({ id }) => id), files: newFiles, ...bodies },
      missing: independent.filter(isGone).map(nameOf),
    }
  })
}

/** What the widget shows stays, and is its own from now on. Null when it is gone. */
export function separateWidget(id: string): { widget: Widget; made: MadeWithCopies } | null {
  return inTransaction(() => {
    const before = getWidget(id)
    if (!before) return null
    const ids = new Map<string, string>()
    const bodies = copyBodies([before], before.taskId, ids)
    updateWidget(id, { content: withOtherIds(before.content, ids), syncGroupId: null })
    promoteWidget(id)
    const widget = getWidget(id) ?? before
    return { widget, made: { widgets: [], files: filesOf([widget]), ...bodies } }
  })
}

/** Moves what came with copies to the trash, except what something else shows by now. The answer is what `bringBackCopies` takes. */
export function takeBackCopies({ widgets, files, tables, documents }: MadeWithCopies): MadeWithCopies {
  return inTransaction(() => {
    const own = JSON.stringify(widgets)
    const others = 'SELECT 1 FROM widgets WHERE trashed_at IS NULL AND id NOT IN (SELECT value FROM json_each(?))'
    const placedElsewhere = sqlValue<[string, string], number>(`${others} AND sync_group_id = ? LIMIT 1`)
    const namedElsewhere = sqlValue<[string, string], number>(`${others} AND instr(content, ?) LIMIT 1`)
    const isNowhereElse = (id: string) => !namedElsewhere.get(own, id)
    const taken = {
      widgets,
      files: files.filter((id) => !placedElsewhere.get(own, toWidgetFileRef(id))),
      tables: tables.filter(isNowhereElse),
      documents: documents.filter(isNowhereElse),
    }
    // A file takes its widget along: restored from the Trash of Files, it brings it back.
    taken.files.forEach(trashDocument)
    taken.documents.forEach(trashDocument)
    taken.tables.forEach(deleteTable)
    widgets.forEach(deleteWidget)
    return taken
  })
}

export function bringBackCopies({ widgets, files, tables, documents }: MadeWithCopies): Widget[] {
  return inTransaction(() => {
    tables.forEach(restoreTable)
    documents.forEach(restoreDocument)
    files.forEach(restoreDocument)
    widgets.forEach(restoreWidget)
    tellNoChangeOf([...tables, ...documents])
    return widgets.flatMap((id) => getWidget(id) ?? [])
  })
}
