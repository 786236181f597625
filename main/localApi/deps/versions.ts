// What an outside program is about to replace stays in the history of the document or desk.

import type { Document } from '../../../shared/records/document.ts'
import { captureDocSnapshot } from '../../db/documentSnapshots.ts'
import { createSnapshot, listSnapshots } from '../../db/snapshots.ts'

const LABEL = 'Before agent edit'
/** A desk keeps forty: an agent that writes all day would push out the user's own. */
const DESK_PAUSE_MS = 5 * 60_000
const MOST_REMEMBERED = 500

/** The revisions that outside programs wrote last: what they replace of their own needs no version. */
const written = new Map<string, number>()

export function keepDocument({ id, bodyRev }: Pick<Document, 'id' | 'bodyRev'>): void {
  if (written.get(id) !== bodyRev) captureDocSnapshot(id, LABEL)
}

export function noteWritten({ id, bodyRev }: Pick<Document, 'id' | 'bodyRev'>): void {
  written.delete(id)
  written.set(id, bodyRev)
  for (const oldest of written.keys()) {
    if (written.size <= MOST_REMEMBERED) break
    written.delete(oldest)
  }
}

export function keepDesk(deskId: string, now = Date.now()): void {
  const last = listSnapshots(deskId).find(({ label }) => label === LABEL)
  if (!last || now - last.at >= DESK_PAUSE_MS) createSnapshot(deskId, LABEL)
}
