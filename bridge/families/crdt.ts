// The log of edits that sync sends one by one.
import { call, type Page } from '../family.ts'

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

export const crdt = {
  record: call<(entry: Omit<ChangeLogEntry, 'seq'> & { seq?: number | null }) => void>(null),
  /** Oldest first. */
  unsynced: call<(limit?: number) => ChangeLogEntry[]>(null),
  markSynced: call<(entries: { id: string; seq?: number | null }[]) => void>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly crdt: Page<typeof crdt>
  }
}
