// What sync has sent, received and still owes.
import type { PendingChanges, SyncItemType } from '../../shared/sync/items.ts'
import { any, boolean, call, number, object, type Page, string } from '../family.ts'

export interface AppliedItems {
  applied: number
  /** Kept in the core until what they belong to arrives; the cursor moves on. */
  waiting: number
  /** Where two people wrote at once, and words of one gave way or stand beside the other's; or one deleted what the other wrote in. */
  apart?: {
    type: 'widget' | 'document'
    id: string
    title: string
    deskId: string | null
    hasBoth: boolean
    isKept?: boolean
    isOwnCopy?: boolean
  }[]
}
export interface FileBytes {
  ext: string
  mimeType: string | null
  bytes: Uint8Array
}
export interface FilePlace {
  id: string
  orgId: string
  /** Of its newest bytes, when another program has ever saved into it. */
  mark: string | null
}
export interface Carried {
  /** The last refusal, 0 without an answer, 200 when all went well. */
  status: number
  hasCarried: boolean
  /** More would go at once. */
  isUnfinished: boolean
  /** Files that are shown here and have not arrived. */
  waiting: number
  /** Files of this person's own, made of what they had saved into those of others. */
  kept?: readonly { id: string; name: string }[]
}
export interface DocumentFiles {
  /** Of the shared document. */
  id: string
  named: readonly string[]
  /** Put in here, by this person. */
  own: readonly string[]
  /** Named by the shared document, and this person has said that they may go. */
  agreed?: readonly string[]
  /** When it was shared, and the document here that it was: what that had then was shared with it. */
  before?: { documentId: string; at: number }
}
export interface CarriedFiles extends Carried {
  /** Files of this person that the others miss. Somebody else may have named them, so they go only once the user agrees. */
  onlyHere: readonly { id: string; name: string }[]
}
export interface PassBegun {
  /** The address of another account that this workspace was synced with; null when the pass may begin. */
  otherOwner: string | null
  /** Rows that only a newer version of the application can store. */
  refused: number
}
export interface LeftOrganisation {
  id: string
  name: string
  /** What was changed here and has not reached the others. */
  unsent: number
}
type Push = (itemType: SyncItemType, id: string, rev: number) => void
const pushed = [string, string, number]

export const workspaceSync = {
  beginPass: call<(accountId: string) => PassBegun>([string]),
  /** Everything is sent anew when it was another account's. */
  giveWorkspaceTo: call<(accountId: string, email: string) => void>([string, string]),
  /** Where both changed something while this computer was kept by itself, the others' version holds. */
  yieldToOthers: call<() => void>([]),
  /** A backup was put back, and nobody has said yet whether it holds on the person's other devices too. */
  isRestoreUnsettled: call<() => boolean>([]),
  settleRestore: call<(holds: boolean) => void>([boolean]),
  filesToSend: call<() => FilePlace[]>([]),
  noteFileSent: call<(id: string) => void>([string]),
  filesToFetch: call<() => FilePlace[]>([]),
  /** Sends and fetches the files of all shared desks; the headers say who asks. */
  carryDeskFiles: call<(headers: Record<string, string>) => Carried>([object]),
  carryDocumentFiles: call<(files: DocumentFiles, headers: Record<string, string>) => CarriedFiles>([object, object]),
  advanceBaseRev: call<Push>(pushed, { channel: 'workspace:advanceBaseRev' }),
  /** The service will never take these words: others may go in their place. */
  forgetRefused: call<(id: string) => void>([string]),
  /** True when the service has gone back to a backup: everything of that scope is sent again. */
  noteLineage: call<(scope: string, lineage: string) => boolean>([string, string]),
  pending: call<() => PendingChanges>([], { channel: 'workspace:pending' }),
  markPushed: call<Push>(pushed, { channel: 'workspace:markPushed' }),
  /** Many at once are one write to the disk. */
  markAllPushed: call<(rows: readonly { itemType: SyncItemType; id: string; rev: number }[]) => void>([any]),
  applyRemote: call<(items: readonly unknown[]) => AppliedItems>([any], { channel: 'workspace:applyRemote', large: true }),
  getCursor: call<() => number>([], { channel: 'workspace:getCursor' }),
  setCursor: call<(cursor: number) => void>([number], { channel: 'workspace:setCursor' }),
  pendingOrg: call<(orgId: string) => PendingChanges>([string], { channel: 'workspace:pendingOrg' }),
  applyRemoteOrg: call<(items: readonly unknown[], orgId: string) => AppliedItems>([any, string], {
    channel: 'workspace:applyRemoteOrg',
    large: true,
  }),
  getCursorOrg: call<(orgId: string) => number>([string], { channel: 'workspace:getCursorOrg' }),
  setCursorOrg: call<(orgId: string, cursor: number) => void>([string, number], { channel: 'workspace:setCursorOrg' }),
  pendingShared: call<() => PendingChanges>([], { channel: 'workspace:pendingShared' }),
  applyRemoteShared: call<(items: readonly unknown[], ownerHandles: unknown) => AppliedItems>([any, any], {
    channel: 'workspace:applyRemoteShared',
    large: true,
  }),
  getCursorShared: call<() => number>([], { channel: 'workspace:getCursorShared' }),
  setCursorShared: call<(cursor: number) => void>([number], { channel: 'workspace:setCursorShared' }),
  stampSharedDesk: call<(rootId: string) => string[]>([string], { channel: 'workspace:stampSharedDesk' }),
  adoptSharedDesk: call<(rootId: string) => boolean>([string], { channel: 'workspace:adoptSharedDesk' }),
  /** Gives the title of an own desk with what never reached the others, if there is any. */
  pruneSharedDesk: call<(rootId: string) => string | null>([string], { channel: 'workspace:pruneSharedDesk' }),
  /** `begun`: the service's revision at which the present sharing began. */
  isOfEarlierSharing: call<(rootId: string, begun: number) => boolean>([string, number]),
  /** Of a desk where this person may only look. Gives its title when unsent words of theirs were kept on a desk of their own. */
  yieldDesk: call<(rootId: string) => string | null>([string]),
  /** The organisations whose documents stand on a desk: these stay behind when it is shared. */
  orgsOfDocumentsOn: call<(rootId: string) => string[]>([string]),
  /** Null for one that stands on no shared desk. */
  sharedDeskOfDocument: call<(documentId: string) => string | null>([string]),
  /** Organisations with rows here that this account was in. `now`: all that it is in. */
  findLeftOrganisations: call<(accountId: string, now: readonly { id: string; name: string }[]) => LeftOrganisation[]>([string, any]),
  /** Removes its rows; what had not been sent can stay as one's own. False while it is open. */
  removeLeftOrganisation: call<(orgId: string, keepsUnsent: boolean) => boolean>([string, boolean]),
  localSharedRoots: call<() => string[]>([], { channel: 'workspace:localSharedRoots' }),
  fileBytesForPush: call<(id: string) => FileBytes | null>([string], { channel: 'workspace:fileBytesForPush' }),
  hasLocalFileBytes: call<(id: string) => boolean>([string], { channel: 'workspace:hasLocalFileBytes' }),
  filesMissingBytes: call<(limit?: number) => string[]>(null, { channel: 'workspace:filesMissingBytes' }),
  writeSyncedFileBytes: call<(id: string, bytes: Uint8Array) => boolean>([string, any], {
    channel: 'workspace:writeSyncedFileBytes',
    large: true,
  }),
}

declare module '../api.ts' {
  interface Api {
    readonly workspaceSync: Page<typeof workspaceSync>
  }
}
