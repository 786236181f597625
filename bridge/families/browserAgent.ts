// Agents that work in web pages, and where they may.
import type { ChatProposal } from '../../shared/assistant/types.ts'
import type { BrowserAgentEvent, BrowserConsent, BrowserRunStart } from '../../shared/browserAgent/events.ts'
import { boolean, call, event, object, type Page, string } from '../family.ts'

export type FindingsDelivery = { reply: string; proposals: ChatProposal[] } & ({ ok: true } | { ok: false; error: string })

export const browserAgent = {
  start: call<(input: BrowserRunStart) => { runId: string }>([object]),
  stop: call<(runId: string) => boolean>([string]),
  /** A remark while it works. */
  steer: call<(runId: string, text: string) => boolean>([string, string]),
  consent: call<(runId: string, granted: boolean, remember: boolean) => boolean>([string, boolean, boolean]),
  onEvent: event<[event: BrowserAgentEvent]>('browserAgent:event'),
  /** Before it presses on a page, which takes the keyboard there. */
  onPress: event<[wcId: number]>('browserAgent:press'),
  /** Lets the model plan where findings go. */
  deliver: call<(given: { task: string; findings: unknown; taskId?: string | null }) => FindingsDelivery>([object]),
  listConsent: call<() => BrowserConsent[]>(null, { channel: 'browserConsent:list' }),
  revokeConsent: call<(host: string) => void>([string], { channel: 'browserConsent:revoke' }),
}

declare module '../api.ts' {
  interface Api {
    readonly browserAgent: Page<typeof browserAgent>
  }
}
