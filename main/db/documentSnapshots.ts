// Earlier versions of document bodies, stored as documents are saved.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { newId } from '../../shared/newId.ts'
import { parseJson } from '../../shared/records/common.ts'
import type { DocSnapshot, Document, DocumentPatch, DocumentSave } from '../../shared/records/document.ts'
import { isLongBody, writeAlone, writeWhenSound } from './documentBodies.ts'
import { updateDocument, updateDocumentBody } from './documents.ts'
import { inTransaction, sql } from './statements.ts'

export const MAX_PER_DOC = 50
export const MIN_AUTO_INTERVAL_MS = 5 * 60_000

type Stored = DocSnapshot & { payload: string | null }
const SELECT = "SELECT id, doc_id AS docId, at, coalesce(label, '') AS label, coalesce(title, '') AS title"
const NEWEST_FIRST = 'ORDER BY at DESC, rowid DESC'

/** Bodies stay in the database, which tells by their lengths that most differ: a long one would be read for half a second. */
const IS_CURRENT = `(SELECT CASE WHEN octet_length(d.body) = octet_length(payload) THEN d.body = payload ELSE 0 END
  FROM documents d WHERE d.id = doc_id)`

export function listDocSnapshots(docId: string): DocSnapshot[] {
  return sql<[string], DocSnapshot>(`${SELECT} FROM doc_snapshots WHERE doc_id = ? ${NEWEST_FIRST}`).all(docId)
}

/** Stores the body as it is now. A body already stored gives that version; soon after another only a labelled one is stored. */
export function captureDocSnapshot(docId: string, label = '', always = false): DocSnapshot | null {
  return inTransaction(() => {
    const document = sql<[string], { title: string }>('SELECT title FROM documents WHERE id = ?').get(docId)
    if (!document) return null
    const found = sql<[string], DocSnapshot & { isCurrent: number }>(
      `${SELECT}, ${IS_CURRENT} AS isCurrent FROM doc_snapshots WHERE doc_id = ? ${NEWEST_FIRST} LIMIT 1`,
    ).get(docId)
    const { isCurrent, ...newest } = found ?? { isCurrent: 0, at: Number.NEGATIVE_INFINITY }
    if (isCurrent) return newest as DocSnapshot
    const now = Date.now()
    if (!label && !always && now - newest.at < MIN_AUTO_INTERVAL_MS) return null
    const snapshot: DocSnapshot = { id: newId(), docId, at: now, label, title: document.title }
    sql(
      'INSERT INTO doc_snapshots (id, doc_id, at, label, title, payload) SELECT ?, id, ?, ?, title, body FROM documents WHERE id = ?',
    ).run(snapshot.id, now, label, docId)
    sql(
      `DELETE FROM doc_snapshots WHERE doc_id = ? AND id NOT IN (SELECT id FROM doc_snapshots WHERE doc_id = ? ${NEWEST_FIRST} LIMIT ${MAX_PER_DOC})`,
    ).run(docId, docId)
    return snapshot
  })
}

/** Keeps a body that never was, or no longer is, the document's. */
export function keepDocVersion(docId: string, { label, title, body }: { label: string; title: string; body: string }): void {
  sql('INSERT INTO doc_snapshots (id, doc_id, at, label, title, payload) VALUES (?, ?, ?, ?, ?, ?)').run(
    newId(),
    docId,
    Date.now(),
    label,
    title,
    body,
  )
}

/**
 * What a save replaces may have come too soon after a version to become one, and would be missed a day later.
 * When most of a text goes at once, by a mishap or for a new beginning, it is kept however new the last version is.
 */
function keepReplaced(id: string, body: unknown): void {
  const stored = sql<[string], { length: number; hasVersion: number }>(
    `SELECT octet_length(body) AS length, EXISTS (SELECT 1 FROM doc_snapshots WHERE doc_id = d.id) AS hasVersion FROM documents d WHERE id = ?`,
  ).get(id)
  if (!stored) return
  const next = Buffer.byteLength(body instanceof Uint8Array ? body : (JSON.stringify(body) ?? ''))
  const isCleared = next * 2 < stored.length
  if (isCleared || stored.hasVersion) captureDocSnapshot(id, '', isCleared)
}

/** An editor's save: over the revision it started from, leaving a version behind. */
export function saveDocumentBody(id: string, body: unknown, expectedBodyRev: number, label = ''): DocumentSave {
  return inTransaction(() => {
    keepReplaced(id, body)
    const saved = updateDocumentBody(id, body, expectedBodyRev)
    if (saved.ok) captureDocSnapshot(id, label)
    return saved
  })
}

/** The same for a body that may be long. Then the version is written in the next turn: both at once would hold up the core for twice as long. */
export function saveWhenSound(id: string, body: unknown, expectedBodyRev: number, label = ''): DocumentSave | Promise<DocumentSave> {
  if (!isLongBody(body)) return saveDocumentBody(id, body, expectedBodyRev, label)
  return save(body)
  async function save(long: Uint8Array) {
    writeAlone(() => keepReplaced(id, long))
    await nextTurn()
    const saved = await writeWhenSound(long, () => updateDocumentBody(id, long, expectedBodyRev))
    await nextTurn()
    if (saved.ok) writeAlone(() => captureDocSnapshot(id, label))
    return saved
  }
}

/** A change that asks for no revision, such as a feature's. The body it replaces is kept as a version first. */
export function changeDocument(id: string, patch: DocumentPatch, label = ''): Document | null {
  return inTransaction(() => {
    if (patch.body !== undefined) captureDocSnapshot(id, '', true)
    const document = updateDocument(id, patch)
    if (document && patch.body !== undefined) captureDocSnapshot(id, label)
    return document
  })
}

export function restoreDocSnapshot(snapshotId: string): Document | null {
  return inTransaction(() => {
    // Read first: storing the current body may drop the oldest version, which may be this one.
    const snapshot = sql<[string], Stored>(`${SELECT}, payload FROM doc_snapshots WHERE id = ?`).get(snapshotId)
    const body = parseJson(snapshot?.payload)
    if (!snapshot || body === null) return null
    captureDocSnapshot(snapshot.docId, 'Before restore')
    return updateDocument(snapshot.docId, { body })
  })
}
