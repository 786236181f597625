import type { ChangeLogEntry, crdt } from '../../bridge/families/crdt.ts'
import { isObject } from '../../shared/records/common.ts'
import { markSynced, recordEvent, unsyncedEvents } from '../sync/changeLog.ts'
import { collectLiveEdits, receiveLiveEdits } from '../sync/liveEdits.ts'
import { lastWireNumber, receiveWires, settleWaitingWires, unsentWires } from '../sync/wires.ts'
import type { Handlers } from './handlers.ts'

const asObjects = (value: unknown) => (Array.isArray(value) ? value.filter(isObject) : [])
/** Written by others: each field is read again where it is used. */
const isEvent = (value: Record<string, unknown>): boolean =>
  ['id', 'partitionKey', 'objectType', 'objectId', 'field'].every((name) => typeof value[name] === 'string')

export const handlers: Handlers<typeof crdt> = {
  record: recordEvent,
  unsynced: (limit) => unsyncedEvents(typeof limit === 'number' && Number.isFinite(limit) ? limit : undefined),
  markSynced,
  collect: collectLiveEdits,
  receive: (events) =>
    receiveLiveEdits(
      asObjects(events).map(({ partitionKey, edits }) => ({
        partitionKey: String(partitionKey),
        edits: Array.isArray(edits) ? edits : [],
      })),
    ),
  unsentWires,
  receiveWires: (events) => receiveWires(asObjects(events).filter(isEvent) as unknown as ChangeLogEntry[]),
  settleWaitingWires,
  lastWireNumber,
}
