// How dates of tasks change together, so that a task keeps its length and the plan its first day.
import { makeDayToMs } from './calendar.ts'
import { dayOf, endOfDay, startOfDay } from './days.ts'
import type { PlanTask, ProjectPlan, TaskPlanPatch } from './types.ts'

export type PlanChanges = Map<string, TaskPlanPatch>

/** The dates that put a task of so many working days on its first day. */
export function datesFrom(startMs: number, days: number, dayToMs: (offset: number) => number): { planStart: number; planDue: number } {
  return { planStart: startMs, planDue: endOfDay(dayOf(dayToMs(Math.max(0, days - 1)))) }
}

/** Moves a task to the first working day from that instant on. */
export function moveTask(task: PlanTask, toMs: number, { calendar }: Pick<ProjectPlan, 'calendar'>): TaskPlanPatch {
  const dayToMs = makeDayToMs(toMs, calendar)
  const { planStart, planDue } = datesFrom(dayToMs(0), task.durationDays, dayToMs)
  return { planStart, ...(task.planDue !== null && { planDue }), ...(task.mustStartMs !== null && { mustStartMs: planStart }) }
}

const earliest = (task: PlanTask, { planStart = task.planStart, mustStartMs = task.mustStartMs }: TaskPlanPatch = {}) =>
  Math.min(planStart ?? Number.POSITIVE_INFINITY, mustStartMs ?? Number.POSITIVE_INFINITY)

/**
 * A plan begins with its earliest date, and tasks without one stand at its beginning. If the changes take that date away, such a task
 * gets it: all of them would otherwise move along with the one that was changed.
 */
export function keepAnchor(plan: ProjectPlan, changes: PlanChanges): PlanChanges {
  const first = makeDayToMs(plan.anchorMs, plan.calendar)(0)
  const firstDayIsOver = startOfDay(dayOf(first) + 1)
  if (plan.tasks.some((task) => earliest(task, changes.get(task.id)) < firstDayIsOver)) return changes
  const floating = plan.tasks.filter(
    (task) => !changes.has(task.id) && earliest(task) === Number.POSITIVE_INFINITY && task.scheduledStartMs === first,
  )
  const holder = floating.find((task) => task.planDue === null) ?? floating[0]
  return holder ? new Map([...changes, [holder.id, { planStart: first }]]) : changes
}
