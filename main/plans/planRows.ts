// What plans read from the workspace: their tasks at any depth, the links between these, and working days.

import { DEFAULT_CALENDAR, type ProjectCalendar } from '../../shared/plans/calendar.ts'
import { isTime } from '../../shared/plans/days.ts'
import { clampLag } from '../../shared/plans/graph.ts'
import { readLinkType, type TaskDependency } from '../../shared/plans/types.ts'
import { parseJson } from '../../shared/records/common.ts'
import type { NodeStatus } from '../../shared/records/node.ts'
import { sameDayHere } from '../../shared/workItems/due.ts'
import { sql } from '../db/statements.ts'

export interface TaskRow {
  id: string
  title: string
  status: NodeStatus
  isMilestone: number
  planStart: number | null
  planDue: number | null
  estimateMinutes: number | null
  startedAt: number | null
  completedAt: number | null
  assignee: string | null
  progressPct: number | null
  mustStart: number | null
  deadline: number | null
  cost: number | null
}

/**
 * Each plan with everything below it. Parents may run in circles after a merge with another device, which UNION ends. The index is
 * named because the statistics of a workspace that was nearly empty let the database read the whole tree for every node.
 */
const below = (plans: string) => `WITH RECURSIVE below(plan, id, place) AS (
  SELECT id, id, rowid FROM nodes WHERE ${plans}
  UNION SELECT plan, nodes.id, nodes.rowid FROM below CROSS JOIN nodes INDEXED BY idx_nodes_parent ON nodes.parent_id = below.id
)`
const TASKS = `SELECT plan, task.id, task.title, task.status, is_milestone AS isMilestone, plan_start AS planStart, due_date AS planDue,
    estimate_minutes AS estimateMinutes, started_at AS startedAt, completed_at AS completedAt, assignee, progress_pct AS progressPct,
    must_start AS mustStart, task.deadline, task.cost
  FROM below CROSS JOIN nodes task ON task.rowid = below.place
  WHERE task.kind = 'task' AND task.trashed_at IS NULL AND task.archived = 0`

const TIMES = ['planStart', 'planDue', 'completedAt', 'mustStart', 'deadline'] as const
/** Columns hold what other versions and devices wrote: a date that is none counts as missing. */
function readTask(row: TaskRow): TaskRow {
  for (const key of TIMES) if (row[key] !== null && !isTime(row[key])) row[key] = null
  for (const key of ['planStart', 'mustStart'] as const) row[key] = row[key] && sameDayHere(row[key], 'start')
  for (const key of ['planDue', 'deadline'] as const) row[key] = row[key] && sameDayHere(row[key], 'end')
  return row
}

export const projectTaskRows = (planId: string): TaskRow[] =>
  sql<[string], TaskRow>(`${below('id = ?')} ${TASKS}`)
    .all(planId)
    .map(readTask)

const LIVE_PLANS = "kind = 'folder' AND is_plan = 1 AND trashed_at IS NULL AND archived = 0"
export interface PlanRow {
  id: string
  title: string
}
export const livePlans = () => sql<[], PlanRow>(`SELECT id, title FROM nodes WHERE ${LIVE_PLANS}`).all()

export function taskRowsByPlan(): Map<string, TaskRow[]> {
  const plans = new Map<string, TaskRow[]>()
  for (const row of sql<[], TaskRow & { plan: string }>(`${below(LIVE_PLANS)} ${TASKS}`).all()) {
    const rows = plans.get(row.plan)
    if (rows) rows.push(readTask(row))
    else plans.set(row.plan, [readTask(row)])
  }
  return plans
}

interface LinkRow {
  id: string
  predId: string
  succId: string
  type: string | null
  lag: number | null
}
const LINKS = 'SELECT id, pred_id AS predId, succ_id AS succId, dep_type AS type, lag_days AS lag FROM zv_task_deps'
const readLink = ({ type, lag, ...link }: LinkRow): TaskDependency => ({
  ...link,
  type: readLinkType(type),
  lag: clampLag(lag ?? 0),
})

export const allDependencies = (): TaskDependency[] => sql<[], LinkRow>(`${LINKS} ORDER BY rowid`).all().map(readLink)

/** The links of which both ends are among the tasks. */
export function projectDeps(tasks: ReadonlySet<string>): TaskDependency[] {
  return sql<[string], LinkRow>(`${LINKS} WHERE succ_id IN (SELECT value FROM json_each(?)) ORDER BY rowid`)
    .all(JSON.stringify([...tasks]))
    .filter(({ predId }) => tasks.has(predId))
    .map(readLink)
}

interface CalendarRow {
  planId: string
  workingDays: string
  holidays: string
}
const CALENDARS = 'SELECT project_id AS planId, working_days AS workingDays, holidays_json AS holidays FROM zv_project_calendars'

function readCalendar(row: CalendarRow | undefined): ProjectCalendar {
  const days = parseJson(row?.workingDays)
  const holidays = parseJson(row?.holidays, [])
  if (!row || !Array.isArray(days) || days.length !== 7) return DEFAULT_CALENDAR
  return {
    workingDays: days.map((day) => day === true),
    holidays: (Array.isArray(holidays) ? holidays : []).filter(isTime).map((day) => sameDayHere(day, 'start')),
  }
}
export const loadProjectCalendar = (planId: string): ProjectCalendar =>
  readCalendar(sql<[string], CalendarRow>(`${CALENDARS} WHERE project_id = ?`).get(planId))
export const allCalendars = (): Map<string, ProjectCalendar> =>
  new Map(
    sql<[], CalendarRow>(CALENDARS)
      .all()
      .map((row) => [row.planId, readCalendar(row)]),
  )
