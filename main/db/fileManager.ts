// The Files tree: folders, stored files and filed documents. Trashing a document's entry leaves the document.
import { setImmediate as pause } from 'node:timers/promises'
import { newId } from '../../shared/newId.ts'
import type { DocType } from '../../shared/records/document.ts'
import { type FileEntry, type FileLocation, type FolderEntry, type FolderStep, MOST_FOUND_ENTRIES } from '../../shared/records/file.ts'
import { everyIdIn } from '../../shared/widgetContent/names.ts'
import { onDatabaseClose } from './database.ts'
import { purgeDocument, restoreDocument, updateDocument } from './documents.ts'
import {
  entriesNamed,
  entrySubtree,
  getEntry,
  insertEntry,
  liftFromTrashedFolders,
  placeDocument,
  selectEntries,
  selectTrashedEntries,
  WIDGET_KIND_COL,
} from './fileEntries.ts'
import { fileBlobs } from './files.ts'
import { notify } from './notices.ts'
import { getActiveOrgId } from './session.ts'
import { renameWidgetsOfFile } from './shown.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'
import { trashLimit } from './trashLimit.ts'
import { updateWidgetFile, widgetFileInstances } from './widgetFiles.ts'
import { standBeside } from './widgetRecords.ts'

export { getEntry as getFileEntry }

// ── reading ──────────────────────────────────────────────────────────────────
/** The entries of a folder, a plan or the top level. */
export function listFileEntries(parentId: string | null): FileEntry[] {
  tidyUp(parentId)
  return selectListed(parentId, getActiveOrgId())
}

function tidyUp(parentId: string | null): void {
  purgeOnce()
  if (!parentId) fileWidgetDocuments(getActiveOrgId())
}

const FIRST_ROW = 0
const LAST_ROW = Number.MAX_SAFE_INTEGER
function selectListed(parentId: string | null, org: string, from = FIRST_ROW, to = LAST_ROW): FileEntry[] {
  const rest = 'AND e.org_id = ? AND e.rowid > ? AND e.rowid <= ? ORDER BY e.created_at, e.id'
  if (parentId) return selectEntries(`e.parent_id = ? ${rest}`, parentId, org, from, to)
  // Files that came with a desk have lost their folders, and those of another workspace are never open here.
  return selectEntries(
    `(e.parent_id IS NULL OR (NOT EXISTS (SELECT 1 FROM zv_files p WHERE p.id = e.parent_id AND p.org_id = e.org_id) AND NOT EXISTS (SELECT 1 FROM nodes n WHERE n.id = e.parent_id)))
     ${rest}`,
    org,
    from,
    to,
  )
}

const SLICE = 4000
/** The same for a folder of any size: the core answers others between its parts. */
export async function listLargeFolder(parentId: string | null): Promise<FileEntry[]> {
  tidyUp(parentId)
  const rows = sqlValue<[string | null], number>('SELECT rowid FROM zv_files WHERE parent_id IS ? ORDER BY rowid').all(parentId)
  const org = getActiveOrgId()
  if (rows.length <= SLICE) return selectListed(parentId, org)
  const found: FileEntry[] = []
  let from = FIRST_ROW
  for (let at = SLICE; from < LAST_ROW; at += SLICE) {
    const to = rows[at] ?? LAST_ROW
    for (const entry of selectListed(parentId, org, from, to)) found.push(entry)
    from = to
    await pause()
  }
  return found
}

function fileWidgetDocuments(org: string): void {
  const unfiled = sqlValue<[string], string>(
    `SELECT id FROM documents d WHERE doc_type = 'widget' AND org_id = ? AND archived = 0 AND trashed_at IS NULL
     AND NOT EXISTS (SELECT 1 FROM zv_files e WHERE e.doc_id = d.id)`,
  ).all(org)
  if (unfiled.length) inTransaction(() => unfiled.forEach((id) => void placeDocument(id, null, org)))
}

/** The folders from the top level down to this one. */
export function folderPath(folderId: string | null): FolderStep[] {
  const steps: FolderStep[] = []
  const seen = new Set<string>()
  for (let id = folderId; id && !seen.has(id); ) {
    seen.add(id)
    const entry = getEntry(id)
    if (entry?.kind !== 'folder') break
    steps.unshift({ id, name: entry.name || 'Folder' })
    id = entry.parentId
  }
  return steps
}

/** `kind`: only folders of this workspace, for somebody who looks for one to put something into. */
export function searchFileEntries(text: string, kind?: string): FileEntry[] {
  if (!text.trim()) return []
  const { all, best } = entriesNamed(text)
  // Among hundreds of "Invoice 10" to "Invoice 199" the old "Invoice 1" must not be cut off.
  return selectEntries(
    `e.id IN (SELECT value FROM json_each(?)) AND (? IS NULL OR (e.kind = ? AND e.org_id = ?))
     ORDER BY e.id IN (SELECT value FROM json_each(?)) DESC, updatedAt DESC, e.id LIMIT ${MOST_FOUND_ENTRIES}`,
    all,
    kind ?? null,
    kind ?? null,
    getActiveOrgId(),
    best,
  )
}

export function locateDocument(documentId: string): FileLocation | null {
  const [entry] = selectEntries('e.doc_id = ? ORDER BY e.created_at, e.id LIMIT 1', documentId)
  return entry ? { entryId: entry.id, parentId: entry.parentId, path: folderPath(entry.parentId) } : null
}

/** Live documents that were never filed; one whose entry is in the trash was. */
export function unfiledDocuments(): { id: string; title: string; docType: DocType }[] {
  return sql<[string], { id: string; title: string; docType: DocType }>(
    `SELECT id, title, doc_type AS docType FROM documents d WHERE org_id = ? AND archived = 0 AND trashed_at IS NULL
     AND NOT EXISTS (SELECT 1 FROM zv_files e WHERE e.doc_id = d.id) ORDER BY updated_at DESC, id`,
  ).all(getActiveOrgId())
}

// ── writing ──────────────────────────────────────────────────────────────────
export function createFolder(parentId: string | null, name: string, explicitId?: string): FolderEntry {
  const existing = explicitId ? getEntry(explicitId) : null
  if (existing?.kind === 'folder') return existing
  const id = insertEntry({ id: explicitId || newId(), kind: 'folder', parentId, name: name.trim() || 'New folder' })
  liftFromTrashedFolders([id])
  return getEntry(id) as FolderEntry
}

/** A document's entry is named by its document, so the document is renamed; an empty title changes nothing there. */
export function renameFileEntry(id: string, name: string): FileEntry | null {
  return inTransaction(() => {
    const entry = getEntry(id)
    const title = name.trim()
    if (entry?.kind === 'doc') {
      if (title && entry.docType === 'widget') {
        updateWidgetFile(entry.docId, { title })
        // One of them may be open beside the list.
        for (const { taskId } of widgetFileInstances(entry.docId)) notify('deskChanged', taskId)
      } else if (title) updateDocument(entry.docId, { title })
    } else if (entry) {
      sql('UPDATE zv_files SET display_name = ?, updated_at = ? WHERE id = ?').run(title || 'Untitled', Date.now(), id)
      if (entry.kind === 'file') {
        notify('fileChanged', id, false)
        if (title) renameWidgetsOfFile(id, entry.name, title)
      }
    }
    return getEntry(id)
  })
}

/** Whether entries may stand below it: the top level, a live folder, or a plan, which keeps files of its own. */
function takesEntries(parentId: string | null): boolean {
  if (parentId === null || getEntry(parentId)?.kind === 'folder') return true
  return sqlValue<[string], number>('SELECT 1 FROM nodes WHERE id = ? AND trashed_at IS NULL').get(parentId) === 1
}

export function moveFileEntry(id: string, parentId: string | null): boolean {
  return inTransaction(() => {
    if (!getEntry(id) || !takesEntries(parentId)) return false
    if (entrySubtree(id, 'live').some((below) => below.id === parentId)) return false
    sql('UPDATE zv_files SET parent_id = ?, updated_at = ? WHERE id = ?').run(parentId, Date.now(), id)
    return true
  })
}

/** Moves the entry with all below it, and the documents filed there, into an organisation. */
export function moveFileEntryToOrg(id: string, orgId: string, teamId: string | null = null): string[] {
  if (!orgId) return []
  return inTransaction(() => {
    const tree = entrySubtree(id, 'live')
    const move = (table: 'zv_files' | 'documents', moved: string) =>
      sql(`UPDATE ${table} SET org_id = ?, team_id = ?, sync_rev = 0, needs_sync = 1 WHERE id = ?`).run(orgId, teamId, moved)
    for (const entry of tree) {
      move('zv_files', entry.id)
      if (entry.docId) move('documents', entry.docId)
      if (entry.kind === 'file') notify('fileChanged', entry.id, false)
    }
    return tree.map((entry) => entry.id)
  })
}

export function fileDocument(documentId: string, folderId: string | null): FileEntry | null {
  return inTransaction(() => {
    const isLive = sqlValue<[string], number>('SELECT 1 FROM documents WHERE id = ? AND archived = 0 AND trashed_at IS NULL').get(
      documentId,
    )
    if (!isLive) return null
    if (!takesEntries(folderId)) throw new Error('The document could not be filed: that folder no longer exists.')
    return getEntry(placeDocument(documentId, folderId))
  })
}

// ── the trash ────────────────────────────────────────────────────────────────
const announce = (entries: readonly { id: string; kind: string }[], force = false) => {
  for (const entry of entries) if (entry.kind === 'file') notify('fileChanged', entry.id, force)
}

/** Moves the entry and all below it to the trash with one time stamp; the ids are what restoring takes. */
export function trashFileEntry(id: string): string[] {
  return inTransaction(() => {
    const tree = entrySubtree(id, 'live')
    const at = Date.now()
    for (const entry of tree) sql('UPDATE zv_files SET trashed_at = ? WHERE id = ?').run(at, entry.id)
    announce(tree)
    return tree.map((entry) => entry.id)
  })
}

/** Takes exactly these out of the trash. */
export function restoreFileEntries(ids: readonly string[]): boolean {
  if (!ids.length) return false
  inTransaction(() => {
    const list = JSON.stringify(ids)
    // A document that went to the trash together with its entry comes back with it.
    const documents = sqlValue<[string], string>(
      `SELECT d.id FROM zv_files e JOIN documents d ON d.id = e.doc_id AND d.trashed_at = e.trashed_at
       WHERE e.id IN (SELECT value FROM json_each(?))`,
    ).all(list)
    const restored = sql<[string], { id: string; kind: string }>(
      'UPDATE zv_files SET trashed_at = NULL WHERE id IN (SELECT value FROM json_each(?)) AND trashed_at IS NOT NULL RETURNING id, kind',
    ).all(list)
    for (const id of documents) restoreDocument(id)
    liftFromTrashedFolders(ids)
    announce(restored, true)
  })
  return true
}

export function restoreFileEntryDeep(id: string): boolean {
  return inTransaction(() => {
    const entries = entrySubtree(id, 'trashed')
    const shown = () => entries.flatMap(({ docId }) => (docId ? widgetFileInstances(docId) : []))
    const stayed = new Set(shown().map((widget) => widget.id))
    const isBack = restoreFileEntries(entries.map((entry) => entry.id))
    for (const widget of shown()) if (!stayed.has(widget.id)) standBeside(widget)
    return isBack
  })
}

export const listTrashedFileEntries = selectTrashedEntries

/**
 * Deletes the trashed entry and the trashed ones below it for good, with the bytes of their files. Documents stay, except those that went to
 * the trash themselves. Of a table its file stays in there, too: it tells that nobody is to be offered the table.
 */
export function purgeFileEntry(id: string): boolean {
  const entries = entrySubtree(id, 'trashed')
  const documents = sqlValue<[string], string>(
    `SELECT d.id FROM zv_files e JOIN documents d ON d.id = e.doc_id AND d.trashed_at = e.trashed_at
     WHERE e.id IN (SELECT value FROM json_each(?)) AND ${WIDGET_KIND_COL} IS NOT 'table'`,
  ).all(JSON.stringify(entries.map((entry) => entry.id)))
  inTransaction(() => documents.forEach(purgeDocument))
  return deleteForGood(entries) > 0
}

function deleteForGood(entries: readonly { id: string; kind: string; ext: string }[]): number {
  inTransaction(() => {
    for (const { id } of entries) {
      sql('DELETE FROM zv_file_tags WHERE entry_id = ?').run(id)
      sql('DELETE FROM zv_files WHERE id = ?').run(id)
    }
    announce(entries)
  })
  for (const entry of entries) if (entry.kind === 'file') void fileBlobs.remove(entry.id, entry.ext)
  return entries.length
}

let isPurged = false
/** Counts the databases that were open before this one. */
let closed = 0
onDatabaseClose(() => {
  isPurged = false
  closed++
})

function purgeOnce(): void {
  if (isPurged) return
  isPurged = true
  purgeTrashedFileEntries().catch((error: unknown) => console.error('[files] the trash could not be emptied:', error))
}

const selectOld = (before: number) =>
  sql<[number], { id: string; kind: string; ext: string }>(
    `SELECT id, kind, ext FROM zv_files e WHERE trashed_at < ?
     AND NOT EXISTS (SELECT 1 FROM documents d WHERE d.id = e.doc_id AND d.trashed_at = e.trashed_at)`,
  ).all(before)

/**
 * An entry that went to the trash with its document waits there as long as the document does. So does a file that is still shown
 * somewhere: who tidied up Files did not mean the pictures of a letter.
 */
export async function purgeTrashedFileEntries(before = trashLimit()): Promise<number> {
  const files = new Set(selectOld(before).flatMap(({ id, kind }) => (kind === 'file' ? id : [])))
  const kept = await keptInEarlierStates(files)
  if (!kept) return 0
  // From here on in one go: what is put somewhere now stays.
  const shown = stillShown(files, before)
  return deleteForGood(selectOld(before).filter(({ id, kind }) => kind !== 'file' || (files.has(id) && !kept.has(id) && !shown.has(id))))
}

interface EarlierState {
  at: number
  text: string | null
}
const AT_ONCE = 20
const EARLIER_STATES = [
  ['templates', 'widgets_json'],
  ['templates', 'bodies_json'],
  ['canvas_snapshots', 'payload'],
  ['doc_snapshots', 'payload'],
] as const

/**
 * Those of the files that a template, the history of a desk or an earlier version of a document names. These are many and long: others
 * have their turn in between. Null when the workspace was closed meanwhile.
 */
async function keptInEarlierStates(files: ReadonlySet<string>): Promise<ReadonlySet<string> | null> {
  const kept = new Set<string>()
  const opened = closed
  for (const [table, column] of files.size ? EARLIER_STATES : []) {
    const next = `SELECT rowid AS at, ${column} AS text FROM ${table} WHERE rowid > ? ORDER BY rowid LIMIT ${AT_ONCE}`
    for (let from: number | undefined = 0; from !== undefined; await pause()) {
      if (closed !== opened) return null
      const rows: EarlierState[] = sql<[number], EarlierState>(next).all(from)
      for (const { text } of rows) for (const id of everyIdIn(text ?? '')) if (files.has(id)) kept.add(id)
      from = rows.at(-1)?.at
    }
  }
  return kept
}

/** Whether a desk or a document would lose something with it. */
export function isEntryStillShown(id: string): boolean {
  // A desk may show a folder as well as a file.
  const named = entrySubtree(id, 'trashed').flatMap((entry) => (entry.kind === 'doc' ? [] : entry.id))
  return stillShown(new Set(named), Number.MAX_SAFE_INTEGER).size > 0
}

/** All at once: the whole workspace is read for it. */
export const filesShown = (ids: readonly string[]): string[] => [...stillShown(new Set(ids), Number.MAX_SAFE_INTEGER)]

/** Those of the files that a desk, a document, a table, a task or a snippet names; what is long in the trash itself has no say. */
function stillShown(files: ReadonlySet<string>, before: number): ReadonlySet<string> {
  const shown = new Set<string>()
  if (!files.size) return shown
  const texts = sqlValue<[{ before: number }], string>(
    `SELECT content FROM widgets WHERE coalesce(trashed_at, @before) >= @before
     UNION ALL SELECT body FROM documents WHERE coalesce(trashed_at, @before) >= @before AND (doc_type = 'widget' OR instr(body, 'zv-file'))
     UNION ALL SELECT cells_json FROM zv_rows WHERE coalesce(trashed_at, @before) >= @before
     UNION ALL SELECT attachments_json FROM nodes WHERE attachments_json IS NOT NULL UNION ALL SELECT body_json FROM zv_snippets`,
  )
  for (const text of texts.iterate({ before })) for (const id of everyIdIn(text)) if (files.has(id)) shown.add(id)
  return shown
}
