import type { crdt } from '../../bridge/families/crdt.ts'
import { markSynced, recordEvent, unsyncedEvents } from '../sync/changeLog.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof crdt> = {
  record: recordEvent,
  unsynced: (limit) => unsyncedEvents(typeof limit === 'number' && Number.isFinite(limit) ? limit : undefined),
  markSynced,
}
