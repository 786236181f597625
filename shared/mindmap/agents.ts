// What agents have said about the ideas of a map. It is part of the content, which may be another person's, so it is read with care.
import type { ChatProposal } from '../assistant/proposals.ts'
import { isObject } from '../records/common.ts'
import type { MindMapContent } from './content.ts'

export interface AgentSuggestion {
  slug: string
  name: string
  rationale: string
  /** Not known for an agent that was just made. */
  path?: string
}
export const PROPOSAL_STATES = ['pending', 'applied', 'dismissed', 'undone'] as const
export interface ProposalState {
  proposal: ChatProposal
  state: (typeof PROPOSAL_STATES)[number]
  /** "task:<id>" or "widget:<id>" for what applying it made. */
  createdEntityRef?: string
}
export interface AgentTurn {
  /** As it goes back to the model. */
  rawReply: string
  reply: string
  proposalStates: readonly ProposalState[]
  invocationId: string
  conversationTurn: number
  at: number
}
export interface AgentConversation {
  agentName: string
  agentSlug: string
  turns: readonly AgentTurn[]
  /** Each is answered by the turn after the one of its place. */
  userReplies: readonly { content: string; at: number }[]
  capped: boolean
}

const KINDS = ['add-subtask', 'create-task', 'create-work-item', 'create-todo-list', 'create-widget', 'create-page']
export const isAgentProposalKind = (kind: unknown): boolean => KINDS.includes(String(kind))

export const conversationKey = (ideaId: string, slug: string): string => `${ideaId}:${slug}`

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const objects = (value: unknown) => (Array.isArray(value) ? value.filter(isObject) : [])
const count = (value: unknown) => (typeof value === 'number' ? value : 0)

export const suggestionsFor = ({ agentSuggestions }: Pick<MindMapContent, 'agentSuggestions'>, ideaId: string): AgentSuggestion[] =>
  objects(agentSuggestions[ideaId]).map(({ slug, name, rationale, path }) => ({
    slug: text(slug),
    name: text(name) || text(slug),
    rationale: text(rationale),
    ...(typeof path === 'string' && { path }),
  }))

function readState({ proposal, state, createdEntityRef }: Record<string, unknown>): ProposalState[] {
  if (!isObject(proposal) || !isAgentProposalKind(proposal.kind) || typeof proposal.id !== 'string') return []
  const items = proposal.kind === 'create-todo-list' && (Array.isArray(proposal.items) ? proposal.items.map(text) : [])
  return [
    {
      proposal: { ...proposal, title: text(proposal.title), ...(items && { items }) } as ChatProposal,
      state: PROPOSAL_STATES.find((known) => known === state) ?? 'pending',
      ...(typeof createdEntityRef === 'string' && { createdEntityRef }),
    },
  ]
}

export function conversationOf({ agentConversations }: Pick<MindMapContent, 'agentConversations'>, key: string): AgentConversation | null {
  const stored = agentConversations[key]
  if (!isObject(stored)) return null
  return {
    agentName: text(stored.agentName),
    agentSlug: text(stored.agentSlug),
    turns: objects(stored.turns).map((turn) => ({
      rawReply: text(turn.rawReply),
      reply: text(turn.reply),
      proposalStates: objects(turn.proposalStates).flatMap(readState),
      invocationId: text(turn.invocationId),
      conversationTurn: count(turn.conversationTurn),
      at: count(turn.at),
    })),
    userReplies: objects(stored.userReplies).map(({ content, at }) => ({ content: text(content), at: count(at) })),
    capped: stored.capped === true,
  }
}

export function proposalLabel(proposal: ChatProposal): string {
  switch (proposal.kind) {
    case 'create-task':
      return `New desk — ${proposal.title}`
    case 'add-subtask':
      return `New task — ${proposal.title}`
    case 'create-work-item':
      return `To Focus — ${proposal.title}`
    case 'create-todo-list':
      return `Todo list — ${proposal.title} (${proposal.items.length} items)`
    case 'create-widget':
      return `New ${proposal.widgetKind} — ${proposal.title || '(no title)'}`
    case 'create-page':
      return `New page — ${proposal.title}`
    default:
      return 'Proposal'
  }
}
