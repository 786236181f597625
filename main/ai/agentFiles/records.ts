// What agents from files have proposed, and what became of it.
import type { AgentOutcomeDraft, AgentStats, AgentUndone } from '../../../bridge/families/agents.ts'
import type { ChatProposal } from '../../../shared/assistant/types.ts'
import { newId } from '../../../shared/newId.ts'
import { parseJson } from '../../../shared/records/common.ts'
import { sql, sqlValue } from '../../db/statements.ts'
import { trashNode } from '../../db/trash.ts'
import { deleteWidget } from '../../db/widgets.ts'
import { messageOf } from '../features/askModel.ts'

export interface AgentInvocation {
  id: string
  agentSlug: string
  agentName: string
  nodeId: string | null
  nodeLabel: string
  /** The labels above it. */
  rootPath: readonly string[]
  reply: string
  proposals: readonly ChatProposal[]
  conversationTurn: number
  conversationKey: string
  invokedAt: number
}

export function recordInvocation(draft: Omit<AgentInvocation, 'id' | 'conversationTurn' | 'invokedAt'>): AgentInvocation {
  const { agentSlug, agentName, nodeId, nodeLabel, rootPath, reply, proposals, conversationKey } = draft
  const earlier = sqlValue<[string], number>('SELECT count(*) FROM agent_invocations WHERE conversation_key = ?').get(conversationKey) ?? 0
  const made = { ...draft, id: newId(), conversationTurn: earlier + 1, invokedAt: Date.now() }
  sql(
    `INSERT INTO agent_invocations (id, agent_slug, agent_name, node_id, node_label, root_path, reply, proposals, conversation_turn,
       conversation_key, invoked_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    made.id,
    agentSlug,
    agentName,
    nodeId,
    nodeLabel,
    JSON.stringify(rootPath),
    reply,
    JSON.stringify(proposals),
    made.conversationTurn,
    conversationKey,
    made.invokedAt,
  )
  return made
}

/** Fails for an unknown run and for any other action. */
export function recordAgentOutcome(outcome: AgentOutcomeDraft): void {
  const { invocationId, agentSlug, proposalId, proposalKind, action, createdEntityRef } = outcome
  sql(
    `INSERT INTO agent_outcomes (id, invocation_id, agent_slug, proposal_id, proposal_kind, action, created_entity_ref, at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(newId(), invocationId, agentSlug, proposalId, proposalKind, action, createdEntityRef ?? null, Date.now())
}

export function statsForSlug(slug: string): AgentStats {
  const runs = sql<[string], { proposals: string }>('SELECT proposals FROM agent_invocations WHERE agent_slug = ?').all(slug)
  const sizes = runs.map(({ proposals }) => parseJson(proposals)).map((list) => (Array.isArray(list) ? list.length : 0))
  const rows = sql<[string], { action: string; count: number }>(
    'SELECT action, count(*) AS count FROM agent_outcomes WHERE agent_slug = ? GROUP BY action',
  ).all(slug)
  const count = (action: string) => rows.find((row) => row.action === action)?.count ?? 0
  const [applied, dismissed] = [count('applied'), count('dismissed')]
  return {
    slug,
    invocations: runs.length,
    totalProposals: sizes.reduce((sum, size) => sum + size, 0),
    applied,
    dismissed,
    undone: count('undone'),
    applyRate: applied + dismissed ? applied / (applied + dismissed) : 0,
  }
}

interface Applied extends Omit<AgentOutcomeDraft, 'action'> {
  createdEntityRef: string
}

/** Of this proposal, or the newest of any agent. What it made goes to the trash with all that was added since. */
export function undoLastApply(proposalId?: string): AgentUndone {
  const last = sql<[string | null, string | null], Applied>(
    `SELECT invocation_id AS invocationId, agent_slug AS agentSlug, proposal_id AS proposalId, proposal_kind AS proposalKind,
       created_entity_ref AS createdEntityRef
     FROM agent_outcomes AS done WHERE action = 'applied' AND created_entity_ref IS NOT NULL AND (? IS NULL OR proposal_id = ?)
       AND NOT EXISTS (SELECT 1 FROM agent_outcomes WHERE proposal_id = done.proposal_id AND action = 'undone' AND rowid > done.rowid)
     ORDER BY at DESC, rowid DESC LIMIT 1`,
  ).get(proposalId ?? null, proposalId ?? null)
  if (!last) return { ok: false, message: 'Nothing to undo.' }
  const { createdEntityRef: entityRef, proposalKind } = last
  const [, kind, id] = /^([^:]*):(.*)$/s.exec(entityRef) ?? []
  if (kind === undefined || id === undefined) return { ok: false, message: 'Outcome record malformed; cannot undo.' }
  try {
    if (kind === 'task') trashNode(id)
    else if (kind === 'widget') deleteWidget(id)
    else return { ok: false, message: `Don't know how to undo entity kind "${kind}".` }
  } catch (fault) {
    return { ok: false, message: `Could not delete ${entityRef}: ${messageOf(fault)}` }
  }
  recordAgentOutcome({ ...last, action: 'undone' })
  return { ok: true, message: `Undid ${proposalKind} (${entityRef})`, entityRef }
}
