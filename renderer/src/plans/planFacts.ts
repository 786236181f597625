// What several views of a plan say about its tasks.
import { isDone, type PlanTask, type ProjectPlan } from '../../../shared/plans/types.ts'
import type { NodeStatus } from '../../../shared/records/node.ts'
import { today } from './dates.ts'

export interface PlanViewProps {
  plan: ProjectPlan
  selectedId: string | null
  onSelect: (id: string) => void
  critical: ReadonlySet<string>
  late: ReadonlySet<string>
}

export type ColumnTone = 'info' | 'accent' | 'warn' | 'good'
export const COLUMNS: readonly { id: NodeStatus; label: string; tone?: ColumnTone }[] = [
  { id: 'open', label: 'To do' },
  { id: 'in_progress', label: 'In progress', tone: 'info' },
  { id: 'parked', label: 'On hold', tone: 'warn' },
  { id: 'done', label: 'Done', tone: 'good' },
]
export const columnOf = (status: NodeStatus) => COLUMNS.find(({ id }) => id === status) ?? { id: 'open' as const, label: 'To do' }

/** Done tasks that were finished late, and open ones whose last day, or the day they are due, has passed. */
export function lateTasks({ tasks, drift }: ProjectPlan, now = Date.now()): Set<string> {
  const start = today(now)
  const late = new Set(drift.map(({ id }) => id))
  for (const task of tasks) if (!isDone(task) && Math.min(task.lastDayMs, task.planDue ?? start) < start) late.add(task.id)
  return late
}

export const titleOf = ({ title }: Pick<PlanTask, 'title'>): string => title || 'Untitled'
export const ownerOf = ({ assignee }: Pick<PlanTask, 'assignee'>): string => assignee?.trim() || 'Unassigned'
