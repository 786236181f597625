// The steps of flows that agents may write: none of them lets anything leave this computer.
import type { Flow, FlowAction, StepField } from '../../../shared/automation/flows.ts'
import { fieldsOf, listOf, str } from './arguments.ts'
import { newStamp } from './tableSchema.ts'

const OUTBOUND_FLOW_ACTIONS: readonly string[] = ['send-email', 'http-request']

/** What each step keeps, with what it cannot do without. */
const STEPS: Readonly<Record<string, { needs: StepField; also?: StepField; says: string }>> = {
  'create-task': { needs: 'title', says: 'a title' },
  'add-table-row': { needs: 'tableId', says: 'a tableId' },
  'create-knowledge': { needs: 'title', also: 'body', says: 'a title' },
  'ai-step': { needs: 'prompt', says: 'a prompt' },
}

export function flowActionsFrom(raw: unknown): { actions: FlowAction[] } | { error: string } {
  const given = listOf(raw).map(fieldsOf)
  if (!given.length) return { error: 'actions must be a non-empty array.' }
  const stamp = newStamp()
  const actions: FlowAction[] = []
  for (const [at, step] of given.entries()) {
    const type = str(step.type)
    const place = at + 1
    if (OUTBOUND_FLOW_ACTIONS.includes(type))
      return {
        error: `Step ${place} is "${type}", which leaves this machine. Nothing on the MCP surface sends mail or calls external URLs, including on a schedule. Build that step in Ombrix.`,
      }
    const rule = Object.hasOwn(STEPS, type) ? STEPS[type] : undefined
    if (!rule) return { error: `Step ${place} has unknown type "${type}". Use create-task, add-table-row, create-knowledge or ai-step.` }
    const { needs, also, says } = rule
    if (!str(step[needs])) return { error: `Step ${place} (${type}) needs ${says}.` }
    actions.push({ id: `a-${stamp}-${at}`, type, [needs]: str(step[needs]), ...(also && { [also]: str(step[also]) }) })
  }
  return { actions }
}

/** Each once, in the order of their first step. */
export const outboundActionsOf = ({ actions }: Pick<Flow, 'actions'>): string[] => [
  ...new Set(actions.map(({ type }) => type).filter((type) => OUTBOUND_FLOW_ACTIONS.includes(type))),
]
