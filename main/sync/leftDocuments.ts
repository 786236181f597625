// Whoever has to leave a shared desk keeps the documents that they brought there, and the others go on writing in theirs. Invited again,
// one finds the desk's version on it. What was written here since stays a document of one's own, which nobody else gets.
import { createHash } from 'node:crypto'
import { isObject, PERSONAL_ORG_ID, parseJson } from '../../shared/records/common.ts'
import type { SyncItem } from '../../shared/sync/items.ts'
import { copyDocument, getDocument } from '../db/documents.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { forgetBase } from './bases.ts'
import { BY_OTHERS } from './movedRows.ts'
import { type Row, readTimes, writeTimes } from './rows.ts'
import type { Written } from './written.ts'

/** By the id of a document: the desk, and the text that both had; empty where the others never got all of it. */
const LEFT_ON = 'documents_left_on_desks'
type Left = Readonly<Record<string, { root: string; text: string }>>
function readLeft(): Left {
  const left = parseJson(getMeta(LEFT_ON) ?? '')
  return isObject(left) ? (left as Left) : {}
}

const markOf = (body: unknown) => createHash('sha256').update(String(body)).digest('hex')

/** Before the desk goes. */
export function noteLeftDocuments(root: string): void {
  const own = sql<[string], { id: string; body: string; isUnsent: number }>(
    'SELECT id, body, needs_sync AS isUnsent FROM documents WHERE shared_root_id = ? AND trashed_at IS NULL',
  )
    .all(root)
    // One that the person has brought from another computer comes back from there.
    .filter(({ id }) => !readTimes('document', id)[BY_OTHERS])
  if (!own.length) return
  const entries = own.map(({ id, body, isUnsent }) => [id, { root, text: isUnsent ? '' : markOf(body) }])
  setMeta(LEFT_ON, JSON.stringify({ ...readLeft(), ...Object.fromEntries(entries) }))
}

/** It was there when this person had to leave. */
export const wasOnDesk = (id: string, root: unknown): boolean => typeof root === 'string' && readLeft()[id]?.root === root

/** Whether the desk's version may take the place of the one here. */
export function isReturned({ id, itemType, rootId, deleted, values }: SyncItem, ours: Row): boolean {
  if (itemType !== 'document' || deleted || !wasOnDesk(id, rootId) || ours.shared_root_id !== null) return false
  return ours.org_id === PERSONAL_ORG_ID && ours.created_at === values.created_at
}

/** The version here is kept where it says something else. */
export function makeRoomForReturned({ id, values }: SyncItem, ours: Row, written: Written[]): void {
  const { [id]: left, ...others } = readLeft()
  const mark = markOf(ours.body)
  // All computers of this person give it the same name.
  const copy = `${id}-${mark.slice(0, 12)}`
  // It may be in the trash only because another computer was here first.
  if (mark !== left?.text && ours.body !== values.body && !getDocument(copy)) {
    copyDocument(id, PERSONAL_ORG_ID, new Map([[id, copy]]))
    const title = `${ours.title} (my changes)`
    sql('UPDATE documents SET title = ?, needs_sync = 1 WHERE id = ?').run(title, copy)
    written.push({ type: 'document', id: copy, values: { title }, before: null, fromDesk: false, isOwnCopy: true })
  }
  setMeta(LEFT_ON, JSON.stringify(others))
  forgetBase('document', id)
  sql('UPDATE documents SET needs_sync = 0 WHERE id = ?').run(id)
  writeTimes('document', id, {})
}
