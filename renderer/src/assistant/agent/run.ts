// Runs the agent in this workspace. Everything that it does is one step to undo, and nothing that the user does meanwhile.
import { mayRunAlone } from '../../../../shared/assistant/kinds.ts'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { cutText } from '../../../../shared/cutText.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { widgetById } from '../../lib/stores/widgets.ts'
import { type UndoEntry, useUndoStore } from '../../lib/undo/undo.ts'
import { applyProposal, applyProposalDependencies } from '../apply/applyProposal.ts'
import { askedNow, kindOfWidget } from '../apply/onDesk.ts'
import type { Asked } from '../apply/types.ts'
import { resolveAutonomyLevel, useAutonomyStore } from '../cards/autonomy.ts'
import { type AgentActionOutcome, useWorkspaceAgentStore } from './agentStore.ts'
import { type AgentRunResult, runAgentLoop } from './loop.ts'

const MOST_UNREAD = 12

export function inboxDigest(mails: readonly unknown[]): string | undefined {
  const text = (value: unknown) => (typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : '')
  const unread = mails
    .filter(isObject)
    .filter(({ seen }) => !seen)
    .slice(0, MOST_UNREAD)
  if (!unread.length) return undefined
  const lines = unread.map(({ fromName, fromAddress, subject }) => {
    const about = text(subject) || '(no subject)'
    return `- from ${text(fromName) || text(fromAddress)}: "${about.length > 100 ? `${cutText(about, 97)}…` : about}"`
  })
  return [
    'YOUR INBOX (recent unread — reply-needed candidates). To draft a reply, use a compose-mail action with "to" set to the sender and a "Re:" subject; it stays a DRAFT the user reviews and sends. Never claim a message was sent.',
    ...lines,
  ].join('\n')
}

async function readInbox(): Promise<string | undefined> {
  try {
    const answer: unknown = await api.mail.list(20)
    const mails = isObject(answer) ? answer.items : answer
    return Array.isArray(mails) ? inboxDigest(mails) : undefined
  } catch {
    return undefined
  }
}

const rounds = new WeakSet<readonly ChatProposal[]>()

async function applyAgentAction(
  action: ChatProposal,
  batch: readonly ChatProposal[],
  resolvedIds: Map<string, string>,
  deskId: string | null,
  asked: Asked,
): Promise<AgentActionOutcome> {
  const { kind, id } = action
  const context = { activeTaskId: deskId, resolvedIds, asked }
  try {
    // Models use their ids again: in a new round "tbl-1" is a new table. What this round has made for another action stays.
    if (!rounds.has(batch)) {
      rounds.add(batch)
      for (const proposal of batch) resolvedIds.delete(proposal.id)
    }
    if (resolvedIds.has(id)) return { kind, ok: true, message: 'Already made for another action', createdId: resolvedIds.get(id) ?? null }
    const first = await applyProposalDependencies(action, batch, context)
    if (!first.ok) return { kind, ok: false, message: first.message, createdId: null }
    const { ok, message, waits } = await applyProposal(action, context)
    const createdId = resolvedIds.get(id) ?? null
    const made = createdId ? widgetById(createdId) : undefined
    if (made) asked.contents.set(made.id, made.content)
    return { kind, ok, message, createdId, waits }
  } catch (error) {
    return { kind, ok: false, message: (error instanceof Error && error.message) || 'Handler threw.', createdId: null }
  }
}

/** The steps of the rounds, gathered into one at the place of the last. */
function foldSteps(own: readonly UndoEntry[], label: string) {
  const { past } = useUndoStore.getState()
  const kept = past.filter((entry) => own.includes(entry))
  const last = kept.at(-1)
  if (!last) return
  const folded: UndoEntry = {
    label,
    async undo() {
      for (const entry of kept.toReversed()) await entry.undo()
    },
    async redo() {
      for (const entry of kept) await entry.redo()
    },
  }
  useUndoStore.setState({ past: past.flatMap((entry) => (entry === last ? [folded] : kept.includes(entry) ? [] : [entry])) })
}

export async function runWorkspaceAgent(goal: string): Promise<AgentRunResult> {
  const store = useWorkspaceAgentStore.getState()
  if (store.running) return { status: 'blocked', blocker: 'An agent run is already in progress.', rounds: 0, pendingApprovals: [] }
  // The run keeps the desk it began on, wherever the user goes meanwhile.
  let deskId = useNodeStore.getState().activeTaskId
  store.start(goal)
  const label = `Agent: ${cutText(goal, 48)}`
  const own: UndoEntry[] = []
  let result: AgentRunResult
  try {
    const context = await readInbox()
    const { level } = resolveAutonomyLevel(useAutonomyStore.getState())
    const undo = useUndoStore.getState()
    const asked = askedNow()
    result = await runAgentLoop(
      { goal, taskId: deskId, context },
      {
        step: (input) => api.agent.step(input),
        async applyAction(action, batch, resolvedIds) {
          const outcome = await applyAgentAction(action, batch, resolvedIds, deskId, asked)
          if (outcome.ok && action.kind === 'create-task' && outcome.createdId) deskId = outcome.createdId
          return outcome
        },
        isGated: (action) => !mayRunAlone(action, { level, byAgent: true, kindOfWidget }),
        verify: (wanted, applied) => api.agent.verify({ goal: wanted, applied }),
        onStep: store.pushStep,
        isStopped: () => useWorkspaceAgentStore.getState().stopping,
        beginBatch: undo.beginBatch,
        endBatch() {
          const entry = undo.endBatch(label)
          if (entry) own.push(entry)
        },
      },
    )
  } catch (error) {
    const blocker = (error instanceof Error && error.message) || 'The run ended unexpectedly.'
    result = { status: 'blocked', blocker, rounds: useWorkspaceAgentStore.getState().steps.length, pendingApprovals: [] }
  }
  foldSteps(own, label)
  useWorkspaceAgentStore.getState().finish(result.status, result.blocker, result.pendingApprovals)
  return result
}
