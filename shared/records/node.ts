// The node tree: rooms and plans (folders), desks and focus tasks (tasks), and work items as its leaves.
import type { WorkItemAttributes } from './workItemColumns.ts'

export const NODE_KINDS = ['folder', 'task', 'task-item', 'work_item'] as const
export type NodeKind = (typeof NODE_KINDS)[number]
export const NODE_STATUSES = ['open', 'in_progress', 'done', 'parked'] as const
export type NodeStatus = (typeof NODE_STATUSES)[number]

export interface Node extends WorkItemAttributes {
  id: string
  parentId: string | null
  kind: NodeKind
  title: string
  description: string
  status: NodeStatus
  /** 1 to 5. */
  priority: number
  interest: number
  importance: number
  sortOrder: number
  createdAt: number
  updatedAt: number
  startedAt: number | null
  completedAt: number | null
  archived: boolean
  orgId: string
  trashedAt: number | null
  estimateMinutes: number | null
  extensionsMinutes: number
  dueDate: number | null
  planStart: number | null
  isMilestone: boolean
  progressPct: number
  mustStart: number | null
  deadline: number | null
  cost: number | null
  isPlan: boolean
  resumeMarkdown: string | null
  resumeUpdatedAt: number | null
  sharedFromHandle: string | null
  sharedRootId: string | null
  teamId: string | null
  plannedStartAt: number | null
  assignee: string | null
  /** The task that must finish first. */
  dependsOn: string | null
  /** Days after that task ends; negative overlaps. */
  lagDays: number | null
  /** JSON text of [{id, name, mime, size}] naming stored files. */
  attachmentsJson: string | null
  /** Kept on this device only; present in listings. */
  snoozeUntil?: number | null
  /** Kept on this device only; the desk a work item lived on when that desk was purged. */
  detachedFromId?: string | null
}

export interface NodeDraft {
  id?: string
  parentId?: string | null
  kind: NodeKind
  title?: string
  description?: string
  dueDate?: number | null
  estimateMinutes?: number | null
  priority?: number
  interest?: number
  importance?: number
  isPlan?: boolean
  sharedFromHandle?: string | null
}

/** Everything of a node that a caller may write. Keys not given keep their values. */
export type NodePatch = Partial<
  Pick<
    Node,
    | 'parentId'
    | 'title'
    | 'description'
    | 'status'
    | 'priority'
    | 'interest'
    | 'importance'
    | 'sortOrder'
    | 'archived'
    | 'estimateMinutes'
    | 'extensionsMinutes'
    | 'dueDate'
    | 'planStart'
    | 'isMilestone'
    | 'progressPct'
    | 'mustStart'
    | 'deadline'
    | 'cost'
    | 'isPlan'
    | 'resumeMarkdown'
    | 'resumeUpdatedAt'
    | 'sharedFromHandle'
    | 'plannedStartAt'
    | 'assignee'
    | 'dependsOn'
    | 'lagDays'
    | 'attachmentsJson'
  >
>

export interface StaleDesk {
  id: string
  title: string
  lastActivityMs: number
  daysQuiet: number
}

export interface TrashedNode {
  id: string
  kind: NodeKind
  title: string
  trashedAt: number
  purgeAt: number
}

export interface PermanentDelete {
  purgedNodes: number
  /** Work items that lived below and went to Focus instead. */
  revived: number
  memory: { memoryRows: number; chunkRows: number; ledgerRows: number; reviewPoints: number }
  nodeIds: string[]
  widgetIds: string[]
}
