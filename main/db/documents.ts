// Office documents and widget files. A body has a revision, so that no editor overwrites a newer body unseen.
import { isUtf8 } from 'node:buffer'
import { ReadyJson } from '../../bridge/wire.ts'
import { newId } from '../../shared/newId.ts'
import type { DocType, Document, DocumentDraft, DocumentMeta, DocumentPatch, DocumentSave } from '../../shared/records/document.ts'
import { withOtherIds } from '../../shared/widgetContent/names.ts'
import { fromWidgetFileRef, readWidgetFileBody, toWidgetFileRef } from '../../shared/widgetFiles.ts'
import {
  emptyDocumentBody,
  noteOwnBody,
  parseDocumentBody,
  refusesOverwrite,
  STORED_BODY,
  USED_AS_STORED,
  writeDocumentBody,
} from './documentBodies.ts'
import { deleteDocumentEntries, restoreDocumentEntries, trashDocumentEntries, WIDGET_KIND_COL } from './fileEntries.ts'
import { notify } from './notices.ts'
import { getActiveOrgId } from './session.ts'
import { renameWidgetsShowing, restoreTableOfFile } from './shown.ts'
import { inTransaction, sql, sqlValue } from './statements.ts'
import { restoreGroup, trashGroup, writeToGroup } from './widgetRecords.ts'

interface DocumentRow {
  id: string
  docType: DocType
  title: string
  archived: number
  createdAt: number
  updatedAt: number
  orgId: string | null
  bodyRev: number | null
  trashedAt: number | null
  body: string
}

const META = 'd.id, d.doc_type AS docType, d.title, d.archived, d.created_at AS createdAt, d.updated_at AS updatedAt'
const ROW = `${META}, d.org_id AS orgId, d.body_rev AS bodyRev, d.trashed_at AS trashedAt`
const readRow = (id: string) => sql<[string], DocumentRow>(`SELECT ${ROW}, d.body FROM documents d WHERE d.id = ?`).get(id)
const readBody = (id: string) => sqlValue<[string], string>('SELECT body FROM documents WHERE id = ?').get(id) ?? ''

export function rowToDoc(row: DocumentRow): Document {
  const { id, docType, title, createdAt, updatedAt, orgId } = row
  const body = parseDocumentBody(docType, row.body)
  return { id, docType, title, body, archived: row.archived === 1, createdAt, updatedAt, orgId, bodyRev: row.bodyRev ?? 0 }
}

type MetaRow = Omit<DocumentMeta, 'archived' | 'widgetKind'> & { archived: number; widgetKind: string | null }
const rowToMeta = ({ widgetKind, archived, ...row }: MetaRow): DocumentMeta => ({
  ...row,
  archived: archived === 1,
  ...(widgetKind ? { widgetKind } : {}),
})
const selectMeta = (rest: string, ...args: unknown[]) =>
  sql<unknown[], MetaRow>(`SELECT ${META}, ${WIDGET_KIND_COL} AS widgetKind FROM documents d WHERE ${rest}`)
    .all(...args)
    .map(rowToMeta)

/** Live documents of the active organisation without their bodies, newest first. */
export function listDocuments(): DocumentMeta[] {
  return selectMeta('d.org_id = ? AND d.archived = 0 AND d.trashed_at IS NULL ORDER BY d.updated_at DESC, d.id', getActiveOrgId())
}

export function listTrashedDocuments(): DocumentMeta[] {
  return selectMeta('d.org_id = ? AND d.trashed_at IS NOT NULL ORDER BY d.trashed_at DESC, d.id', getActiveOrgId())
}

/** A live document of any organisation, without its body. */
export function getDocumentMeta(id: string): (DocumentMeta & { orgId: string }) | null {
  const [meta] = selectMeta('d.id = ? AND d.trashed_at IS NULL', id)
  return meta ? { ...meta, orgId: sqlValue<[string], string>('SELECT org_id FROM documents WHERE id = ?').get(id) ?? '' } : null
}

/** Any document, trashed ones too. */
export function getDocument(id: string): Document | null {
  const row = readRow(id)
  return row ? rowToDoc(row) : null
}

const LONG_BODY = 65_536
const READY = `SELECT ${META}, d.org_id AS orgId, d.body_rev AS bodyRev, CAST(d.body AS BLOB) AS body FROM documents d
  WHERE d.id = ? AND octet_length(d.body) > ${LONG_BODY} AND d.doc_type IN ('${USED_AS_STORED.join("', '")}') AND json_valid(d.body)`

/**
 * A document for the page whose long body goes there as it is stored: to read and write a megabyte of text would hold up
 * everything else for ten times as long as to pass it on. Null for what has to be read, or is as quickly read.
 */
export function getReadyDocument(id: string): ReadyJson | null {
  const row = sql<[string], Omit<DocumentRow, 'body'> & { body: Buffer }>(READY).get(id)
  // The database takes a text to end at a zero.
  if (!row || !isUtf8(row.body) || row.body.includes(0)) return null
  const { body, ...rest } = row
  const document: Omit<Document, 'body'> = { ...rest, archived: row.archived === 1, bodyRev: row.bodyRev ?? 0 }
  return new ReadyJson([`${JSON.stringify(document).slice(0, -1)},"body":`, body, '}'])
}

const LONG_TO_READ = 1024 * 1024
/** A document whose body is so long that nobody should read all of it; null for any other. */
export function getLongDocument(id: string): (Omit<DocumentRow, 'body'> & { body: Buffer }) | null {
  const long = `SELECT ${ROW}, CAST(d.body AS BLOB) AS body FROM documents d WHERE d.id = ? AND octet_length(d.body) > ${LONG_TO_READ}`
  return sql<[string], Omit<DocumentRow, 'body'> & { body: Buffer }>(long).get(id) ?? null
}

/** When the document went to the trash; null while it is live, undefined when there is none. */
export function documentTrashTime(id: string): number | null | undefined {
  return sqlValue<[string], number | null>('SELECT trashed_at FROM documents WHERE id = ?').get(id)
}

/** An id that exists gives that document unchanged, so that a repeated create does nothing. */
export function createDocument(draft: DocumentDraft & { orgId?: string }): Document {
  const existing = draft.id ? getDocument(draft.id) : null
  if (existing) return existing
  const id = draft.id || newId()
  const now = Date.now()
  const body = writeDocumentBody(draft.body ?? emptyDocumentBody(draft.docType))
  sql(`INSERT INTO documents (id, doc_type, title, body, created_at, updated_at, org_id) VALUES (?, ?, ?, ${STORED_BODY}, ?, ?, ?)`).run(
    id,
    draft.docType,
    draft.title ?? '',
    body,
    now,
    now,
    draft.orgId ?? getActiveOrgId(),
  )
  notify('documentChanged', id)
  notify('documentBodyChanged', id, 0)
  if (!(draft.body instanceof Uint8Array)) return getDocument(id) as Document
  // Whoever hands over bytes holds the body already: it is neither read again nor sent back.
  const { docType, title = '', orgId = getActiveOrgId() } = draft
  return { id, docType, title, body: emptyDocumentBody(docType), archived: false, createdAt: now, updatedAt: now, orgId, bodyRev: 0 }
}

export type StoredDocument = Pick<DocumentRow, 'docType' | 'title' | 'body'>
/** Also of a document in the trash. */
export const readStoredDocument = (id: string): StoredDocument | undefined =>
  sql<[string], StoredDocument>('SELECT doc_type AS docType, title, body FROM documents WHERE id = ?').get(id)

/**
 * A document of its own with the same title and body, as they are or as they were kept. `ids` has its new one, and those of all that its
 * body may name.
 */
export function copyDocument(id: string, orgId: string, ids: ReadonlyMap<string, string>, row = readStoredDocument(id)): void {
  const copy = ids.get(id)
  if (!copy || !row) return
  const { docType, title, body } = row
  const now = Date.now()
  sql(
    `INSERT INTO documents (id, doc_type, title, body, created_at, updated_at, org_id)
     VALUES (@copy, @docType, @title, @body, @now, @now, @orgId)`,
  ).run({ copy, docType, title, body: withOtherIds(body, ids), now, orgId })
  notify('documentChanged', copy)
  notify('documentBodyChanged', copy, 0)
}

export function updateDocument(id: string, patch: DocumentPatch): Document | null {
  return inTransaction(() => {
    // Without its body, which may be long and is mostly replaced.
    const row = sql<[string], Omit<DocumentRow, 'body'>>(`SELECT ${ROW} FROM documents d WHERE d.id = ?`).get(id)
    if (!row) return null
    const next = { ...row, updatedAt: Date.now() }
    if (patch.title !== undefined) next.title = patch.title
    if (patch.archived !== undefined) next.archived = Number(patch.archived)
    const body = patch.body === undefined ? null : bodyToWrite(row, patch)
    const { title, archived, updatedAt } = next
    if (body === null) sql('UPDATE documents SET title = ?, archived = ?, updated_at = ? WHERE id = ?').run(title, archived, updatedAt, id)
    else {
      next.bodyRev = (row.bodyRev ?? 0) + 1
      const write = sql(`UPDATE documents SET title = ?, archived = ?, updated_at = ?, body_rev = ?, body = ${STORED_BODY} WHERE id = ?`)
      write.run(title, archived, updatedAt, next.bodyRev, body, id)
    }
    // Whoever hands over bytes holds the body already: it is neither read again nor sent back.
    const isReady = body instanceof Uint8Array
    if (isReady) noteOwnBody(id, String(next.bodyRev))
    const document = rowToDoc({ ...next, body: isReady ? '' : (body ?? readBody(id)) })
    if (document.docType === 'widget') updateInstances(document)
    else if (title !== row.title) renameWidgetsShowing(id, row.title, title)
    notify('documentChanged', id)
    if (body !== null) notify('documentBodyChanged', id, document.bodyRev)
    return document
  })
}

function bodyToWrite(row: Omit<DocumentRow, 'body'>, patch: DocumentPatch): string | Uint8Array | null {
  if (patch.expectedBodyRev !== undefined && patch.expectedBodyRev !== (row.bodyRev ?? 0)) return null
  if (refusesOverwrite(row.docType, { id: row.id, version: String(row.bodyRev ?? 0), read: () => readBody(row.id) }, patch.body)) {
    console.warn(`[documents] refused to overwrite newer-format drawing ${row.id} with an older-format body`)
    return null
  }
  return writeDocumentBody(patch.body)
}

/** A widget file and its instances on desks always show the same. */
function updateInstances(document: Document): void {
  const body = readWidgetFileBody(document.body)
  if (body) writeToGroup(toWidgetFileRef(document.id), { title: document.title, content: body.content, color: body.color })
}

/** Writes the body only over the revision the caller has seen. */
export function updateDocumentBody(id: string, body: unknown, expectedBodyRev: number): DocumentSave {
  return inTransaction((): DocumentSave => {
    const rev = sqlValue<[string], number | null>('SELECT coalesce(body_rev, 0) FROM documents WHERE id = ?').get(id)
    const doc = rev === expectedBodyRev ? updateDocument(id, { body }) : getDocument(id)
    if (!doc) return { ok: false, reason: 'missing' }
    // The revision stays where a newer release's body was kept: the editor has to hear of it.
    const isWritten = rev === expectedBodyRev && doc.bodyRev !== expectedBodyRev
    return isWritten ? { ok: true, doc } : { ok: false, reason: 'stale', current: doc }
  })
}

/** The document, its instances on desks and its place in Files go to the trash with one time stamp and come back by it. */
export function trashDocument(id: string): boolean {
  return inTransaction(() => {
    const at = Date.now()
    const changed = sql('UPDATE documents SET trashed_at = ? WHERE id = ? AND trashed_at IS NULL').run(at, id).changes > 0
    if (!changed) return false
    trashGroup(toWidgetFileRef(id), at)
    trashDocumentEntries(id, at)
    notify('documentChanged', id)
    return true
  })
}

export function restoreDocument(id: string): boolean {
  return inTransaction(() => {
    const trashedAt = documentTrashTime(id)
    if (!trashedAt) return false
    sql('UPDATE documents SET trashed_at = NULL, updated_at = ? WHERE id = ?').run(Date.now(), id)
    restoreTableOfFile(id)
    restoreGroup(toWidgetFileRef(id), trashedAt)
    restoreDocumentEntries(id, trashedAt)
    notify('documentChanged', id)
    return true
  })
}

/** Deletes the document for good, with its versions, comments and entries in Files. */
export function purgeDocument(id: string): boolean {
  return inTransaction(() => {
    const deleted = sql('DELETE FROM documents WHERE id = ?').run(id).changes > 0
    if (!deleted) return false
    deleteDocumentEntries(id)
    notify('documentChanged', id)
    return true
  })
}

/** Whether the sync group of a widget names a widget file that is not in the trash. */
export function isLiveWidgetFile(syncGroupId: string | null): boolean {
  const id = fromWidgetFileRef(syncGroupId)
  return id !== null && documentTrashTime(id) === null
}
