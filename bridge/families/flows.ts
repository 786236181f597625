// Automated flows.
import type { AutomationKind } from '../../shared/automation/changes.ts'
import type { Flow, FlowOutcome, FlowPatch } from '../../shared/automation/flows.ts'
import { call, event, object, type Page, string } from '../family.ts'

export const flows = {
  /** The one changed last first. */
  list: call<() => Flow[]>(null),
  get: call<(id: string) => Flow | null>([string]),
  create: call<(draft: { title?: string }) => Flow>([object]),
  update: call<(id: string, patch: FlowPatch) => Flow | null>([string, object]),
  delete: call<(id: string) => boolean>([string]),
  /** Answers when it has ended. One that runs already is not started again. */
  run: call<(id: string) => FlowOutcome>([string]),
  runDue: call<() => { ran: number }>(null),
  /** By whomever: a window, the timer, an outside program. */
  onAutomationChanged: event<[kind: AutomationKind]>('automation:changed'),
}

declare module '../api.ts' {
  interface Api {
    readonly flows: Page<typeof flows>
  }
}
