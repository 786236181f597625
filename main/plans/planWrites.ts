// Writes what belongs to a plan: the dates of its tasks, the links between them, and its working days.
import { newId } from '../../shared/newId.ts'
import { DEFAULT_CALENDAR, type ProjectCalendar } from '../../shared/plans/calendar.ts'
import { isTime } from '../../shared/plans/days.ts'
import { clampLag } from '../../shared/plans/graph.ts'
import { type AddedDependency, readLinkType, type TaskPlanPatch } from '../../shared/plans/types.ts'
import { inTransaction, sql, sqlValue, updateColumns } from '../db/statements.ts'

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
const asTime = (value: unknown) => (isTime(value) ? Math.round(value) : null)

const COLUMNS: { [K in keyof Required<TaskPlanPatch>]: [column: string, read: (value: unknown) => unknown] } = {
  planStart: ['plan_start', asTime],
  planDue: ['due_date', asTime],
  estimateMinutes: ['estimate_minutes', (value) => (isNumber(value) ? Math.max(0, Math.round(value)) : null)],
  isMilestone: ['is_milestone', (value) => Number(value === true || value === 1)],
  assignee: ['assignee', (value) => (typeof value === 'string' ? value.trim().slice(0, 200) : '') || null],
  progressPct: ['progress_pct', (value) => (isNumber(value) ? Math.min(100, Math.max(0, Math.round(value))) : 0)],
  mustStartMs: ['must_start', asTime],
  deadlineMs: ['deadline', asTime],
  cost: ['cost', (value) => (isNumber(value) ? value : null)],
}

/** False when there is no such task or nothing to write. */
export function setTaskPlan(taskId: string, patch: TaskPlanPatch, now = Date.now()): boolean {
  const columns: Record<string, unknown> = {}
  for (const [key, [column, read]] of Object.entries(COLUMNS)) {
    const value = patch[key as keyof TaskPlanPatch]
    if (value !== undefined) columns[column] = read(value)
  }
  if (!Object.keys(columns).length || !isTask(taskId)) return false
  return updateColumns('nodes', taskId, { ...columns, updated_at: now })
}
const isTask = (id: string) => sqlValue<[string], number>("SELECT 1 FROM nodes WHERE id = ? AND kind = 'task'").get(id) === 1

// ── links ────────────────────────────────────────────────────────────────────
/** Whether the successor comes before the predecessor already, over links of any plan. */
export function wouldCycle(predId: string, succId: string): boolean {
  return (
    sqlValue<[string, string], number>(
      `WITH RECURSIVE reached(id) AS (
         SELECT ? UNION SELECT succ_id FROM zv_task_deps JOIN reached ON pred_id = reached.id
       ) SELECT 1 FROM reached WHERE id = ?`,
    ).get(succId, predId) === 1
  )
}

export function addDependency(predId: string, succId: string, type = 'FS', lag = 0): AddedDependency {
  return inTransaction(() => {
    const isLive = (id: string) =>
      sqlValue<[string], number>("SELECT 1 FROM nodes WHERE id = ? AND kind = 'task' AND trashed_at IS NULL").get(id) === 1
    if (predId === succId) return { ok: false, reason: 'self' }
    if (!isLive(predId) || !isLive(succId)) return { ok: false, reason: 'missing' }
    if (sqlValue<[string, string], number>('SELECT 1 FROM zv_task_deps WHERE pred_id = ? AND succ_id = ?').get(predId, succId)) {
      return { ok: false, reason: 'duplicate' }
    }
    if (wouldCycle(predId, succId)) return { ok: false, reason: 'cycle' }
    const dep = { id: newId(), predId, succId, type: readLinkType(type), lag: clampLag(lag) }
    sql('INSERT INTO zv_task_deps (id, pred_id, succ_id, dep_type, lag_days, created_at) VALUES (?, ?, ?, ?, ?, ?)').run(
      dep.id,
      predId,
      succId,
      dep.type,
      dep.lag,
      Date.now(),
    )
    return { ok: true, dep }
  })
}

export const setDependency = (predId: string, succId: string, type: string, lag: number): boolean =>
  sql('UPDATE zv_task_deps SET dep_type = ?, lag_days = ? WHERE pred_id = ? AND succ_id = ?').run(
    readLinkType(type),
    clampLag(lag),
    predId,
    succId,
  ).changes > 0

export const removeDependency = (predId: string, succId: string): boolean =>
  sql('DELETE FROM zv_task_deps WHERE pred_id = ? AND succ_id = ?').run(predId, succId).changes > 0

// ── working days ─────────────────────────────────────────────────────────────
export function saveProjectCalendar(planId: string, calendar: Partial<ProjectCalendar>): true {
  const { workingDays, holidays } = calendar
  const days = Array.isArray(workingDays) && workingDays.length === 7 ? workingDays.map(Boolean) : DEFAULT_CALENDAR.workingDays
  sql('INSERT OR REPLACE INTO zv_project_calendars (project_id, working_days, holidays_json, updated_at) VALUES (?, ?, ?, ?)').run(
    planId,
    JSON.stringify(days),
    JSON.stringify(Array.isArray(holidays) ? holidays.filter(isTime) : []),
    Date.now(),
  )
  return true
}
