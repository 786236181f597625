// What the model says in a round, read and put right: it may not stop without a reason, nor pass over what has failed.
import { AGENT_STATUSES, type AgentStatus, type AgentVerdict } from '../../../shared/assistant/agent.ts'
import { extractJson, parseLoosely } from '../../../shared/assistant/looseJson.ts'
import { parseChatJson } from '../../../shared/assistant/parseReply.ts'
import type { ChatProposal } from '../../../shared/assistant/types.ts'
import { isObject } from '../../../shared/records/common.ts'

const MOST_GAPS = 10
const ADMITS_FAILURE = /\b(?:fail|failed|failure|error|couldn't|could not|cannot|unable|retry|retried|redo)\b/i

export const coerceAgentStatus = (raw: unknown): AgentStatus => AGENT_STATUSES.find((status) => status === raw) ?? 'working'
export const normalizeBlocker = (raw: unknown): string | null => (typeof raw === 'string' && raw.trim()) || null

interface Round {
  status: AgentStatus
  blocker: string | null
  actionCount: number
  narration: string
  priorFailedCount: number
}
export function enforceAgentStatus({
  status,
  blocker,
  actionCount,
  narration,
  priorFailedCount,
}: Round): Pick<Round, 'status' | 'blocker'> {
  if ((status === 'blocked' || status === 'need_input') && !blocker) return { status: 'working', blocker: null }
  const passesOver = status === 'done' && priorFailedCount > 0 && !actionCount && !ADMITS_FAILURE.test(narration.replaceAll('’', "'"))
  if (!passesOver) return { status, blocker }
  const said = priorFailedCount === 1 ? '1 action failed last round and was' : `${priorFailedCount} actions failed last round and were`
  return { status: 'blocked', blocker: `${said} not addressed.` }
}

export interface AgentEnvelope {
  narration: string
  actions: ChatProposal[]
  status: AgentStatus
  blocker: string | null
}
export function parseAgentEnvelope(raw: string, priorFailedCount: number): AgentEnvelope | null {
  const json = extractJson(raw)
  const envelope = json === null ? undefined : parseLoosely(json)
  if (!isObject(envelope)) return null
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const narration = text(envelope.narration) || text(envelope.reply)
  const given = Array.isArray(envelope.actions) ? envelope.actions : []
  const actions = parseChatJson(JSON.stringify({ reply: narration || '.', actions: given }))?.proposals ?? []
  const said = { status: coerceAgentStatus(envelope.status), blocker: normalizeBlocker(envelope.blocker) }
  return { narration, actions, ...enforceAgentStatus({ ...said, actionCount: actions.length, narration, priorFailedCount }) }
}

export function parseVerifyResult(raw: string): AgentVerdict {
  const [start, end] = [raw.indexOf('{'), raw.lastIndexOf('}')]
  const parsed = start >= 0 && end > start ? parseLoosely(raw.slice(start, end + 1)) : undefined
  const { met, score: given, gaps: listed } = isObject(parsed) ? parsed : {}
  const score = typeof given === 'number' && Number.isFinite(given) ? Math.min(1, Math.max(0, given)) : 0
  const gaps = (Array.isArray(listed) ? listed : [])
    .flatMap((gap) => (typeof gap === 'string' && gap.trim() ? [gap.trim()] : []))
    .slice(0, MOST_GAPS)
  return { met: typeof met === 'boolean' ? met : score >= 0.9 && !gaps.length, score, gaps }
}
