// The states of a work item, and how they follow from a task's status and back.
import type { Node, NodeStatus } from '../records/node.ts'
import type { TimeBlock } from '../records/timeBlock.ts'

export const ACTIVE_WORK_ITEM_STATES = [
  'open',
  'in_progress',
  'waiting',
  'needs_review',
  'needs_approval',
  'delegated',
  'blocked',
  'suggested',
  'stale',
] as const
export const TERMINAL_WORK_ITEM_STATES = [
  'acknowledged',
  'answered',
  'scheduled',
  'delivered',
  'reviewed',
  'completed',
  'discussed',
  'decided',
  'dismissed',
  'reclassified',
  'archived',
] as const
export const WORK_ITEM_STATES = [...ACTIVE_WORK_ITEM_STATES, ...TERMINAL_WORK_ITEM_STATES] as const
export type WorkItemState = (typeof WORK_ITEM_STATES)[number]

/** "archived" puts an item away without closing its loop: no notice, and never among what was closed recently. */
export const CLOSURE_STATES: readonly WorkItemState[] = TERMINAL_WORK_ITEM_STATES.filter((state) => state !== 'archived')
/** The only states in which something may be captured. */
export const CAPTURE_STATES: readonly WorkItemState[] = ['open', 'in_progress', 'waiting', 'blocked']
export const WAITING_STATES: readonly WorkItemState[] = ['waiting', 'blocked', 'delegated', 'needs_review', 'needs_approval']

/** The version that this build stamps on what it writes; what carries a higher one waits for an update. */
export const WORK_ITEM_SCHEMA_EPOCH = 1
export const MAX_GROUP_DEPTH = 3

export const isWorkItemState = (value: unknown): value is WorkItemState => WORK_ITEM_STATES.some((state) => state === value)

const TERMINAL: ReadonlySet<string | null | undefined> = new Set(TERMINAL_WORK_ITEM_STATES)
export const isTerminalWorkItemState = (state: string | null | undefined): boolean => TERMINAL.has(state)

export type Work = Partial<Pick<Node, 'kind' | 'status' | 'workItemState'>>
/** What became of the work shows on the time that was planned for it, unless it slipped past. */
export function isBlockDone({ status, meeting }: Pick<TimeBlock, 'status' | 'meeting'>, work?: Work): boolean {
  const isFinished = work?.kind === 'work_item' ? isTerminalWorkItemState(work.workItemState) : work?.status === 'done'
  return status === 'done' || (isFinished && status === 'planned' && !meeting)
}

export function initialWorkItemState(approvalState: string | null | undefined, requested: string | null | undefined): WorkItemState {
  if (approvalState === 'suggested') return 'suggested'
  return CAPTURE_STATES.find((state) => state === requested) ?? 'open'
}

const STATUSES: Partial<Record<string, NodeStatus>> = {
  in_progress: 'in_progress',
  delegated: 'in_progress',
  needs_review: 'in_progress',
  needs_approval: 'in_progress',
  acknowledged: 'done',
  answered: 'done',
  scheduled: 'done',
  delivered: 'done',
  reviewed: 'done',
  completed: 'done',
  discussed: 'done',
  decided: 'done',
  dismissed: 'parked',
  reclassified: 'parked',
  archived: 'parked',
} satisfies Partial<Record<WorkItemState, NodeStatus>>

/** A work item's status is never written by itself: it follows from the state. */
export const statusForWorkItemState = (state: string | null | undefined): NodeStatus => STATUSES[state ?? ''] ?? 'open'

export function stateForTaskStatus(status: string | null | undefined): WorkItemState {
  if (status === 'in_progress') return 'in_progress'
  if (status === 'done') return 'completed'
  return status === 'parked' ? 'dismissed' : 'open'
}
