// Runs flows: by hand, when they are due, and when something happened. One flow runs once at a time.
import { type Flow, type FlowAction, type FlowOutcome, type FlowStepResult, leadsOutside } from '../../../shared/automation/flows.ts'
import { withNobodyAsked } from '../../ai/setup/consent.ts'
import type { AutomationEvent } from '../../db/automation.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { asFlow, isStartedBy } from './atWork.ts'
import { runStep } from './steps.ts'
import {
  claimDueFlow,
  getFlow,
  keepEventFor,
  keepOutcome,
  listDueFlows,
  listFlows,
  listWaitingFlows,
  noteStepBegun,
  switchOff,
  takeEventOf,
} from './store.ts'

const refused = (message: string): FlowOutcome => ({ ok: false, steps: [{ actionId: '', type: 'ai-step', ok: false, message }] })

const about = ({ id, type }: FlowAction) => ({ actionId: String(id ?? ''), type: String(type ?? '') })

/** `orgId`: where the flow began. Elsewhere its desks would land, and its mail leave, in the wrong place. */
async function runAction(action: FlowAction, ai: string, orgId: string): Promise<{ result: FlowStepResult; ai: string }> {
  try {
    if (getActiveOrgId() !== orgId) throw new Error('Not done: another organisation was opened while this flow ran.')
    const done = await runStep(action, ai)
    return { result: { ...about(action), ok: true, message: done.message }, ai: done.ai ?? ai }
  } catch (error) {
    const message = (error instanceof Error && error.message) || 'Action failed.'
    return { result: { ...about(action), ok: false, message }, ai }
  }
}

const STOPPED = 'Not done: the flow was switched off while it ran.'

/** A failed step ends nothing: the others still run, with what the last good one brought. Switched off or deleted, it goes no further. */
async function runActions({ id, actions, enabled }: Flow): Promise<FlowStepResult[]> {
  const steps: FlowStepResult[] = []
  const orgId = getActiveOrgId()
  let ai = ''
  for (const action of actions) {
    const now = getFlow(id)
    if (!now || (enabled && !now.enabled)) return [...steps, { ...about(action), ok: false, message: STOPPED }]
    noteStepBegun(id, steps, action, action === actions.at(-1))
    const done = await runAction(action, ai, orgId)
    ai = done.ai
    steps.push(done.result)
  }
  return steps
}

const running = new Map<string, Promise<FlowOutcome>>()

/** Whoever asks while it runs gets the result of that run. */
export function runFlow(id: string): Promise<FlowOutcome> {
  if (isStartedBy(id)) return Promise.resolve(refused('This flow would start itself in a circle.'))
  const current = running.get(id)
  if (current) return current
  const flow = getFlow(id)
  if (!flow) return Promise.resolve(refused('Flow not found.'))
  const run = asFlow(id, async () => {
    const steps = await runActions(flow)
    keepOutcome(id, steps)
    return { ok: steps.every(({ ok }) => ok), steps }
  }).finally(() => running.delete(id))
  running.set(id, run)
  return run
}

/** A run that nobody started puts no question on the screen. */
async function runAlone({ id, title }: Flow): Promise<boolean> {
  try {
    const { steps } = await withNobodyAsked(() => runFlow(id))
    for (const [at, { ok, message }] of steps.entries()) if (!ok) console.warn(`[flows] "${title}", step ${at + 1}: ${message}`)
    return true
  } catch (error) {
    console.error(`[flows] "${title}" could not be run:`, error)
    return false
  }
}

export async function runDueFlows(now = Date.now()): Promise<{ ran: number }> {
  let ran = await runWaiting(listWaitingFlows())
  for (const flow of listDueFlows(now)) if (claimDueFlow(flow, now) && (await runAlone(flow))) ran++
  return { ran }
}

export const flowsForEvent = (event: AutomationEvent): Flow[] =>
  listFlows().filter(({ enabled, trigger }) => {
    if (!enabled || trigger.kind !== 'event' || trigger.event !== event.name) return false
    return event.name !== 'row-added' || !trigger.tableId || trigger.tableId === event.tableId
  })

/** Flows that will run as soon as they can. That run answers to everything that happens until it begins: 500 new rows are not 500 runs. */
const waiting = new Set<string>()

export async function runFlowsForEvent(event: AutomationEvent): Promise<{ ran: number }> {
  const own = flowsForEvent(event).filter(({ id }) => !waiting.has(id))
  if (own.length) keepEventFor(own)
  return { ran: await runWaiting(own) }
}

const MINUTE_MS = 60_000
const MOST_RUNS_A_MINUTE = 30
const runsByEvents = new Map<string, number[]>()

/** A circle that leads through another service looks like a new event each time: only its pace tells it from work. */
function goesInCircles(flow: Flow): boolean {
  if (!leadsOutside(flow)) return false
  const now = Date.now()
  const recent = (runsByEvents.get(flow.id) ?? []).filter((at) => at > now - MINUTE_MS)
  runsByEvents.set(flow.id, [...recent, now])
  if (recent.length < MOST_RUNS_A_MINUTE) return false
  runsByEvents.delete(flow.id)
  switchOff(
    flow.id,
    `This flow was switched off: events started it ${MOST_RUNS_A_MINUTE} times within a minute, so what it sends may come back and start it again.`,
  )
  return true
}

const calls = new Map<string, Promise<unknown>>()

/** Each call from outside is a run of its own, one after another: the second order is not the first. */
export function runCalledFlow({ id }: Flow): Promise<FlowOutcome> {
  const own = (calls.get(id) ?? Promise.resolve()).then(async () => {
    while (running.has(id)) await running.get(id)?.catch(() => {})
    // Not in an organisation that was opened meanwhile.
    const flow = listFlows().find((one) => one.id === id)
    return flow?.enabled && !goesInCircles(flow) ? runFlow(id) : refused('This flow was switched off.')
  })
  const last = own.catch(() => {}).finally(() => calls.get(id) === last && calls.delete(id))
  calls.set(id, last)
  return own
}

/** Runs each once as soon as it can, unless somebody here waits for it already. */
async function runWaiting(flows: readonly Flow[]): Promise<number> {
  const own = flows.filter(({ id }) => !waiting.has(id))
  for (const { id } of own) waiting.add(id)
  let ran = 0
  for (const flow of own) {
    // What happens while a flow runs has come too late for that run.
    while (running.has(flow.id)) await running.get(flow.id)?.catch(() => {})
    waiting.delete(flow.id)
    if (takeEventOf(flow.id) && !goesInCircles(flow) && (await runAlone(flow))) ran++
  }
  return ran
}
