// Earlier states of a desk.
import type { BranchedDesk, Snapshot, SnapshotMeta } from '../../shared/records/desk.ts'
import type { Widget } from '../../shared/records/widget.ts'
import { call, optional, type Page, string } from '../family.ts'

export const snapshots = {
  create: call<(deskId: string, label?: string) => SnapshotMeta>([string, optional(string)]),
  list: call<(deskId: string) => SnapshotMeta[]>([string]),
  get: call<(id: string) => Snapshot | null>([string]),
  restore: call<(id: string) => { taskId: string; widgets: Widget[] } | null>([string]),
  /** The same widgets on a desk of their own. */
  branch: call<(id: string, title: string) => BranchedDesk | null>([string, string]),
}

declare module '../api.ts' {
  interface Api {
    readonly snapshots: Page<typeof snapshots>
  }
}
