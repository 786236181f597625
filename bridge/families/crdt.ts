// The log of changes that sync has to carry.
import { call, type Page } from '../family.ts'

export const crdt = {
  record: call(null),
  unsynced: call(null),
  markSynced: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly crdt: Page<typeof crdt>
  }
}
