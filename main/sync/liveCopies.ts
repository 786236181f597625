// The stored body of a document that several people write in live: a copy of theirs, which each of their windows stores.
import type { DocumentSave } from '../../shared/records/document.ts'
import { LIVE_COPY } from '../../shared/sync/mergeRows.ts'
import { saveWhenSound } from '../db/documentSnapshots.ts'
import { readTimes, writeTimes } from './rows.ts'

export function saveLiveCopy(id: string, body: unknown, expectedBodyRev: number): DocumentSave | Promise<DocumentSave> {
  const saved = saveWhenSound(id, body, expectedBodyRev)
  return saved instanceof Promise ? saved.then(noteCopy) : noteCopy(saved)
}

function noteCopy(saved: DocumentSave): DocumentSave {
  if (!saved.ok) return saved
  const { id } = saved.doc
  const { body, ...times } = readTimes('document', id)
  if (body) writeTimes('document', id, { ...times, body, [LIVE_COPY]: body })
  return saved
}
