// Widgets that live in Files and are shown on any number of desks. A file is a document of type `widget`;
// its instances are ordinary widgets whose sync group names it.

import { mindmapOutline } from '../../shared/contentText/lists.ts'
import { isUnnamed as isNewIdea } from '../../shared/mindmap/content.ts'
import { newId } from '../../shared/newId.ts'
import { isObject, PERSONAL_ORG_ID, parseJson } from '../../shared/records/common.ts'
import type { Widget } from '../../shared/records/widget.ts'
import type { TitleSource, WidgetFile, WidgetFileBody, WidgetFileDraft, WidgetFilePlacement } from '../../shared/records/widgetFile.ts'
import { cleanDerivedTitle, deriveTitle, isUntitled } from '../../shared/titles.ts'
import {
  fromWidgetFileRef,
  isPlaceholderWidgetFileTitle,
  ownFileOf,
  placeholderWidgetFileTitle,
  readWidgetFileBody,
  toWidgetFileRef,
} from '../../shared/widgetFiles.ts'
import { isStandaloneWidgetKind, isWidgetFileKind } from '../../shared/widgetFileTypes.ts'
import { besideOthers } from './besideOthers.ts'
import { createDocument, documentTrashTime, getDocument, isLiveWidgetFile, trashDocument, updateDocument } from './documents.ts'
import { placeDocument } from './fileEntries.ts'
import { notify } from './notices.ts'
import { getActiveOrgId } from './session.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'
import { getWidget, insertWidget, selectWidgets } from './widgetRecords.ts'

const MAX_TITLE = 200
const STICKY_YELLOW = '#fef08a'
const OWN_TASK_LIST = '{"scope":"own","filter":"open","items":[]}'

/** Turns a widget's content into readable text; kinds that only hold an id need the records behind it. */
export type WidgetTextReader = (widget: { kind: string; title: string; content: string }) => string | null
let readText: WidgetTextReader = () => null
export function setWidgetFileResolvers(reader: WidgetTextReader): void {
  readText = reader
}

export const widgetFileIdFromGroup = fromWidgetFileRef

interface FileRow {
  id: string
  title: string
  body: string
  createdAt: number
  updatedAt: number
  orgId: string | null
  trashedAt: number | null
}

function selectFiles(condition: string, ...args: unknown[]): WidgetFile[] {
  const rows = sql<unknown[], FileRow>(
    `SELECT id, title, created_at AS createdAt, updated_at AS updatedAt, org_id AS orgId, trashed_at AS trashedAt, body
     FROM documents WHERE doc_type = 'widget' AND ${condition}`,
  ).all(...args)
  return rows.flatMap(({ body: text, trashedAt, ...row }) => {
    const body = readWidgetFileBody(text)
    if (!body) return []
    const { kind, content, color, titleSource } = body
    return [{ ...row, kind, content, color, titleSource, trashed: trashedAt !== null }]
  })
}

/** Live files of the active organisation, newest first. */
export function listWidgetFiles(): WidgetFile[] {
  return selectFiles('org_id = ? AND archived = 0 AND trashed_at IS NULL ORDER BY updated_at DESC, id', getActiveOrgId())
}

/** Trashed ones too. */
export function getWidgetFile(id: string): WidgetFile | null {
  return selectFiles('id = ?', id)[0] ?? null
}

/** Kinds whose content is words. The others hold settings, and "paused" is no title for a timer. */
export const WORDED: ReadonlySet<string> = new Set([
  'sticky',
  'note',
  'markdown',
  'page',
  'card',
  'task-list',
  'mindmap',
  'living-doc',
  'field',
  'stat-card',
])

/** Their text begins with what they are, so they are called by the words in what is stored. */
const LABELLED = new Set(['field', 'stat-card'])

function derivedTitle(kind: string, content: string): string | null {
  if (kind === 'table') return tableTitle(content)
  if (kind === 'mindmap') return mindmapTitle(middleOf(content))
  if (kind === 'webview') return deriveTitle({ url: content })
  // A list called by its first task would keep that name when the task is done.
  if (!WORDED.has(kind) || kind === 'task-list') return null
  try {
    if (LABELLED.has(kind)) return deriveTitle({ body: content })
    const text = readText({ kind, title: '', content })
    // What has no words yet would be called by the form in which it is stored.
    if (text === null && /^\s*[{[]/.test(content)) return null
    const title = text === null ? deriveTitle({ body: content }) : deriveTitle({ text })
    return isUntitled(title) ? null : title
  } catch {
    return null
  }
}

export function middleOf(mindmap: unknown): string {
  const map = parseJson(mindmap)
  return isObject(map) ? (mindmapOutline(map.root).split('\n')[0] ?? '') : ''
}
/** Its middle names a mind map, however short it is. */
export function mindmapTitle(middle: string): string | null {
  const label = cleanDerivedTitle(middle)
  return !label || isNewIdea({ label }) ? null : label
}

/** A table widget only holds the id of its table. */
function tableTitle(tableId: string): string | null {
  const title = sqlValue<[string], string>('SELECT title FROM zv_tables WHERE id = ?').get(tableId)
  return isUntitled(title) ? null : (title?.trim().slice(0, MAX_TITLE) ?? null)
}

function titleFor(kind: string, given: string, content: string): { title: string; titleSource: TitleSource } {
  const derived = derivedTitle(kind, content)
  // A copy comes with its name, which goes on following the text where nobody gave it.
  if (!isUntitled(given) && given.trim() !== derived) return { title: given.trim().slice(0, MAX_TITLE), titleSource: 'user' }
  if (derived) return { title: derived, titleSource: 'derived' }
  return { title: placeholderWidgetFileTitle(kind, new Date()), titleSource: 'placeholder' }
}

export interface CreateOptions {
  defaultContent?: string
  /** The file is about to be shown on a desk. */
  placing?: boolean
  orgId?: string
}

export function createWidgetFile(draft: WidgetFileDraft, options: CreateOptions = {}): WidgetFile {
  const { kind } = draft
  if (!kind || typeof kind !== 'string') throw new Error('No file was made: it was not said which work widget it is for.')
  if (![draft.title ?? '', draft.content ?? ''].every((words) => typeof words === 'string')) {
    throw new Error('No file was made: the title and the content of a work widget are text.')
  }
  if (!isWidgetFileKind(kind)) throw new Error(`A ${kind} work widget only works on a desk, so it cannot be a file.`)
  const standard = kind === 'task-list' && !options.placing ? OWN_TASK_LIST : (options.defaultContent ?? '')
  const content = draft.content ?? standard
  const color = draft.color ?? (kind === 'sticky' ? STICKY_YELLOW : null)
  const { title, titleSource } = titleFor(kind, draft.title ?? '', content)
  const body: WidgetFileBody = { v: 1, kind, content, color, titleSource }
  return inTransaction(() => {
    const { id } = createDocument({ docType: 'widget', title, body, orgId: options.orgId })
    placeDocument(id, draft.parentId ?? null, options.orgId)
    return getWidgetFile(id) as WidgetFile
  })
}

export interface WidgetFilePatch {
  content?: string
  title?: string
  color?: string | null
}

/** Changes the file and with it every instance. A title that says nothing never replaces one. */
export function updateWidgetFile(id: string, given: WidgetFilePatch, began?: string): WidgetFile | null {
  return inTransaction(() => {
    const file = getWidgetFile(id)
    if (!file) return null
    const patch = besideOthers(given, file, began)
    const content = patch.content ?? file.content
    const color = patch.color === undefined ? file.color : patch.color
    const { title, titleSource } = nextTitle(file, patch)
    const body: WidgetFileBody = { v: 1, kind: file.kind, content, color, titleSource }
    if (title === file.title && content === file.content && color === file.color && titleSource === file.titleSource) return file
    updateDocument(id, { title, body })
    if (file.kind === 'table' && title !== file.title) renameTable(content, file.title, title)
    return getWidgetFile(id)
  })
}

/** Its first name is taken back: it is called as when it had none. */
export function takeNameBack(id: string, title: string): void {
  const file = getWidgetFile(id)
  if (!file || title === file.title || !isPlaceholderWidgetFileTitle(title)) return
  const { kind, content, color } = file
  updateDocument(id, { title, body: { v: 1, kind, content, color, titleSource: 'placeholder' } satisfies WidgetFileBody })
  if (kind === 'table') renameTable(content, file.title, title)
}

/** A table that is called as its file, or nothing yet, goes on being called so: charts and pickers list it by its own name. */
function renameTable(id: string, from: string, to: string): void {
  const { changes } = sql(
    `UPDATE zv_tables SET title = ?, updated_at = ? WHERE id = ? AND trashed_at IS NULL AND (title = ? OR trim(title) IN ('', 'Untitled'))`,
  ).run(to, Date.now(), id, from)
  if (changes) notify('tableChanged', id)
}

function nextTitle(file: WidgetFile, patch: WidgetFilePatch): Pick<WidgetFile, 'title' | 'titleSource'> {
  const given = patch.title?.trim() ?? ''
  if (given && given !== file.title && !isUntitled(given) && !isPlaceholderWidgetFileTitle(given)) {
    // Undo gives it back the name that its words gave it.
    const isOfWords = given === derivedTitle(file.kind, patch.content ?? file.content)
    return { title: given.slice(0, MAX_TITLE), titleSource: isOfWords ? 'derived' : 'user' }
  }
  // Its name was taken back with the file that had filled it.
  if (file.kind === 'table' && isPlaceholderWidgetFileTitle(given) && tableTitle(file.content) === given)
    return { title: given, titleSource: 'placeholder' }
  // A derived title follows the text: the first save often holds half a word.
  const follows = file.titleSource === 'placeholder' || file.titleSource === 'derived'
  const isEdited = patch.content !== undefined && patch.content !== file.content
  const derived = follows && isEdited ? derivedTitle(file.kind, patch.content ?? '') : null
  if (derived) return { title: derived, titleSource: 'derived' }
  // What was pasted and taken back leaves no name behind.
  if (isEdited && file.titleSource === 'derived' && !readText({ kind: file.kind, title: '', content: patch.content ?? '' })?.trim())
    return { title: placeholderWidgetFileTitle(file.kind, new Date()), titleSource: 'placeholder' }
  return file
}

/** For content whose text stands elsewhere, such as in a table: the title is taken from it anew. */
export function renewDerivedTitle(id: string): void {
  const file = getWidgetFile(id)
  if (!file || (file.titleSource !== 'derived' && file.titleSource !== 'placeholder')) return
  const title = derivedTitle(file.kind, file.content)
  if (!title || title === file.title) return
  const { kind, content, color } = file
  updateDocument(id, { title, body: { v: 1, kind, content, color, titleSource: 'derived' } satisfies WidgetFileBody })
}

export interface WidgetPlace {
  taskId: string
  x?: number
  y?: number
  width?: number
  height?: number
}

/** Shows a live file on a desk. */
export function placeWidgetFile(id: string, place: WidgetPlace): Widget | null {
  const file = getWidgetFile(id)
  if (!file || file.trashed) return null
  const { kind, title, content, color } = file
  return insertWidget({ ...place, kind, title, content, color, syncGroupId: toWidgetFileRef(id) }).widget
}

export function createAndPlaceWidgetFile(kind: string, place: WidgetPlace, options: CreateOptions = {}) {
  if (!isStandaloneWidgetKind(kind)) throw new Error(`A ${kind} work widget only works on a desk, so it cannot be a file.`)
  return inTransaction(() => {
    const file = createWidgetFile({ kind }, { ...options, placing: true })
    return { file, widget: placeWidgetFile(file.id, place) as Widget }
  })
}

export function widgetFileInstances(id: string): Widget[] {
  return selectWidgets('sync_group_id = ? AND trashed_at IS NULL ORDER BY created_at, id', toWidgetFileRef(id))
}

/** The desks that each file is on, by title. */
export function widgetFilePlacements(ids: readonly string[]): Record<string, WidgetFilePlacement[]> {
  const places = new Map<string, WidgetFilePlacement[]>(ids.map((id) => [id, []]))
  const rows = sql<[string], { ref: string; deskId: string; deskTitle: string }>(
    `SELECT DISTINCT w.sync_group_id AS ref, n.id AS deskId, n.title AS deskTitle FROM widgets w JOIN nodes n ON n.id = w.task_id
     WHERE w.sync_group_id IN (SELECT value FROM json_each(?)) AND w.trashed_at IS NULL AND n.trashed_at IS NULL`,
  ).all(JSON.stringify(Array.from(places.keys(), toWidgetFileRef)))
  for (const { ref, deskId, deskTitle } of rows) {
    places.get(fromWidgetFileRef(ref) ?? '')?.push({ deskId, deskTitle: deskTitle.trim() || 'Untitled desk' })
  }
  for (const list of places.values()) list.sort((a, b) => a.deskTitle.localeCompare(b.deskTitle))
  return Object.fromEntries(places)
}

/**
 * Files a desk widget with every widget of its sync group; a live file it belongs to is given back.
 * Null when there is no such widget or its kind cannot be a file.
 */
export function promoteWidget(widgetId: string): WidgetFile | null {
  return inTransaction(() => {
    const widget = getWidget(widgetId)
    if (!widget) return null
    const group = widget.syncGroupId
    if (isLiveWidgetFile(group)) return getWidgetFile(fromWidgetFileRef(group) ?? '')
    const { kind, content, color } = widget
    if (!isStandaloneWidgetKind(kind)) return null
    const { title, titleSource } = titleFor(kind, widget.title, content)
    // The same id on every device: two that file one widget make one file.
    const ownId = ownFileOf(fromWidgetFileRef(group) ?? group ?? widgetId)
    const id = documentTrashTime(ownId) === undefined ? ownId : newId()
    sql('UPDATE widgets SET sync_group_id = ?, title = ? WHERE id = ? OR (sync_group_id = ? AND trashed_at IS NULL)').run(
      toWidgetFileRef(id),
      title,
      widgetId,
      group,
    )
    const orgId = deskOrg(widget.taskId)
    createDocument({ id, docType: 'widget', title, body: { v: 1, kind, content, color, titleSource } satisfies WidgetFileBody, orgId })
    // It is as old as its widget: "Recent" and Files would call a whole workspace new after the first start.
    sql('UPDATE documents SET created_at = ?, updated_at = ? WHERE id = ?').run(widget.createdAt, widget.updatedAt, id)
    placeDocument(id, null, orgId)
    return getWidgetFile(id)
  })
}

/** A widget belongs where its desk belongs, whichever organisation is open. On a shared desk everybody has files of their own. */
export function deskOrg(taskId: string): string {
  const own = `SELECT iif(shared_root_id IS NULL, org_id, '${PERSONAL_ORG_ID}') FROM nodes WHERE id = ?`
  return sqlValue<[string], string>(own).get(taskId) ?? getActiveOrgId()
}

export function trashWidgetFile(id: string): boolean {
  return getDocument(id)?.docType === 'widget' && documentTrashTime(id) === null && trashDocument(id)
}

/** Files the desk widgets that are not filed yet, letting other work in between. Running it again finds nothing. */
export async function runWidgetFileBackfill(): Promise<{ orgs: number; widgets: number; files: number }> {
  const waiting = sql<[], { id: string; kind: string; orgId: string }>(
    `SELECT w.id, w.kind, n.org_id AS orgId FROM widgets w JOIN nodes n ON n.id = w.task_id
     WHERE w.trashed_at IS NULL AND n.trashed_at IS NULL AND (w.sync_group_id IS NULL OR w.sync_group_id NOT LIKE 'wf:%')
     ORDER BY w.created_at, w.id`,
  ).all()
  const orgs = new Set<string>()
  let widgets = 0
  let files = 0
  for (const { id, kind, orgId } of waiting) {
    if (!isStandaloneWidgetKind(kind)) continue
    // Filing one widget of a group files the others with it.
    const isFiled = fromWidgetFileRef(getWidget(id)?.syncGroupId) !== null
    if (!isFiled && !promoteWidget(id)) continue
    orgs.add(orgId)
    widgets++
    if (!isFiled) files++
    await new Promise((next) => setImmediate(next))
  }
  return { orgs: orgs.size, widgets, files }
}
