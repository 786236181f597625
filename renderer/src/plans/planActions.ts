// Everything that changes a plan from its screen. Each gesture is one step of the undo history.

import { counted } from '../../../shared/counted.ts'
import type { ProjectCalendar } from '../../../shared/plans/calendar.ts'
import { makeDayToMs } from '../../../shared/plans/calendar.ts'
import { dayOf } from '../../../shared/plans/days.ts'
import { keepAnchor, moveTask, type PlanChanges } from '../../../shared/plans/moves.ts'
import type { AddedDependency, LinkType, PlanTask, ProjectPlan, TaskDependency, TaskPlanPatch } from '../../../shared/plans/types.ts'
import type { NodePatch, NodeStatus } from '../../../shared/records/node.ts'
import { api } from '../lib/api/index.ts'
import { formatDay, formatWeekday } from '../lib/dates.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { tellNodeChange } from '../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { currentStep, recordUndo, recordUndoWithToast } from '../lib/undo/undo.ts'
import { today } from './dates.ts'
import { messageOf, reloadPlan, showPlan, usePlanStore, withoutReloading } from './planStore.ts'

const fail = (text: string) => (error: unknown) => {
  console.error('[plans]', text, error)
  showNotice({ text, icon: 'error' })
}
const NOT_SAVED = 'The change could not be saved. The plan is as it was.'

// ── fields of tasks ──────────────────────────────────────────────────────────
/** The same fields by the names that the tree of rooms and desks has for them. */
function toNodePatch({ planDue, mustStartMs, deadlineMs, progressPct, ...rest }: TaskPlanPatch): NodePatch {
  return {
    ...rest,
    ...(progressPct !== undefined && { progressPct: progressPct ?? 0 }),
    ...(planDue !== undefined && { dueDate: planDue }),
    ...(mustStartMs !== undefined && { mustStart: mustStartMs }),
    ...(deadlineMs !== undefined && { deadline: deadlineMs }),
  }
}

/** Other screens show the same due dates, and other devices need to hear of them. */
function tellOthers(changes: PlanChanges) {
  useNodeStore.setState(({ nodes }) => ({
    nodes: nodes.map((node) => {
      const patch = changes.get(node.id)
      return patch ? { ...node, ...toNodePatch(patch) } : node
    }),
  }))
  for (const [id, patch] of changes) tellNodeChange({ type: 'updated', id, patch: toNodePatch(patch) })
}

const write = (changes: PlanChanges) =>
  withoutReloading(async () => {
    const answers = await Promise.all([...changes].map(([id, patch]) => api.projects.setTaskPlan(id, patch)))
    if (answers.includes(false)) throw new Error('A task of this plan is no longer there.')
    tellOthers(changes)
  })

const valuesOf = (task: PlanTask, patch: TaskPlanPatch): TaskPlanPatch =>
  Object.fromEntries(Object.keys(patch).map((key) => [key, task[key as keyof TaskPlanPatch]]))

function valuesBefore({ tasks }: ProjectPlan, changes: PlanChanges): PlanChanges {
  return new Map(
    tasks.flatMap((task) => {
      const patch = changes.get(task.id)
      return patch ? [[task.id, valuesOf(task, patch)] as const] : []
    }),
  )
}

const replay = (before: PlanChanges, after: PlanChanges) => ({ undo: () => write(before), redo: () => write(after) })

/** True when it is stored. */
export async function changeTask(id: string, patch: TaskPlanPatch, label = 'Edit task'): Promise<boolean> {
  const { plan } = usePlanStore.getState()
  if (!plan) return false
  const step = currentStep()
  const wanted: PlanChanges = new Map([[id, patch]])
  const changes = 'planStart' in patch || 'mustStartMs' in patch ? keepAnchor(plan, wanted) : wanted
  try {
    await write(changes)
  } catch (error) {
    fail(NOT_SAVED)(error)
    return false
  }
  recordUndo({ label, step, ...replay(valuesBefore(plan, changes), changes) })
  return true
}

/** Puts a task on another first day. Where its links or a free day hold it back, that is said: it would otherwise jump without a reason. */
export async function moveTaskTo(task: PlanTask, startMs: number): Promise<void> {
  const { plan } = usePlanStore.getState()
  if (!plan) return
  const patch = moveTask(task, startMs, plan)
  if (!(await changeTask(task.id, patch, 'Move task'))) return
  const moved = usePlanStore.getState().plan?.tasks.find(({ id }) => id === task.id)
  const first = patch.planStart ?? 0
  const name = `“${task.title || 'Untitled'}”`
  const say = (text: string) => showNotice({ text, icon: 'info' }, 5000)
  if (moved && moved.scheduledStartMs > first) say(`${name} waits for another task and starts on ${formatDay(moved.scheduledStartMs)}.`)
  else if (dayOf(first) !== dayOf(startMs)) say(`${formatWeekday(startMs)} is no working day. ${name} starts on ${formatDay(first)}.`)
}

// ── tasks ────────────────────────────────────────────────────────────────────
/** A new task starts today, or with the plan when that begins later. */
export async function addTask(title: string): Promise<string | null> {
  const { plan, planId } = usePlanStore.getState()
  if (!planId) return null
  try {
    return await withoutReloading(async () => {
      const node = await useNodeStore.getState().create({ kind: 'task', title, parentId: planId })
      const from = plan?.tasks.length ? Math.max(today(), plan.anchorMs) : today()
      const patch = { planStart: makeDayToMs(from, plan?.calendar)(0) }
      await api.projects.setTaskPlan(node.id, patch)
      tellOthers(new Map([[node.id, patch]]))
      return node.id
    })
  } catch (error) {
    fail('The task could not be added. Please try again.')(error)
    return null
  }
}

export const setTaskStatus = (id: string, status: NodeStatus): Promise<void> =>
  useNodeStore.getState().update(id, { status }).catch(fail(NOT_SAVED))
export const renameTask = (id: string, title: string): Promise<void> => useNodeStore.getState().update(id, { title }).catch(fail(NOT_SAVED))
/** A task or the whole plan; true when it lies in the Trash. */
export async function removeNode(id: string): Promise<boolean> {
  try {
    await useNodeStore.getState().remove(id)
    return true
  } catch (error) {
    fail('This could not be moved to the Trash. Nothing has changed.')(error)
    return false
  }
}

// ── links ────────────────────────────────────────────────────────────────────
type Ends = Pick<TaskDependency, 'predId' | 'succId'>
const putLink = async ({ predId, succId, type, lag }: Omit<TaskDependency, 'id'>) => {
  const answer = await api.projects.addDep(predId, succId, type, lag)
  await reloadPlan()
  return answer
}
const takeLink = async ({ predId, succId }: Ends) => {
  await api.projects.removeDep(predId, succId)
  await reloadPlan()
}

export async function linkTasks(predId: string, succId: string, type: LinkType = 'FS', lag = 0): Promise<AddedDependency> {
  const answer = await putLink({ predId, succId, type, lag })
  if (answer.ok) recordUndo({ label: 'Link tasks', undo: () => takeLink(answer.dep), redo: () => putLink(answer.dep) })
  return answer
}

export async function changeLink(link: TaskDependency, type: LinkType, lag: number): Promise<void> {
  const set = async (to: Pick<TaskDependency, 'type' | 'lag'>) => {
    await api.projects.setDep(link.predId, link.succId, to.type, to.lag)
    await reloadPlan()
  }
  try {
    await set({ type, lag })
    recordUndo({ label: 'Change link', undo: () => set(link), redo: () => set({ type, lag }) })
  } catch (error) {
    fail(NOT_SAVED)(error)
  }
}

export async function unlinkTasks(link: TaskDependency): Promise<void> {
  try {
    await takeLink(link)
    recordUndo({ label: 'Remove link', undo: () => putLink(link), redo: () => takeLink(link) })
  } catch (error) {
    fail(NOT_SAVED)(error)
  }
}

// ── the whole plan ───────────────────────────────────────────────────────────
async function changeDates(way: 'reschedule' | 'level', label: string, nothing: string): Promise<void> {
  const { plan } = usePlanStore.getState()
  if (!plan) return
  try {
    const next = await api.projects[way](plan.projectId)
    const old = new Map(plan.tasks.map((task) => [task.id, task]))
    const changed = next.tasks.filter(({ id, planStart, planDue }) => {
      const before = old.get(id)
      return before && (before.planStart !== planStart || before.planDue !== planDue)
    })
    const after: PlanChanges = new Map(changed.map(({ id, planStart, planDue }) => [id, { planStart, planDue }]))
    showPlan(next)
    if (!changed.length) return showNotice({ text: nothing }, 4000)
    tellOthers(after)
    const moved = changed.filter(({ id, scheduledStartMs, lastDayMs }) => {
      const before = old.get(id)
      return before?.scheduledStartMs !== scheduledStartMs || before.lastDayMs !== lastDayMs
    })
    recordUndoWithToast({
      label,
      toastIcon: 'event_available',
      toast: moved.length ? `${counted(moved.length, 'task')} moved` : 'No task had to move',
      ...replay(valuesBefore(plan, after), after),
    })
  } catch (error) {
    fail(NOT_SAVED)(error)
  }
}
export const reschedule = () => changeDates('reschedule', 'Reschedule plan', 'Every task is where it belongs.')
export const levelWorkload = () => changeDates('level', 'Level workload', 'Nobody has two tasks at once.')

export async function saveBaseline(planId: string): Promise<void> {
  try {
    await api.projects.captureBaseline(planId, '')
    await reloadPlan()
    showNotice({ text: 'The dates of today are kept as the baseline.' }, 4000)
  } catch (error) {
    fail('The baseline could not be saved.')(error)
  }
}

export async function exportPlan(planId: string): Promise<void> {
  const answer = await api.projects
    .exportXml(planId)
    .catch((error: unknown) => ({ ok: false as const, canceled: undefined, error: messageOf(error) }))
  if (answer.ok) showNotice({ text: `The plan was saved as “${answer.path.split(/[\\/]/).at(-1)}”.` }, 6000)
  else if (!answer.canceled) showNotice({ text: `The plan could not be exported: ${answer.error}`, icon: 'error' })
}

/** True when it is stored. */
export async function setWorkingDays(planId: string, before: ProjectCalendar, after: ProjectCalendar): Promise<boolean> {
  const set = async (calendar: ProjectCalendar) => {
    await api.projects.setCalendar(planId, calendar)
    await reloadPlan()
  }
  try {
    await set(after)
    recordUndo({ label: 'Change working days', undo: () => set(before), redo: () => set(after) })
    return true
  } catch (error) {
    fail('The working days could not be saved. They are as they were.')(error)
    return false
  }
}
