// Where things stand on the timeline of a plan: a column for each calendar day, a row for each task.
import { dayOf, startOfDay } from '../../../../shared/plans/days.ts'
import type { PlanTask, ProjectPlan } from '../../../../shared/plans/types.ts'

export const DAY_WIDTH = 24
export const ROW_HEIGHT = 36
export const HEADER_HEIGHT = 28
export const NAMES_WIDTH = 220
export const BAR_HEIGHT = 16
export const MILESTONE_SIZE = 12
const LEAST_WIDTH = 8
/** Room behind the end, so that a task can be moved beyond it. */
const FREE_DAYS = 21

export const dayIndexOf = (plan: Pick<ProjectPlan, 'anchorMs'>, time: number): number => dayOf(time) - dayOf(plan.anchorMs)
export const dateOfIndex = (plan: Pick<ProjectPlan, 'anchorMs'>, index: number): number => startOfDay(dayOf(plan.anchorMs) + index)
export const xOf = (plan: Pick<ProjectPlan, 'anchorMs'>, time: number): number => dayIndexOf(plan, time) * DAY_WIDTH

export const totalDays = (plan: ProjectPlan): number =>
  plan.tasks.reduce((most, { lastDayMs }) => Math.max(most, dayIndexOf(plan, lastDayMs)), dayIndexOf(plan, plan.lastDayMs)) + FREE_DAYS

/** A bar runs from its first to its last working day, over the free days between them. */
export const barWidth = (plan: Pick<ProjectPlan, 'anchorMs'>, { scheduledStartMs, lastDayMs, isMilestone }: PlanTask): number =>
  isMilestone ? 0 : Math.max(LEAST_WIDTH, xOf(plan, lastDayMs) + DAY_WIDTH - xOf(plan, scheduledStartMs))

/** The first day of a bar that was let go there; never before the plan. */
export const dropIndex = (x: number, distance: number, width = DAY_WIDTH): number => Math.max(0, Math.round((x + distance) / width))

export type Line = readonly [fromX: number, fromY: number, toX: number, toY: number]
export function arrowPath([fromX, fromY, toX, toY]: Line): string {
  const bend = Math.max(12, Math.abs(toX - fromX) / 2)
  return `M${fromX} ${fromY}C${fromX + bend} ${fromY} ${toX - bend} ${toY} ${toX} ${toY}`
}
