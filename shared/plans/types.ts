// What a plan is made of, as the core reckons it and the window draws it.
import type { NodeStatus } from '../records/node.ts'
import type { ProjectCalendar } from './calendar.ts'

/** Finish to start, start to start, finish to finish, start to finish. */
export const LINK_TYPES = ['FS', 'SS', 'FF', 'SF'] as const
export type LinkType = (typeof LINK_TYPES)[number]
export const readLinkType = (value: unknown): LinkType => LINK_TYPES.find((type) => type === value) ?? 'FS'

/** One task as the scheduler sees it. Offsets are working days from the start of the plan. */
export interface PlanTaskInput {
  id: string
  durationDays: number
  /** The tasks it waits for; `links` says more and goes first. */
  deps: readonly string[]
  links?: readonly { id: string; type: LinkType; lag: number }[]
  isMilestone: boolean
  minStartDay?: number
  mustStartDay?: number
  deadlineDay?: number
}

export interface ScheduledTask {
  id: string
  isMilestone: boolean
  durationDays: number
  earliestStart: number
  /** The first day on which it no longer works. */
  earliestFinish: number
  latestStart: number
  latestFinish: number
  slackDays: number
  critical: boolean
  deadlineMiss: boolean
  startMs: number
  endMs: number
}
export interface ProjectSchedule {
  tasks: ScheduledTask[]
  projectDurationDays: number
  projectEndMs: number
  criticalPath: string[]
  hasCycle: boolean
}
export interface TaskDrift {
  id: string
  slipDays: number
  pushesSuccessors: boolean
}

export interface TaskDependency {
  id: string
  predId: string
  succId: string
  type: LinkType
  lag: number
}
export type AddedDependency = { ok: true; dep: TaskDependency } | { ok: false; reason: 'self' | 'missing' | 'duplicate' | 'cycle' }

export interface PlanTask {
  id: string
  title: string
  status: NodeStatus
  isMilestone: boolean
  planStart: number | null
  planDue: number | null
  estimateMinutes: number | null
  assignee: string | null
  /** 0 to 100. */
  progressPct: number
  startedAt: number | null
  completedAt: number | null
  scheduledStartMs: number
  /** The start of the first working day after it. */
  scheduledEndMs: number
  durationDays: number
  slackDays: number
  critical: boolean
  deps: string[]
  baselineStartMs: number | null
  baselineEndMs: number | null
  mustStartMs: number | null
  deadlineMs: number | null
  deadlineMiss: boolean
  cost: number | null
  /** The last day it works on, which is the end that people mean. */
  lastDayMs: number
}
export interface ProjectPlan {
  projectId: string
  title: string
  anchorMs: number
  projectEndMs: number
  tasks: PlanTask[]
  deps: TaskDependency[]
  criticalPath: string[]
  hasCycle: boolean
  drift: TaskDrift[]
  hasBaseline: boolean
  totalCost: number
  lastDayMs: number
  calendar: ProjectCalendar
}
export interface ProjectSummary {
  id: string
  title: string
  taskCount: number
  doneCount: number
  percentComplete: number
  /** The earliest scheduled start. */
  startMs: number
  endMs: number
  hasDrift: boolean
  hasCycle: boolean
  lastDayMs: number
}

/** Fields that are given are written, also when they are empty. */
export interface TaskPlanPatch {
  planStart?: number | null
  planDue?: number | null
  estimateMinutes?: number | null
  isMilestone?: boolean
  assignee?: string | null
  progressPct?: number | null
  mustStartMs?: number | null
  deadlineMs?: number | null
  cost?: number | null
}

export const isDone = ({ status, completedAt }: Pick<PlanTask, 'status' | 'completedAt'>): boolean =>
  status === 'done' || completedAt !== null
