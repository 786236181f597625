// What a browsing run tells the window, in order: started, rounds with their steps and questions, and always one end.
import type { BrowserAction } from './actions.ts'
import type { AgentFindings } from './findings.ts'

export type BrowserAgentOutcome = 'done' | 'failed' | 'stopped' | 'denied' | 'budget' | 'blocked' | 'need_input'

export interface RunCost {
  inputTokens: number
  outputTokens: number
  /** Millionths of a US dollar, estimated. */
  costMicros: number
}
/** Which characters of the page's text the model has seen. */
export interface ReadWindow {
  start: number
  end: number
  total: number
}
export type BrowserAgentEvent = { runId: string } & (
  | { kind: 'started'; task: string }
  | { kind: 'round'; round: number; mode: 'dom' | 'screenshot'; url: string }
  | { kind: 'steered'; round: number; text: string }
  | { kind: 'needs_human'; reason: string }
  | {
      kind: 'consent_required'
      host: string
      /** false where the answer holds for this one step only. */
      rememberable: boolean
      /** What it is about to do, as the rest of "It wants to …". */
      wants: string
    }
  | {
      kind: 'acted'
      round: number
      narration: string
      action: BrowserAction
      ok: boolean
      refused: string | null
      detail: string
      url: string
      cost: RunCost
      readWindow: ReadWindow
    }
  | { kind: 'finished'; outcome: BrowserAgentOutcome; summary: string; rounds: number; cost: RunCost; findings: AgentFindings }
)

export interface BrowserRunStart {
  /** The guest page that the run works in. */
  wcId: number
  task: string
  startUrl?: string
}
/** A site on which the agent may act without asking. */
export interface BrowserConsent {
  host: string
  /** ISO 8601. */
  grantedAt: string
}
