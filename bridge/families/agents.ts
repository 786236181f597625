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
  create: call([object]),
  invoke: call([nullable(object)]),
  recordOutcome: call([object]),
  statsForSlug: call([string]),
  undoLast: call(null),
  revealInFinder: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly agents: Page<typeof agents>
  }
}
