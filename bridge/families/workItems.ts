// Work items: what is to be done, decided or read.
import type { WorkItem } from '../../shared/records/workItem.ts'
import type { CaptureClassification, CleanupProposal, PeopleScan, PlanCandidate, PlanSelection } from '../../shared/workItems/capture.ts'
import type { AttentionBadgeCounts } from '../../shared/workItems/counts.ts'
import type { WorkItemDraft, WorkItemPatch } from '../../shared/workItems/items.ts'
import { type PackedItems, unpackItems } from '../../shared/workItems/packedItems.ts'
import type { WorkItemState } from '../../shared/workItems/states.ts'
import type { RemoteVerdict, WorkItemSyncEvent } from '../../shared/workItems/sync.ts'
import { any, call, type Link, nullable, number, object, optional, type Page, string } from '../family.ts'

/** Who writes, when it is not the user; for the log only. */
interface Actor {
  kind: string
  agentRef?: string
  missionRef?: string
}

const listItems = (link: Link) => async (): Promise<WorkItem[]> => {
  const answer = (await link.call('workItems:list', [])) as PackedItems | WorkItem[] | null
  return Array.isArray(answer) ? answer : unpackItems(answer)
}

export const workItems = {
  /** The user's items in the active organisation, closed ones too, the newest first; focus tasks among them. */
  list: { ...call<() => PackedItems | null>(null), page: listItems },
  get: call<(id: string) => WorkItem | null>([string]),
  /** Captured for an organisation's desk and given to somebody. */
  givenOnDesk: call<(deskId: string) => WorkItem[]>([string]),
  create: call<(draft: WorkItemDraft, actor?: Actor) => WorkItem>([object, optional(object)]),
  /** null: refused as a whole, nothing was changed. `began`: the notes from which the new ones were written. */
  updateFields: call<(id: string, patch: WorkItemPatch, actor?: Actor, began?: string) => WorkItem | null>([
    string,
    object,
    optional(object),
    optional(string),
  ]),
  setState: call<(id: string, state: WorkItemState, actor?: Actor) => boolean>([string, any, optional(object)]),
  reclassify: call<(id: string, intentClass: string) => WorkItem | null>([string, string]),
  /** Until a time in milliseconds; null wakes it. */
  snooze: call<(id: string, until: number | null) => void>([string, nullable(number)]),
  markRead: call<(id: string) => void>([string]),
  clearDetached: call<(id: string) => void>([string]),
  badgeCounts: call<() => AttentionBadgeCounts>(null),
  classify: call<(text: string) => CaptureClassification>([string]),
  scanPeople: call<(text: string) => PeopleScan>([string]),
  planSelect: call<(intent: string, candidates: PlanCandidate[]) => PlanSelection>([string, any], { channel: 'planner:selectItems' }),
  proposeCleanup: call<(text: string, notes?: string) => CleanupProposal | null>([string, optional(string)]),
  kindOf: call<(id: string) => string | null>([string]),
  applySyncEvent: call<(event: WorkItemSyncEvent) => RemoteVerdict>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly workItems: Page<typeof workItems>
  }
}
