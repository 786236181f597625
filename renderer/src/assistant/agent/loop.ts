// Pursues a goal in rounds: the model proposes, what is safe happens at once, and the model hears what became of it.
import type { AgentMessage, AgentStatus, AgentStepInput, AgentStepResult, AgentVerdict } from '../../../../shared/assistant/agent.ts'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import type { AgentActionOutcome, AgentStepRecord } from './agentStore.ts'

export const MAX_ROUNDS = 10
const MAX_RETRIES = 2

export interface AgentLoopOptions {
  goal: string
  taskId: string | null
  context?: string
  maxRounds?: number
  /** How often the run goes back to work after its goal was found unmet. */
  maxQcRetries?: number
}
export interface AgentLoopDependencies {
  step(input: AgentStepInput): Promise<AgentStepResult>
  /** One after the other; the map holds what each proposal of the run has made. */
  applyAction(action: ChatProposal, batch: readonly ChatProposal[], resolvedIds: Map<string, string>): Promise<AgentActionOutcome>
  /** It waits for the user. */
  isGated(action: ChatProposal): boolean
  verify(goal: string, applied: string): Promise<AgentVerdict>
  onStep(record: AgentStepRecord): void
  isStopped(): boolean
  /** Only what happens between these two is the run's own. */
  beginBatch(): void
  endBatch(): void
}
export interface AgentRunResult {
  status: AgentStatus
  blocker: string | null
  rounds: number
  pendingApprovals: ChatProposal[]
}

export function formatObservations(outcomes: readonly AgentActionOutcome[], deferred: readonly Pick<ChatProposal, 'kind'>[]): string {
  const lines = [
    ...outcomes.map(({ kind, ok, message, createdId }) =>
      ok
        ? `- [applied] ${kind}${createdId ? ` -> id=${createdId}` : ''}${message ? ` (${message})` : ''}`
        : `- [FAILED] ${kind} -> error: ${message}`,
    ),
    ...deferred.map(({ kind }) => `- [deferred] ${kind} -> queued for the user's approval (NOT applied)`),
  ]
  return lines.length
    ? ['OBSERVATIONS (what actually happened):', ...lines].join('\n')
    : 'OBSERVATIONS: no actions were applied this round.'
}

/** Two proposals of the same thing, whatever ids and reasons the model gave them. */
const sameness = ({ id: _, reason: __, ...fields }: ChatProposal) => JSON.stringify(fields)

/** Later nobody knows any more what "$tbl-1" was. */
export function withRealIds(proposal: ChatProposal, resolvedIds: ReadonlyMap<string, string>): ChatProposal {
  const real = (value: unknown) => (typeof value === 'string' && value.startsWith('$') ? (resolvedIds.get(value.slice(1)) ?? value) : value)
  return Object.fromEntries(
    Object.entries(proposal).map(([key, value]) => [key, key === 'id' ? value : real(value)]),
  ) as unknown as ChatProposal
}

const reason = (error: unknown, otherwise: string) => (error instanceof Error && error.message) || otherwise

export async function runAgentLoop(options: AgentLoopOptions, dependencies: AgentLoopDependencies): Promise<AgentRunResult> {
  const { goal, taskId, context, maxRounds = MAX_ROUNDS, maxQcRetries = MAX_RETRIES } = options
  const { step, applyAction, isGated, verify, onStep, isStopped, beginBatch, endBatch } = dependencies
  const resolvedIds = new Map<string, string>()
  const messages: AgentMessage[] = []
  const held = new Map<string, ChatProposal>()
  const applied: string[] = []
  let systemPrompt: string | undefined
  let priorFailedCount = 0
  let retries = 0

  const end = (status: AgentStatus, blocker: string | null, round: number): AgentRunResult => ({
    status,
    blocker,
    rounds: round + 1,
    pendingApprovals: [...held.values()].map((proposal) => withRealIds(proposal, resolvedIds)),
  })
  const stopped = (round: number) => end('blocked', `You stopped it in round ${round + 1}. What it has done stays.`, round)

  for (let round = 0; round < maxRounds; round++) {
    const record = (more: Partial<AgentStepRecord>) =>
      onStep({ round, narration: '', outcomes: [], deferred: [], status: 'working', blocker: null, ...more })
    let result: AgentStepResult
    try {
      result = await step({ goal, taskId, systemPrompt, messages: [...messages], priorFailedCount, context })
    } catch (error) {
      if (isStopped()) return stopped(round)
      const blocker = reason(error, 'The agent step call failed.')
      record({ status: 'blocked', blocker })
      return end('blocked', blocker, round)
    }
    if (isStopped()) return stopped(round)
    if (!result.ok) {
      const blocker = result.blocker || result.error || 'The agent step failed.'
      record({ narration: result.narration, status: 'blocked', blocker })
      return end('blocked', blocker, round)
    }
    systemPrompt = result.systemPrompt

    const { actions, narration, status, blocker } = result
    const outcomes: AgentActionOutcome[] = []
    const deferred: ChatProposal[] = []
    beginBatch()
    try {
      for (const action of actions) {
        if (isStopped()) break
        const outcome = isGated(action) ? null : await applyAction(action, actions, resolvedIds)
        if (outcome && !outcome.waits) outcomes.push(outcome)
        else {
          deferred.push(action)
          if (!held.has(sameness(action))) held.set(sameness(action), action)
        }
      }
    } finally {
      endBatch()
    }
    // Later rounds may give the same id to something else.
    for (const [key, proposal] of held) held.set(key, withRealIds(proposal, resolvedIds))
    priorFailedCount = outcomes.filter(({ ok }) => !ok).length
    for (const { ok, kind, createdId, message } of outcomes) {
      if (ok) applied.push(`${kind}${createdId ? ` (id=${createdId})` : ''}${message ? `: ${message}` : ''}`)
    }
    messages.push({ role: 'assistant', content: result.rawAssistant }, { role: 'user', content: formatObservations(outcomes, deferred) })
    record({ narration, outcomes, deferred: deferred.map(({ kind }) => kind), status, blocker })
    if (status === 'blocked' || status === 'need_input') return end(status, blocker, round)
    if (isStopped()) return stopped(round)
    if (status !== 'done') continue

    const waiting = [...held.values()].map((proposal) => `awaiting approval: ${sameness(proposal)}`)
    let verdict: AgentVerdict
    try {
      verdict = await verify(goal, [...applied, ...waiting].join('\n'))
    } catch (error) {
      // What waits for the user's yes goes on waiting.
      return isStopped() ? stopped(round) : end('blocked', reason(error, 'Whether it is done could not be checked.'), round)
    }
    if (isStopped()) return stopped(round)
    const percent = Math.round(verdict.score * 100)
    const gaps = verdict.gaps.join('; ')
    record(
      verdict.met
        ? { narration: `Verified the goal is met (${percent}%).`, status: 'done' }
        : { narration: `Verified ${percent}% — ${verdict.gaps.length} gap(s) to address.`, blocker: gaps || null },
    )
    if (verdict.met) return end('done', null, round)
    if (retries === maxQcRetries) return end('blocked', `Completed as far as I could. Remaining gaps: ${gaps || 'unclear'}`, round)
    retries++
    const missing = [
      'VERIFICATION: the goal is NOT fully met yet. Address these gaps this round, then set status "done":',
      ...verdict.gaps.map((gap) => `- ${gap}`),
    ]
    const last = messages.at(-1)
    // Two messages of the user in a row are one to the provider.
    if (last) last.content += `\n\n${missing.join('\n')}`
  }
  return end(
    'blocked',
    `Stopped after ${maxRounds} rounds without confirming the goal was complete. Here is where it got to.`,
    maxRounds - 1,
  )
}
