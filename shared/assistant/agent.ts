// What travels between the window, which carries out a goal in rounds, and the core, which asks the model each time.
import type { ChatProposal } from './types.ts'

export const AGENT_STATUSES = ['working', 'done', 'blocked', 'need_input'] as const
export type AgentStatus = (typeof AGENT_STATUSES)[number]

export interface AgentMessage {
  role: 'user' | 'assistant'
  content: string
}
export interface AgentStepInput {
  goal: string
  /** The desk that the run works on. */
  taskId: string | null
  /** Absent in the first round; then what the round before has returned, so that it stays in the provider's cache. */
  systemPrompt?: string
  messages: AgentMessage[]
  /** Actions that failed in the round before. */
  priorFailedCount: number
  /** Goes with the goal. */
  context?: string
}
export interface AgentStepResult {
  ok: boolean
  narration: string
  actions: ChatProposal[]
  status: AgentStatus
  blocker: string | null
  rawAssistant: string
  systemPrompt: string
  error?: string
  needsApiKey?: true
}
export interface AgentVerdict {
  met: boolean
  /** 0 to 1 */
  score: number
  gaps: string[]
}
