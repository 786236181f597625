// Earlier states of a desk.
import type { BranchedDesk, BroughtBack, RestoredDesk, Snapshot, SnapshotMeta } from '../../shared/records/desk.ts'
import { call, object, optional, type Page, string } from '../family.ts'

export const snapshots = {
  create: call<(deskId: string, label?: string) => SnapshotMeta>([string, optional(string)]),
  list: call<(deskId: string) => SnapshotMeta[]>([string]),
  get: call<(id: string) => Snapshot | null>([string]),
  /** `taken`: what a restoration that is taken back had brought; it is then as it was. */
  restore: call<(id: string, taken?: BroughtBack) => RestoredDesk | null>([string, optional(object)], { large: true }),
  /** The same widgets on a desk of their own. */
  branch: call<(id: string, title: string) => BranchedDesk | null>([string, string]),
}

declare module '../api.ts' {
  interface Api {
    readonly snapshots: Page<typeof snapshots>
  }
}
