// The documents that background passes read, and which of them have changed since a pass read them.
import { createHash } from 'node:crypto'
import { listDocuments } from '../../db/documents.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { sql } from '../../db/statements.ts'
import { extractDocText, shortDocument } from '../content/index.ts'
import { takeBreath } from './breath.ts'

export interface DocumentText {
  id: string
  title: string
  text: string
}
export interface DocumentHash {
  id: string
  /** null for a document without text. */
  hash: string | null
}

export function readDocument(id: string): DocumentText | null {
  const document = shortDocument(id)
  return document && { id, title: document.title, text: extractDocText(document.docType, document.body) }
}

const hashOf = (title: string, text: string): string => createHash('sha1').update(`${title} ${text}`).digest('hex')

// Reading every body takes half a second for two thousand documents, and this is asked every few minutes.
const known = new Map<string, DocumentHash & { state: string }>()

/** Of the live documents, the newest first. */
export async function documentHashes(): Promise<DocumentHash[]> {
  const breathe = takeBreath()
  const hashes: DocumentHash[] = []
  for (const { id, title, updatedAt } of listDocuments()) {
    const state = `${updatedAt} ${title}`
    let entry = known.get(id)
    if (entry?.state !== state) {
      const text = readDocument(id)?.text ?? ''
      entry = { id, state, hash: text.trim() ? hashOf(title, text) : null }
      known.set(id, entry)
      await breathe()
    }
    hashes.push(entry)
  }
  return hashes
}

// ── what each pass has read ──────────────────────────────────────────────────
export type Pass = 'enrich' | 'memory'

export function markRead(pass: Pass, id: string, hash: string): void {
  sql('INSERT OR REPLACE INTO zv_local_ai_ledger (pass, source_id, org_id, content_hash, updated_at) VALUES (?, ?, ?, ?, ?)').run(
    pass,
    id,
    getActiveOrgId(),
    hash,
    Date.now(),
  )
}

/** Texts whose answer could not be read. They come after all others until they change. */
const failed = new Set<string>()
export const markFailed = (pass: Pass, id: string, hash: string): void => void failed.add(`${pass} ${id} ${hash}`)

export async function pendingDocuments(pass: Pass): Promise<{ id: string; hash: string }[]> {
  const hashes = await documentHashes()
  const read = new Map(
    sql<[string, string], { id: string; hash: string }>(
      'SELECT source_id AS id, content_hash AS hash FROM zv_local_ai_ledger WHERE pass = ? AND org_id = ?',
    )
      .all(pass, getActiveOrgId())
      .map(({ id, hash }) => [id, hash]),
  )
  const pending = hashes.flatMap(({ id, hash }) => (hash !== null && read.get(id) !== hash ? [{ id, hash }] : []))
  const hasFailed = ({ id, hash }: { id: string; hash: string }) => Number(failed.has(`${pass} ${id} ${hash}`))
  return pending.sort((a, b) => hasFailed(a) - hasFailed(b))
}
