// Flows, as far as they stay on this computer.
import type { Flow, FlowPatch, FlowTrigger } from '../../../shared/automation/flows.ts'
import { bool, str } from '../mcp/arguments.ts'
import { NOTHING_TO_CHANGE, REFUSED } from '../mcp/checks.ts'
import { anyRecord, boolean, creatingTool, editingTool, listArgument, readTool, string } from '../mcp/defineTool.ts'
import { flowActionsFrom, outboundActionsOf } from '../mcp/flowSteps.ts'
import { withinPatience } from '../mcp/patience.ts'
import { plural, text, toolError, written } from '../mcp/results.ts'
import { fields, iso } from '../mcp/texts.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Lists, creates, edits and runs flows, and holds back what would reach beyond this computer. New
 * actions pass through flowActionsFrom, whose error ends the call, while outboundActionsOf names
 * the outbound steps a stored flow already has. A flow with such steps can be renamed or switched
 * off here, but not given new actions, switched on or run. Arguments are checked before anything
 * is written.
 */
const NO_FLOW = 'No flow with that id.'
/** The words of the agent, and what the engine steps by. */
const EVERY = { hour: 'hourly', day: 'daily', week: 'weekly' } as const
/**
 * hasOwn keeps inherited names such as "toString" from passing as an interval, which the in
 * operator would let through. The type guard then allows EVERY to be read with the word.
 */
const isEvery = (every: string): every is keyof typeof EVERY => Object.hasOwn(EVERY, every)
const stepsOf = ({ actions }: Flow) => `${actions.length} ${plural(actions.length, 'step')}`

const listFlows = readTool({
  name: 'ombrix_list_flows',
  title: 'List flows',
  description:
    'List OmbrixFlows automations: id, title, trigger, enabled, last run. Runnable ones can be started with ombrix_run_flow. Read-only.',
  run(_args, deps) {
    const lines = deps.listFlows().map(({ id, enabled, trigger, title, lastRunAt, lastStatus }) => {
      // A flow that has never run has a null lastRunAt and shows no last part. One with a start
      // time but no status yet is shown as running.
      return fields(
        id,
        enabled ? 'on' : 'off',
        `trigger=${trigger.kind}`,
        title,
        lastRunAt !== null && `last ${iso(lastRunAt)} (${lastStatus ?? 'running'})`,
      )
    })
    return text(lines.join('\n') || 'No flows yet.')
  },
})

/**
 * Turns the caller's two words into a trigger, or into an error to pass on. The interval is read
 * for a schedule alone; with other triggers it is ignored.
 */
function readTrigger(kind: string, every: string): { trigger: FlowTrigger } | { error: string } {
  if (kind === 'manual') return { trigger: { kind } }
  // Without an event nothing matches it, and the editor asks for one.
  if (kind === 'event') return { trigger: { kind } as FlowTrigger }
  if (kind !== 'schedule') return { error: `Unknown trigger "${kind}". Use manual, schedule or event.` }
  // "schedule" with "day" gives { kind: 'schedule', every: 'daily' }. "month", or no interval at
  // all, gives the error.
  return isEvery(every) ? { trigger: { kind, every: EVERY[every] } } : { error: 'A schedule trigger needs "every": hour, day or week.' }
}

const createFlow = creatingTool({
  name: 'ombrix_create_flow',
  title: 'Create a flow',
  description:
    'Create a OmbrixFlows automation: a trigger and the actions it runs. Triggers: manual | schedule (every hour/day/week) | event. Actions: create-task, add-table-row, create-knowledge, ai-step. Actions that leave the machine (send-email, http-request) are REFUSED here — a scheduled flow runs itself, so allowing them would be a way to send mail without a tool that sends. Build those in Ombrix.',
  input: {
    title: string(),
    trigger: string('manual (default) | schedule | event'),
    every: string('For schedule: hour | day | week.'),
    enabled: boolean('Default false — created switched off so you can look before it runs.'),
    actions: listArgument(
      anyRecord(),
      '[{ type, ...fields }] — create-task { title }, add-table-row { tableId }, create-knowledge { title, body }, ai-step { prompt }.',
    ),
  },
  required: ['title', 'actions'],
  run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_flow needs a title.')
    // Steps and trigger are read before createFlow is called, so a mistake in either leaves no
    // half-made flow in the list.
    const steps = flowActionsFrom(args.actions)
    if ('error' in steps) return toolError(steps.error)
    const read = readTrigger(str(args.trigger) || 'manual', str(args.every))
    if ('error' in read) return toolError(read.error)
    const { id } = deps.createFlow({ title })
    // createFlow takes just the title, so the trigger, the actions and the switch follow in a
    // second call. The flow stays off unless the caller asks otherwise.
    const flow = deps.updateFlow(id, { trigger: read.trigger, actions: steps.actions, enabled: bool(args.enabled, false) })
    if (!flow) return toolError(REFUSED)
    // An event trigger is stored without its event, so even an enabled flow would wait in silence;
    // the reply tells the caller why.
    const idle = read.trigger.kind === 'event' ? ' Choose its event in Ombrix; until then nothing starts it.' : ''
    return written(id, `Created flow ${id}: "${title}" with ${stepsOf(flow)}, ${flow.enabled ? 'enabled' : 'switched off'}.${idle}`)
  },
})

const updateFlow = editingTool({
  name: 'ombrix_update_flow',
  title: 'Edit a flow',
  description:
    'Change a flow: its title, whether it is enabled, or its actions. Outbound actions stay refused. Replacing actions REPLACES them.',
  input: {
    id: string(),
    title: string(),
    enabled: boolean(),
    actions: listArgument(anyRecord(), 'New action list. Replaces the old one.'),
  },
  required: ['id'],
  run(args, deps) {
    const id = str(args.id)
    // An empty id is not looked up and gets the same answer as an unknown one.
    const flow = id ? deps.getFlow(id) : null
    if (!flow) return toolError(NO_FLOW)
    // Both the test and the wording: empty, and so falsy, when the stored flow has no outbound
    // steps, otherwise their names joined by "and".
    const outbound = outboundActionsOf(flow).join(' and ')
    const patch: FlowPatch = {}
    if ('title' in args) patch.title = str(args.title)
    if (patch.title === '') return toolError('title cannot be emptied.')
    if ('actions' in args) {
      // Refused before the new list is even read, because replacing the actions would throw away
      // the outbound steps built elsewhere.
      if (outbound) return toolError(`"${flow.title}" contains ${outbound}, which this surface will not rewrite. Edit it in Ombrix.`)
      const steps = flowActionsFrom(args.actions)
      if ('error' in steps) return toolError(steps.error)
      patch.actions = steps.actions
    }
    // The flow's present state is the fallback, so a value that cannot be read does not flip the
    // switch.
    if ('enabled' in args) patch.enabled = bool(args.enabled, flow.enabled)
    // Stops switching on alone: false or an omitted value passes, so such a flow can still be
    // turned off from here. The stored actions are the right ones to test, since a call that
    // replaces the actions of an outbound flow has already ended above.
    if (patch.enabled && outbound)
      return toolError(
        `"${flow.title}" contains ${outbound} — switching it on from here would send or call out on a schedule. Enable it in Ombrix.`,
      )
    if (!Object.keys(patch).length) return toolError(NOTHING_TO_CHANGE)
    const changed = deps.updateFlow(id, patch)
    if (!changed) return toolError(REFUSED)
    return written(id, `Updated flow ${id}: "${changed.title}" (${changed.enabled ? 'enabled' : 'off'}, ${stepsOf(changed)}).`)
  },
})

const runFlow = creatingTool({
  name: 'ombrix_run_flow',
  title: 'Run a flow',
  description:
    'Run a OmbrixFlows automation now and report each step. Only workspace-internal flows can be run here: a flow that sends email or calls an external URL is refused, because nothing on this surface is allowed to leave the machine.',
  input: { flowId: string('The flow id (from ombrix_list_flows).') },
  required: ['flowId'],
  async run(args, deps) {
    const id = str(args.flowId)
    const flow = id ? deps.getFlow(id) : null
    if (!flow) return toolError(NO_FLOW)
    const outbound = outboundActionsOf(flow).join(' and ')
    // Tested again at each run and not just on editing, because flows with outbound steps can be
    // built in the app and have ids like the rest.
    if (outbound)
      return toolError(
        `"${flow.title}" is not runnable from here: it contains ${outbound}, which would leave this machine. Nothing on the MCP surface sends mail or calls external URLs. Run it from inside Ombrix if you want it to happen.`,
      )
    // The run has already begun when the waiting starts. No outcome means that the wait ended
    // first and not that the flow failed, so the reply is plain text that warns against a second
    // start, which could do the work twice.
    const outcome = await withinPatience(deps.runFlow(id))
    if (!outcome) return text(`Flow "${flow.title}" is still running. Don't start it again: its result will be in Ombrix.`)
    const steps = outcome.steps.map(({ ok, type, message }) => `${ok ? '✓' : '✗'} ${type}: ${message}`)
    const said = [`Flow "${flow.title}" ${outcome.ok ? 'succeeded' : 'failed'}.`, ...steps].join('\n')
    // A failed run is an error to the caller but carries the same lines per step, so it can be
    // seen which steps had already gone through.
    return outcome.ok ? written(id, said) : toolError(said)
  },
})

export const flowTools: readonly McpTool[] = [listFlows, createFlow, updateFlow, runFlow]
