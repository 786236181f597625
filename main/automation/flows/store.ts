// The stored flows.
import {
  type Flow,
  type FlowAction,
  type FlowPatch,
  type FlowStepResult,
  type FlowTrigger,
  parseActions,
  parseLog,
  parseTrigger,
  readActions,
  readTrigger,
} from '../../../shared/automation/flows.ts'
import { newId } from '../../../shared/newId.ts'
import { notify } from '../../db/notices.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { inTransaction, sql, updateColumns } from '../../db/statements.ts'
import { chosenAt, columnsOf, FROM_NOW, nextOnTime, type Planned } from '../nextOnTime.ts'
import { isFlowAtWork } from './atWork.ts'

type StoredFlow = Flow & Planned
interface FlowRow extends Omit<StoredFlow, 'enabled' | 'trigger' | 'actions' | 'lastLog'> {
  enabled: number
  trigger: string
  actions: string
  lastLog: string | null
}

function rowToFlow(row: FlowRow): StoredFlow {
  const flow = {
    ...row,
    enabled: row.enabled === 1,
    trigger: parseTrigger(row.trigger),
    actions: parseActions(row.actions),
    lastLog: parseLog(row.lastLog),
  }
  if (!isFlowAtWork(row.id)) return flow
  // While it runs, its last line is that of `noteStepBegun`.
  return { ...flow, lastStatus: null, lastLog: flow.lastLog.slice(0, -1), stepAtWork: flow.lastLog.at(-1)?.actionId ?? '' }
}

const selectFlows = (rest: string, ...args: unknown[]): StoredFlow[] =>
  sql<unknown[], FlowRow>(
    `SELECT id, title, enabled, trigger_json AS "trigger", actions_json AS actions, last_run_at AS lastRunAt, last_status AS lastStatus,
     last_log AS lastLog, next_run_at AS nextRunAt, month_day AS monthDay, time_of_day AS timeOfDay, created_at AS createdAt, updated_at AS updatedAt FROM zv_flows WHERE ${rest}`,
  )
    .all(...args)
    .map(rowToFlow)

/** Of the active organisation, the one changed last first. */
export const listFlows = (): StoredFlow[] => selectFlows('org_id = ? ORDER BY updated_at DESC, rowid DESC', getActiveOrgId())
export const getFlow = (id: string): StoredFlow | null => selectFlows('id = ?', id)[0] ?? null

/** A new schedule counts from now; one that is kept, from the time that was planned. */
export const computeNextRun = (trigger: FlowTrigger, now: number, planned = FROM_NOW): number | null =>
  trigger.kind === 'schedule' ? nextOnTime(trigger.every, planned, now) : null

export function createFlow({ title }: { title?: string }): Flow {
  const id = newId()
  const now = Date.now()
  sql('INSERT INTO zv_flows (id, title, created_at, updated_at, org_id) VALUES (?, ?, ?, ?, ?)').run(
    id,
    title || 'New flow',
    now,
    now,
    getActiveOrgId(),
  )
  notify('automationChanged', 'flows')
  return getFlow(id) as Flow
}

/** A new trigger counts from now, and what happened before it is past. Null when there is no such flow. */
export function updateFlow(id: string, { title, enabled, trigger, actions }: FlowPatch): Flow | null {
  const now = Date.now()
  const columns = {
    ...(title !== undefined && { title: String(title) }),
    ...(enabled !== undefined && { enabled: enabled ? 1 : 0 }),
    ...(trigger !== undefined && {
      trigger_json: JSON.stringify(trigger),
      next_run_at: computeNextRun(readTrigger(trigger), now),
      ...columnsOf(chosenAt(now)),
    }),
    ...((enabled === false || trigger !== undefined) && { event_waits: 0 }),
    ...(actions !== undefined && { actions_json: JSON.stringify(readActions(actions)) }),
  }
  if (Object.keys(columns).length) {
    updateColumns('zv_flows', id, { ...columns, updated_at: now })
    notify('automationChanged', 'flows')
  }
  return getFlow(id)
}

export function deleteFlow(id: string): boolean {
  const isGone = sql('DELETE FROM zv_flows WHERE id = ?').run(id).changes > 0
  if (isGone) notify('automationChanged', 'flows')
  return isGone
}

const CUT_OFF = 'OmbrixDesk was closed while this step was at work.'

/** A run that ends with the application is not begun again, or its mail would go out twice. It says where it stopped instead. */
export function noteStepBegun(id: string, done: readonly FlowStepResult[], { id: actionId, type }: FlowAction, isLast: boolean): void {
  const message = isLast ? CUT_OFF : `${CUT_OFF} The steps after it did not run.`
  const cut: FlowStepResult = { actionId: String(actionId ?? ''), type: String(type ?? ''), ok: false, message }
  updateColumns('zv_flows', id, { last_run_at: Date.now(), last_status: 'error', last_log: JSON.stringify([...done, cut]) })
  notify('automationChanged', 'flows')
}

/** Its screen says why, above the steps. */
export function switchOff(id: string, message: string): void {
  const why: FlowStepResult = { actionId: '', type: '', ok: false, message }
  updateColumns('zv_flows', id, {
    enabled: 0,
    event_waits: 0,
    last_status: 'error',
    last_log: JSON.stringify([...(getFlow(id)?.lastLog ?? []), why]),
    updated_at: Date.now(),
  })
  notify('automationChanged', 'flows')
}

/** The next run follows the trigger as it is stored now: it may have been changed while the flow ran. */
export function keepOutcome(id: string, steps: readonly FlowStepResult[]): void {
  const flow = getFlow(id)
  if (!flow) return
  const now = Date.now()
  updateColumns('zv_flows', id, {
    last_run_at: now,
    last_status: steps.every(({ ok }) => ok) ? 'ok' : 'error',
    last_log: JSON.stringify(steps),
    next_run_at: computeNextRun(flow.trigger, now, flow),
    updated_at: now,
  })
  notify('automationChanged', 'flows')
}

export const listDueFlows = (now = Date.now()): StoredFlow[] =>
  listFlows().filter(({ enabled, trigger, nextRunAt }) => enabled && trigger.kind === 'schedule' && nextRunAt !== null && nextRunAt <= now)

/**
 * True for one of all who ask: the timer and the screen look for due flows at the same time, and a run may take long. When another
 * organisation was opened meanwhile, it waits for its own.
 */
export function claimDueFlow(flow: StoredFlow, now: number): boolean {
  const { id, trigger, nextRunAt } = flow
  const claim = sql('UPDATE zv_flows SET next_run_at = ? WHERE id = ? AND enabled = 1 AND next_run_at = ? AND org_id = ?')
  return claim.run(computeNextRun(trigger, now, flow), id, nextRunAt, getActiveOrgId()).changes > 0
}

/** Kept until the flow begins, or what happened would be lost with the application. */
export function keepEventFor(flows: readonly Flow[]): void {
  inTransaction(() => {
    for (const { id } of flows) sql('UPDATE zv_flows SET event_waits = 1 WHERE id = ?').run(id)
  })
}
/** True once for each event that was kept: whoever runs the flow takes it first, while its organisation is open. */
export const takeEventOf = (id: string): boolean =>
  sql('UPDATE zv_flows SET event_waits = 0 WHERE id = ? AND event_waits = 1 AND org_id = ?').run(id, getActiveOrgId()).changes > 0

/** Those that have yet to answer something, perhaps since an earlier start. */
export const listWaitingFlows = (): Flow[] => selectFlows('org_id = ? AND event_waits = 1 ORDER BY rowid', getActiveOrgId())
