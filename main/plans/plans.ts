// Plans as the window draws them: tasks and links from the workspace, with the schedule reckoned anew at every reading.
import { newId } from '../../shared/newId.ts'
import {
  DEFAULT_CALENDAR,
  finishOffset,
  makeDayToMs,
  type ProjectCalendar,
  workingDaysBetween,
  workingOffset,
} from '../../shared/plans/calendar.ts'
import { dayOf, isTime, MOST_DAYS, startOfDay } from '../../shared/plans/days.ts'
import { WORKDAY_MINUTES } from '../../shared/plans/estimate.ts'
import { levelTasks } from '../../shared/plans/level.ts'
import { datesFrom, keepAnchor, type PlanChanges } from '../../shared/plans/moves.ts'
import { computeSchedule, detectDrift, rescheduleOnDrift } from '../../shared/plans/schedule.ts'
import {
  isDone,
  type PlanTask,
  type PlanTaskInput,
  type ProjectPlan,
  type ProjectSummary,
  type ScheduledTask,
  type TaskDependency,
} from '../../shared/plans/types.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { inTransaction, sql, sqlValue } from '../db/statements.ts'
import {
  allCalendars,
  allDependencies,
  livePlans,
  loadProjectCalendar,
  projectDeps,
  projectTaskRows,
  type TaskRow,
  taskRowsByPlan,
} from './planRows.ts'
import { setTaskPlan } from './planWrites.ts'

/** The working days of a task: from its dates, else from its estimate. */
function durationDays({ isMilestone, planStart, planDue, estimateMinutes }: TaskRow, calendar: ProjectCalendar): number {
  if (isMilestone) return 0
  if (planStart !== null && planDue !== null && planDue > startOfDay(dayOf(planStart))) {
    return Math.max(1, workingDaysBetween(planStart, planDue, calendar))
  }
  return estimateMinutes && estimateMinutes > 0 ? Math.min(MOST_DAYS, Math.ceil(estimateMinutes / WORKDAY_MINUTES)) : 1
}

/** The first day of the plan: its earliest planned or fixed start, or today. */
function planAnchor(rows: readonly TaskRow[], now: number): number {
  let first = Number.POSITIVE_INFINITY
  for (const { planStart, mustStart } of rows) first = Math.min(first, planStart ?? first, mustStart ?? first)
  return startOfDay(dayOf(first === Number.POSITIVE_INFINITY ? now : first))
}

interface Reckoning {
  rows: TaskRow[]
  deps: TaskDependency[]
  calendar: ProjectCalendar
  anchor: number
  dayToMs: (offset: number) => number
  inputs: PlanTaskInput[]
  /** The day on which each finished task was finished. */
  finished: Map<string, number>
}

function prepare(rows: TaskRow[], deps: TaskDependency[], calendar: ProjectCalendar, now: number): Reckoning {
  const anchor = planAnchor(rows, now)
  const links = new Map<string, { id: string; type: TaskDependency['type']; lag: number }[]>()
  for (const { predId, succId, type, lag } of deps) {
    const own = links.get(succId)
    const link = { id: predId, type, lag }
    if (own) own.push(link)
    else links.set(succId, [link])
  }
  const offset = (time: number | null) => (time === null ? undefined : workingOffset(anchor, time, calendar))
  const inputs = rows.map((row) => {
    const own = links.get(row.id) ?? []
    const days = durationDays(row, calendar)
    // Without a start it ends on the day it is due: at the beginning of the plan it would count as late.
    const latest = row.planDue === null ? undefined : finishOffset(anchor, row.planDue, calendar) - Math.max(1, days)
    const start = offset(row.planStart)
    // A milestone is reached on the day it is due, whenever the task began.
    const isDueLater = row.isMilestone === 1 && latest !== undefined && latest > (start ?? 0)
    return {
      id: row.id,
      durationDays: days,
      deps: own.map(({ id }) => id),
      links: own,
      isMilestone: row.isMilestone === 1,
      minStartDay: isDueLater ? latest : (start ?? latest),
      mustStartDay: offset(row.mustStart),
      deadlineDay: row.deadline === null ? undefined : finishOffset(anchor, row.deadline, calendar),
    }
  })
  const finished = new Map(
    rows.flatMap(({ id, completedAt }) => (completedAt === null ? [] : [[id, workingOffset(anchor, completedAt, calendar)]])),
  )
  return { rows, deps, calendar, anchor, dayToMs: makeDayToMs(anchor, calendar), inputs, finished }
}

function readPlan(planId: string, now: number): Reckoning {
  const rows = projectTaskRows(planId)
  const deps = rows.length ? projectDeps(new Set(rows.map(({ id }) => id))) : []
  return prepare(rows, deps, loadProjectCalendar(planId), now)
}

/** A task of several days ends on its last working day, a milestone on its own. */
const lastDayOf = ({ earliestStart, durationDays: days }: ScheduledTask, dayToMs: Reckoning['dayToMs']) =>
  dayToMs(earliestStart + Math.max(0, days - 1))

const planTitle = (planId: string) => sqlValue<[string], string>('SELECT title FROM nodes WHERE id = ?').get(planId) ?? 'Project'

export const getProjectPlan = (planId: string, now = Date.now()): ProjectPlan => drawPlan(planId, readPlan(planId, now))

function drawPlan(planId: string, reckoning: Reckoning): ProjectPlan {
  const { rows, deps, calendar, anchor, dayToMs, inputs, finished } = reckoning
  const schedule = computeSchedule(inputs, anchor, dayToMs)
  const baseline = latestBaselineTasks(planId)
  const tasks = rows.map((row, index): PlanTask => {
    const scheduled = schedule.tasks[index] as ScheduledTask
    const then = baseline?.get(row.id)
    return {
      id: row.id,
      title: row.title,
      status: row.status,
      isMilestone: row.isMilestone === 1,
      planStart: row.planStart,
      planDue: row.planDue,
      estimateMinutes: row.estimateMinutes,
      assignee: row.assignee || null,
      progressPct: isDone(row) ? 100 : Math.round(Math.min(100, Math.max(0, row.progressPct ?? 0))),
      startedAt: row.startedAt,
      completedAt: row.completedAt,
      scheduledStartMs: scheduled.startMs,
      scheduledEndMs: scheduled.endMs,
      durationDays: scheduled.durationDays,
      slackDays: scheduled.slackDays,
      critical: scheduled.critical,
      deps: inputs[index]?.deps.slice() ?? [],
      baselineStartMs: then?.startMs ?? null,
      baselineEndMs: then?.endMs ?? null,
      mustStartMs: row.mustStart,
      deadlineMs: row.deadline,
      deadlineMiss: scheduled.deadlineMiss,
      cost: row.cost,
      lastDayMs: lastDayOf(scheduled, dayToMs),
    }
  })
  const { compare } = new Intl.Collator(undefined, { numeric: true })
  tasks.sort((a, b) => a.scheduledStartMs - b.scheduledStartMs || compare(a.title, b.title))
  return {
    projectId: planId,
    title: planTitle(planId),
    anchorMs: anchor,
    projectEndMs: schedule.projectEndMs,
    tasks,
    deps,
    criticalPath: schedule.criticalPath,
    hasCycle: schedule.hasCycle,
    drift: detectDrift(schedule, finished),
    hasBaseline: baseline !== null,
    totalCost: tasks.reduce((sum, { cost }) => sum + (typeof cost === 'number' ? cost : 0), 0),
    lastDayMs: lastDayOfPlan(schedule.tasks, dayToMs),
    calendar,
  }
}

const lastDayOfPlan = (tasks: readonly ScheduledTask[], dayToMs: Reckoning['dayToMs']) =>
  dayToMs(Math.max(0, ...tasks.map(({ earliestStart, durationDays: days }) => earliestStart + Math.max(0, days - 1))))

export function listProjectSummaries(now = Date.now()): ProjectSummary[] {
  const tasksOf = taskRowsByPlan()
  const calendars = allCalendars()
  const linksTo = new Map<string, TaskDependency[]>()
  for (const link of allDependencies()) {
    const own = linksTo.get(link.succId)
    if (own) own.push(link)
    else linksTo.set(link.succId, [link])
  }
  const summaries = livePlans().flatMap(({ id, title }): ProjectSummary[] => {
    const rows = tasksOf.get(id)
    if (!rows) return []
    const { anchor, dayToMs, inputs, finished } = prepare(
      rows,
      rows.flatMap((row) => linksTo.get(row.id) ?? []),
      calendars.get(id) ?? DEFAULT_CALENDAR,
      now,
    )
    const schedule = computeSchedule(inputs, anchor, dayToMs)
    const doneCount = rows.filter(isDone).length
    return [
      {
        id,
        title,
        taskCount: rows.length,
        doneCount,
        percentComplete: Math.round((doneCount / rows.length) * 100),
        startMs: dayToMs(schedule.tasks.reduce((first, { earliestStart }) => Math.min(first, earliestStart), Number.MAX_SAFE_INTEGER)),
        endMs: schedule.projectEndMs,
        hasDrift: detectDrift(schedule, finished).some(({ pushesSuccessors }) => pushesSuccessors),
        hasCycle: schedule.hasCycle,
        lastDayMs: lastDayOfPlan(schedule.tasks, dayToMs),
      },
    ]
  })
  const { compare } = new Intl.Collator()
  return summaries.sort((a, b) => compare(a.title, b.title))
}

// ── changing the dates of a whole plan ───────────────────────────────────────
/** All or none, so that a plan is never left half rewritten. */
function writeChanges(changes: PlanChanges, now: number): void {
  inTransaction(() => {
    for (const [id, patch] of changes) setTaskPlan(id, patch, now)
  })
}

export function rescheduleProject(planId: string, now = Date.now()): ProjectPlan {
  const { rows, anchor, dayToMs, inputs, finished } = readPlan(planId, now)
  const before = computeSchedule(inputs, anchor, dayToMs)
  const schedule = rescheduleOnDrift(inputs, anchor, finished, dayToMs)
  const changes: PlanChanges = new Map()
  schedule.tasks.forEach((task, index) => {
    const { planStart, planDue } = datesFrom(task.startMs, task.durationDays, (offset) => dayToMs(task.earliestStart + offset))
    const row = rows[index] as TaskRow
    const isLonger = task.durationDays !== before.tasks[index]?.durationDays
    // One that is only due, and still ends then, needs no other dates.
    if (row.planStart === null && row.planDue !== null && !isLonger && task.earliestStart === Math.max(0, inputs[index]?.minStartDay ?? 0))
      return
    // Somebody who never named a day would else find each task due on one.
    const due = row.planDue !== null || isLonger ? planDue : null
    if (planStart !== row.planStart || due !== row.planDue) changes.set(task.id, { planStart, planDue: due })
  })
  // All of them, since the plan begins with its earliest date; and none where each stays in its place.
  const isMoved = schedule.tasks.some(({ startMs, endMs }, index) => {
    const then = before.tasks[index]
    return startMs !== then?.startMs || endMs !== then.endMs
  })
  if (isMoved) writeChanges(changes, now)
  return getProjectPlan(planId, now)
}

export function levelResources(planId: string, now = Date.now()): ProjectPlan {
  const reckoning = readPlan(planId, now)
  const { inputs, dayToMs } = reckoning
  const plan = drawPlan(planId, reckoning)
  const tasks = new Map(plan.tasks.map((task) => [task.id, task]))
  const places = new Map(plan.tasks.map(({ id }, place) => [id, place]))
  const inPlanOrder = inputs.toSorted((a, b) => (places.get(a.id) ?? 0) - (places.get(b.id) ?? 0))
  const moved = levelTasks(inPlanOrder, (id) => {
    const task = tasks.get(id)
    return !task || task.isMilestone || isDone(task) || task.mustStartMs !== null ? null : task.assignee?.trim() || null
  })
  const changes: PlanChanges = new Map(
    [...moved].map(([id, offset]) => {
      const task = tasks.get(id)
      const { planStart, planDue } = datesFrom(dayToMs(offset), task?.durationDays ?? 1, (further) => dayToMs(offset + further))
      return [id, { planStart, ...(task?.planDue != null && { planDue }) }]
    }),
  )
  writeChanges(keepAnchor(plan, changes), now)
  return getProjectPlan(planId, now)
}

// ── baselines ────────────────────────────────────────────────────────────────
interface Span {
  startMs: number
  endMs: number
}
const isSpan = (value: unknown): value is Span => isObject(value) && isTime(value.startMs) && isTime(value.endMs)

function latestBaselineTasks(planId: string): Map<string, Span> | null {
  const text = sqlValue<[string], string>(
    'SELECT tasks_json FROM zv_project_baselines WHERE project_id = ? ORDER BY created_at DESC, rowid DESC LIMIT 1',
  ).get(planId)
  const tasks = parseJson(text)
  return isObject(tasks) ? new Map(Object.entries(tasks).filter((entry): entry is [string, Span] => isSpan(entry[1]))) : null
}

export function captureBaseline(planId: string, name: string, now = Date.now()): { id: string; name: string; createdAt: number } {
  const { tasks } = getProjectPlan(planId, now)
  const spans = Object.fromEntries(
    tasks.map(({ id, scheduledStartMs, scheduledEndMs }) => [id, { startMs: scheduledStartMs, endMs: scheduledEndMs }]),
  )
  const baseline = { id: newId(), name: name.trim().slice(0, 120) || 'Baseline', createdAt: now }
  sql('INSERT INTO zv_project_baselines (id, project_id, name, tasks_json, created_at) VALUES (?, ?, ?, ?, ?)').run(
    baseline.id,
    planId,
    baseline.name,
    JSON.stringify(spans),
    now,
  )
  return baseline
}
