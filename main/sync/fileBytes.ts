// The bytes of stored files travel beside their rows: which the service still lacks, and which this device does.
import { parseTextList } from '../../shared/records/common.ts'
import { MAX_SYNCED_FILE_BYTES } from '../../shared/records/file.ts'
import { filesMissingBytes, hasFileBytes } from '../db/files.ts'
import { getMeta, setMeta } from '../db/session.ts'
import { sql } from '../db/statements.ts'

const TO_SEND = 'files_to_send'
const MOST_MISSING = 400

export interface FilePlace {
  id: string
  orgId: string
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

const placeOf = (id: string) =>
  sql<[string, number], FilePlace>(
    "SELECT id, org_id AS orgId FROM zv_files WHERE id = ? AND kind = 'file' AND sync_rev > 0 AND size_bytes <= ?",
  ).get(id, MAX_SYNCED_FILE_BYTES)

/** Files whose rows the service has and whose bytes it lacks. */
export function filesToSend(): FilePlace[] {
  const ids = idsToSend()
  const places = [...ids].flatMap((id) => (hasFileBytes(id) ? (placeOf(id) ?? []) : []))
  // What is gone or too large is never sent.
  if (places.length < ids.size) keepIds(new Set(places.map(({ id }) => id)))
  return places
}

export const filesToFetch = (): FilePlace[] => filesMissingBytes(MOST_MISSING).flatMap((id) => placeOf(id) ?? [])
