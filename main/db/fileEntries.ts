// The rows of the Files tree. The rules of moving, naming, trashing and tagging stand in fileManager.ts.
import { bareLetters } from '../../shared/bareLetters.ts'
import { titleMatchScore } from '../../shared/mentions/titleMatch.ts'
import { newId } from '../../shared/newId.ts'
import type { DocType } from '../../shared/records/document.ts'
import type { FileEntry } from '../../shared/records/file.ts'
import { getActiveOrgId } from './session.ts'
import { sql, sqlLists, sqlValue } from './statements.ts'

/** In the order of `SELECT`. Lists of values are read several times as fast as records, which tells in a folder of thousands. */
type EntryValues = [
  id: string,
  parentId: string | null,
  kind: string,
  name: string,
  createdAt: number,
  updatedAt: number,
  docId: string | null,
  docType: DocType | null,
  widgetKind: string | null,
  ext: string,
  mimeType: string | null,
  sizeBytes: number,
  orgId: string,
  childCount: number,
]

/** For joins with `documents`: the kind that a work-widget file holds. */
export const WIDGET_KIND_COL = "CASE WHEN d.doc_type = 'widget' AND json_valid(d.body) THEN json_extract(d.body, '$.kind') END"

/** What an entry is called: a document by its title, anything else by its display name, else the name it came with. */
export const ENTRY_NAME =
  "CASE WHEN e.kind = 'doc' THEN coalesce(d.title, '') ELSE coalesce(nullif(e.display_name, ''), e.original_name) END"
const ENTRY_TIME = "coalesce(CASE WHEN e.kind = 'doc' THEN d.updated_at END, e.updated_at, e.created_at)"

// What went to the trash together has one time there, and still counts as the content of its folder.
const SELECT = `SELECT e.id, e.parent_id, e.kind, ${ENTRY_NAME}, e.created_at, ${ENTRY_TIME} AS updatedAt,
  e.doc_id, d.doc_type, ${WIDGET_KIND_COL}, e.ext, e.mime_type, e.size_bytes, e.org_id,
  CASE WHEN e.kind = 'folder' THEN (SELECT count(*) FROM zv_files c WHERE c.parent_id = e.id AND c.trashed_at IS e.trashed_at) ELSE 0 END
  FROM zv_files e LEFT JOIN documents d ON d.id = e.doc_id`

function toEntry(values: EntryValues): FileEntry {
  const [id, parentId, kind, name, createdAt, updatedAt, docId, docType, widgetKind, ext, mimeType, sizeBytes, orgId, childCount] = values
  if (kind === 'folder') return { id, parentId, name, createdAt, updatedAt, orgId, kind, childCount }
  if (kind === 'doc' && docId && docType) {
    const widget = widgetKind ? { widgetKind } : {}
    return { id, parentId, name, createdAt, updatedAt, orgId, kind, docId, docType, ...widget }
  }
  return { id, parentId, name, createdAt, updatedAt, orgId, kind: 'file', ext, mimeType, sizeBytes }
}

/** Live entries by a condition over `e` (the entry) and `d` (its document). An entry whose document is in the trash is left out. */
export function selectEntries(rest: string, ...args: unknown[]): FileEntry[] {
  const live = "e.trashed_at IS NULL AND (e.kind <> 'doc' OR (d.id IS NOT NULL AND d.trashed_at IS NULL))"
  return sqlLists<unknown[], EntryValues>(`${SELECT} WHERE ${live} AND ${rest}`)
    .all(...args)
    .map(toEntry)
}

/** A note without a word and a name, as Undo leaves one behind for each that was only begun. Nobody looks for it. */
const IS_BLANK_NOTE = `CASE WHEN d.doc_type = 'widget' AND json_valid(d.body) THEN d.body ->> '$.content' IS ''
  AND d.body ->> '$.titleSource' IS 'placeholder' AND coalesce(d.body ->> '$.kind', '') IN ('sticky', 'note', 'markdown', 'page', 'card')
  ELSE 0 END`

export function selectTrashedEntries(): FileEntry[] {
  return sqlLists<[], EntryValues>(
    `${SELECT} WHERE e.trashed_at IS NOT NULL AND (e.kind <> 'doc' OR (d.id IS NOT NULL AND NOT ${IS_BLANK_NOTE}))
     AND NOT EXISTS (SELECT 1 FROM zv_files p WHERE p.id = e.parent_id AND p.trashed_at IS NOT NULL) ORDER BY e.trashed_at DESC, e.id`,
  )
    .all()
    .map(toEntry)
}

/** Without accents and capitals, as people type when they look for something. */
export const plain = (text: string) => bareLetters(text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase())

/** The live entries that are called so, and those of them whose names fit best, as lists for the database. */
export function entriesNamed(words: string): { all: string; best: string } {
  // Only names are read of all entries: whole ones would bring the bodies of documents along.
  const named = sql<[], { id: string; name: string }>(
    `SELECT e.id, ${ENTRY_NAME} AS name FROM zv_files e LEFT JOIN documents d ON d.id = e.doc_id WHERE e.trashed_at IS NULL`,
  ).all()
  const all: string[] = []
  let best: string[] = []
  let most = 0
  for (const { id, name } of named) {
    const score = titleMatchScore(name, words)
    if (score <= 0) continue
    all.push(id)
    const fit = Math.floor(score / 10)
    if (fit > most) best = []
    if (fit >= most) best.push(id)
    most = Math.max(most, fit)
  }
  return { all: JSON.stringify(all), best: JSON.stringify(best) }
}

export function getEntry(id: string): FileEntry | null {
  return selectEntries('e.id = ?', id)[0] ?? null
}

export interface EntryDraft {
  id?: string
  kind: 'folder' | 'doc'
  parentId: string | null
  name?: string
  docId?: string
  orgId?: string
}

/** A folder or a filed document; stored files come with their bytes. */
export function insertEntry({ id = newId(), kind, parentId, name = '', docId, orgId }: EntryDraft): string {
  const now = Date.now()
  sql(
    `INSERT INTO zv_files (id, parent_id, kind, original_name, display_name, doc_id, created_at, updated_at, org_id)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(id, parentId, kind, name, name || null, docId ?? null, now, now, orgId ?? getActiveOrgId())
  return id
}

/** Puts a document into a folder: its entry, also a trashed one, moves there; without one it gets an entry. */
export function placeDocument(docId: string, parentId: string | null, orgId?: string): string {
  const existing = sqlValue<[string], string>(
    "SELECT id FROM zv_files WHERE doc_id = ? AND kind = 'doc' ORDER BY trashed_at IS NOT NULL, created_at LIMIT 1",
  ).get(docId)
  // The same id on every device: two that file one document make one entry.
  if (!existing) return insertEntry({ id: `file-${docId}`, kind: 'doc', parentId, docId, orgId })
  sql('UPDATE zv_files SET parent_id = ?, trashed_at = NULL, updated_at = ? WHERE id = ?').run(parentId, Date.now(), existing)
  return existing
}

/** A document's entry goes to the trash with it, and comes back with it by the same time stamp. */
export function trashDocumentEntries(docId: string, at: number): void {
  sql('UPDATE zv_files SET trashed_at = ? WHERE doc_id = ? AND trashed_at IS NULL').run(at, docId)
}
export function restoreDocumentEntries(docId: string, trashedAt: number): void {
  const ids = sqlValue<[string, number], string>(
    'UPDATE zv_files SET trashed_at = NULL WHERE doc_id = ? AND trashed_at = ? RETURNING id',
  ).all(docId, trashedAt)
  liftFromTrashedFolders(ids)
}
export function deleteDocumentEntries(docId: string): void {
  sql('DELETE FROM zv_files WHERE doc_id = ?').run(docId)
}

/** Entries whose folder or plan is in the trash would be nowhere to be found, so they come to the top level. */
export function liftFromTrashedFolders(ids: readonly string[]): void {
  const isTrashed = (table: 'zv_files' | 'nodes') =>
    `EXISTS (SELECT 1 FROM ${table} p WHERE p.id = zv_files.parent_id AND p.trashed_at IS NOT NULL)`
  sql(
    `UPDATE zv_files SET parent_id = NULL WHERE id IN (SELECT value FROM json_each(?)) AND trashed_at IS NULL
     AND (${isTrashed('zv_files')} OR ${isTrashed('nodes')})`,
  ).run(JSON.stringify(ids))
}

interface TreeRow {
  id: string
  kind: string
  ext: string
  docId: string | null
}

/** An entry and everything below it, parents first, as long as the state given holds. */
export function entrySubtree(id: string, state: 'live' | 'trashed'): TreeRow[] {
  const is = state === 'live' ? 'IS NULL' : 'IS NOT NULL'
  return sql<[string], TreeRow>(
    `WITH RECURSIVE tree (id, depth) AS (
       SELECT id, 0 FROM zv_files WHERE id = ? AND trashed_at ${is}
       UNION SELECT c.id, tree.depth + 1 FROM zv_files c JOIN tree ON c.parent_id = tree.id WHERE c.trashed_at ${is} AND tree.depth < 500)
     SELECT e.id, e.kind, e.ext, e.doc_id AS docId FROM (SELECT id, min(depth) AS depth FROM tree GROUP BY id) t
     JOIN zv_files e ON e.id = t.id ORDER BY t.depth`,
  ).all(id)
}
