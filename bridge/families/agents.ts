// Agents that live on desks.
import type { ChatProposal } from '../../shared/assistant/types.ts'
import { boolean, call, nullable, number, object, optional, type Page, string } from '../family.ts'

export type AgentRunAnswer =
  | {
      ok: true
      /** All that the user reads. */
      output: string
      /** What is written into other widgets, where notes for the user stand in the output as well. */
      text?: string
      proposals?: ChatProposal[]
      /** Given when the proposals were recorded under a run of their own. */
      invocationId?: string
      agentSlug?: string
    }
  | { ok: false; error: string; needsApiKey?: true; stopped?: true }
export type AgentProfileDraft =
  { ok: true; name: string; blurb: string; systemPrompt: string } | { ok: false; error: string; needsApiKey?: true }

export interface AgentDraft {
  /** The name of its file. */
  slug: string
  description: string
  model: string
  tools: readonly string[]
  purpose: string
  contextPath?: readonly string[]
}
export type AgentMade =
  { ok: true; slug: string; path: string } | { ok: false; error: string; reason: 'fs' | 'no_workspace' | 'exists' | 'no_key' | 'api' }

export interface AgentInvocationRequest {
  agentPath: string
  /** The labels above the idea, the topmost first. */
  rootPath: readonly string[]
  nodeLabel: string
  nodeKind: string
  nodeId?: string
  /** Empty on a first run. */
  userMessage: string
  conversationKey?: string
  conversationHistory?: readonly { role: 'agent' | 'user'; content: string }[]
}
export type AgentInvokeResult =
  | {
      ok: true
      agentName: string
      reply: string
      proposals: ChatProposal[]
      invocationId: string
      conversationTurn: number
      /** No further turn is taken. */
      conversationCapped: boolean
    }
  | { ok: false; error: string; reason: 'no_key' | 'agent_unreadable' | 'api' | 'parse' }

export interface AgentOutcomeDraft {
  invocationId: string
  agentSlug: string
  proposalId: string
  proposalKind: string
  action: 'applied' | 'dismissed' | 'undone'
  /** "task:<id>" or "widget:<id>" for what was made. */
  createdEntityRef?: string | null
}
export interface AgentStats {
  slug: string
  invocations: number
  totalProposals: number
  applied: number
  dismissed: number
  undone: number
  /** Of those decided. */
  applyRate: number
}
export type AgentUndone = { ok: true; message: string; entityRef: string } | { ok: false; message: string }

export const agents = {
  run: call<
    (
      agentWidgetId: string,
      deskId: string,
      instruction: string,
      /** Page text by widget id. */
      liveInputs?: Record<string, string>,
      persona?: string,
      /** The guest of a browser that is wired in. */
      browser?: number,
      /** A timer or a change has started it. */
      unattended?: boolean,
    ) => AgentRunAnswer
  >([string, string, string, optional(object), optional(string), optional(number), optional(boolean)]),
  /** The run under way answers at once that it was stopped. */
  stop: call<(agentWidgetId: string) => void>([string]),
  designProfile: call<(description: string) => AgentProfileDraft>([string]),
  /** A widget as an agent reads it. */
  previewInput: call<(widgetId: string) => { kind: string; content: string }>([string]),
  create: call<(draft: AgentDraft) => AgentMade>([object]),
  invoke: call<(request: AgentInvocationRequest | null) => AgentInvokeResult>([nullable(object)]),
  recordOutcome: call<(outcome: AgentOutcomeDraft) => { ok: true }>([object]),
  statsForSlug: call<(slug: string) => AgentStats>([string]),
  /** Of one proposal, or the newest of all. */
  undoLast: call<(proposalId?: string) => AgentUndone>([optional(string)]),
  revealInFinder: call<(path: string) => { ok: true } | { ok: false; error: string }>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly agents: Page<typeof agents>
  }
}
