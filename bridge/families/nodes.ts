// The tree of rooms, folders and desks.
import type { WriteOrigin } from '../../shared/records/common.ts'
import type { Node, NodeDraft, NodePatch, PermanentDelete, StaleDesk, TrashedNode } from '../../shared/records/node.ts'
import { call, nullable, object, optional, type Page, string } from '../family.ts'

export const nodes = {
  /** Rooms, desks and focus tasks of the active organisation; work items are listed by their own family. */
  list: call<() => Node[]>(null),
  get: call<(id: string) => Node | null>([string]),
  create: call<(draft: NodeDraft, origin?: WriteOrigin) => Node>([object, optional(string)]),
  /** `began`: the notes from which the new ones were written. */
  update: call<(id: string, patch: NodePatch, origin?: WriteOrigin, began?: string) => Node | null>([
    string,
    object,
    optional(string),
    optional(string),
  ]),
  /** The ids that went to the trash; `restore` takes them back. */
  delete: call<(id: string, origin?: WriteOrigin) => string[]>([string, optional(string)]),
  deletePermanent: call<(id: string) => PermanentDelete>([string]),
  restore: call<(ids: string[], origin?: WriteOrigin) => void>(null),
  listTrash: call<() => TrashedNode[]>(null),
  restoreTree: call<(rootId: string) => string[]>([string]),
  staleDesks: call<() => StaleDesk[]>(null),
  moveToOrg: call<(id: string, orgId: string, teamId?: string | null) => string[]>([string, string, optional(string, null)]),
  move: call<(id: string, parentId: string | null, beforeId: string | null, origin?: WriteOrigin) => Node | null>([
    string,
    nullable(string),
    nullable(string),
    optional(string),
  ]),
  /** Links two desks; the answer is what the first one is linked with. */
  relate: call<(a: string, b: string) => string[]>([string, string]),
  unrelate: call<(a: string, b: string) => string[]>([string, string]),
  listRelated: call<(deskId: string) => string[]>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly nodes: Page<typeof nodes>
  }
}
