// Project plans.
import type { ProjectCalendar } from '../../shared/plans/calendar.ts'
import type { AddedDependency, LinkType, ProjectPlan, ProjectSummary, TaskPlanPatch } from '../../shared/plans/types.ts'
import { call, number, object, optional, type Page, string } from '../family.ts'

export type PlanExport =
  { ok: true; path: string } | { ok: false; canceled: true; error?: never } | { ok: false; canceled?: never; error: string }

export const projects = {
  list: call<() => ProjectSummary[]>(null),
  plan: call<(planId: string) => ProjectPlan>([string]),
  /** False when there is no such task. */
  setTaskPlan: call<(taskId: string, patch: TaskPlanPatch) => boolean>([string, object]),
  addDep: call<(predId: string, succId: string, type?: LinkType, lag?: number) => AddedDependency>([
    string,
    string,
    optional(string, 'FS'),
    optional(number, 0),
  ]),
  setDep: call<(predId: string, succId: string, type: LinkType, lag: number) => boolean>([string, string, string, number]),
  removeDep: call<(predId: string, succId: string) => boolean>([string, string]),
  reschedule: call<(planId: string) => ProjectPlan>([string]),
  captureBaseline: call<(planId: string, name: string) => { id: string; name: string; createdAt: number }>([string, string]),
  getCalendar: call<(planId: string) => ProjectCalendar>([string]),
  setCalendar: call<(planId: string, calendar: ProjectCalendar) => true>([string, object]),
  level: call<(planId: string) => ProjectPlan>([string]),
  exportXml: call<(planId: string) => PlanExport>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly projects: Page<typeof projects>
  }
}
