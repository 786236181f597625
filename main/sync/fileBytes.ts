// The bytes of stored files travel beside their rows: which the service still lacks, and which this device does.
import { parseTextList } from '../../shared/records/common.ts'
import { MAX_SYNCED_FILE_BYTES } from '../../shared/records/file.ts'
import { filesMissingBytes, hasFileBytes } from '../db/files.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { sql, sqlValue } from '../db/statements.ts'

const TO_SEND = 'files_to_send'
const MOST_MISSING = 400
export const MARK_LENGTH = 16

export interface FilePlace {
  id: string
  orgId: string
  /** Of its newest bytes, when another program has ever saved into it. */
  mark: string | null
}

const idsToSend = () => new Set(parseTextList(getMeta(TO_SEND)))
const keepIds = (ids: ReadonlySet<string>) => setMeta(TO_SEND, JSON.stringify([...ids]))

/** When its row was sent for the first time, and when another program has written over it. */
export function noteFileToSend(id: string): void {
  const ids = idsToSend()
  if (!ids.has(id)) keepIds(ids.add(id))
}
export function noteFileSent(id: string): void {
  const ids = idsToSend()
  if (ids.delete(id)) keepIds(ids)
}

const NEWEST = `substr(f.byte_marks, 1, ${MARK_LENGTH})`
const FILES = `SELECT f.id, f.org_id AS orgId, ${NEWEST} AS mark FROM zv_files f LEFT JOIN file_bytes b ON b.id = f.id
  WHERE f.kind = 'file' AND f.sync_rev > 0 AND f.size_bytes <= ${MAX_SYNCED_FILE_BYTES}`
/** Another computer has saved bytes that are newer than those here. */
const IS_OUTDATED = `f.byte_marks IS NOT NULL AND b.mark IS NOT ${NEWEST}`

export const isOutdated = (id: string): boolean =>
  sqlValue<[string], number>(`SELECT 1 FROM zv_files f LEFT JOIN file_bytes b ON b.id = f.id WHERE f.id = ? AND ${IS_OUTDATED}`).get(id) !==
  undefined

/** Files whose rows the service has and whose bytes it lacks. */
export function filesToSend(): FilePlace[] {
  const ids = idsToSend()
  const placeOf = sql<[string], FilePlace>(`${FILES} AND f.id = ? AND NOT (${IS_OUTDATED})`)
  const places = [...ids].flatMap((id) => (hasFileBytes(id) ? (placeOf.get(id) ?? []) : []))
  // What is gone or too large is never sent.
  if (places.length < ids.size) keepIds(new Set(places.map(({ id }) => id)))
  return places
}

export function filesToFetch(): FilePlace[] {
  const placeOf = sql<[string], FilePlace>(`${FILES} AND f.id = ?`)
  const missing = filesMissingBytes(MOST_MISSING).flatMap((id) => placeOf.get(id) ?? [])
  const known = new Set(missing.map(({ id }) => id))
  const outdated = sql<[], FilePlace>(`${FILES} AND f.trashed_at IS NULL AND ${IS_OUTDATED}`).all()
  return [...missing, ...outdated.filter(({ id }) => !known.has(id))]
}

// ── where others have it too ─────────────────────────────────────────────────
export const isOwnFile = (id: string): boolean =>
  sqlValue<[string], number>("SELECT 1 FROM zv_files WHERE id = ? AND kind = 'file'").get(id) !== undefined
/** Another program has saved into it here: whoever has it from this person gets that too. */
export const sendFileAnew = (id: string): void => void sql("UPDATE shared_files SET state = 'own' WHERE id = ? AND state = 'there'").run(id)
/** It is the owner's version that stands on the desk. */
export const fetchFileAnew = (id: string): void =>
  void sql("UPDATE shared_files SET state = 'newer' WHERE id = ? AND state = 'there'").run(id)
