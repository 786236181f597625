// Edits that travel one by one, ahead of their rows or, like those of wires, without any.
import type { Widget } from '../../shared/records/widget.ts'
import type { SyncItemType } from '../../shared/sync/items.ts'
import { any, call, type Page, string } from '../family.ts'

export interface ChangeLogEntry {
  id: string
  /** What the edit belongs to: an account, an organisation or a shared desk. */
  partitionKey: string
  /** The server's number, once it is known there. */
  seq: number | null
  ts: string
  objectType: string
  objectId: string
  field: string
  dataClass: string
  /** `<account id>:<device id>` */
  actor: string
  payload: unknown
  synced: boolean
}
/** New values of one row, with the times of their edits. */
export interface LiveEvent {
  partitionKey: string
  objectType: SyncItemType
  objectId: string
  edits: readonly unknown[]
}
export interface ReceivedLive {
  types: SyncItemType[]
  /** Those that changed, as they are now. */
  widgets: Widget[]
}

export const crdt = {
  record: call<(entry: Omit<ChangeLogEntry, 'seq'> & { seq?: number | null }) => void>(null),
  /** Oldest first. */
  unsynced: call<(limit?: number) => ChangeLogEntry[]>(null),
  markSynced: call<(entries: { id: string; seq?: number | null }[]) => void>(null),
  /** What has changed in these rows since the others were told. */
  collect: call<(rows: readonly { itemType: SyncItemType; id: string }[]) => LiveEvent[]>([any]),
  receive: call<(events: readonly { partitionKey: string; edits: readonly unknown[] }[]) => ReceivedLive>([any], { large: true }),
  unsentWires: call<() => ChangeLogEntry[]>([]),
  /** The answer names the desks that look different now. */
  receiveWires: call<(events: readonly ChangeLogEntry[]) => string[]>([any], { large: true }),
  settleWaitingWires: call<() => string[]>([]),
  lastWireNumber: call<(partitionKey: string) => number>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly crdt: Page<typeof crdt>
  }
}
