// Signs that a piece of work may be finished, and the offers to close it.
import type { SignalInput, SignalMatch, SignalOutcome, WorkItemSignal } from '../../shared/workItems/signals.ts'
import { call, number, object, type Page, string } from '../family.ts'

export const signals = {
  record: call<(input: SignalInput) => WorkItemSignal>([object]),
  list: call<(since: number) => WorkItemSignal[]>([number]),
  matchState: call<(signalId: string, itemId: string) => SignalMatch | null>([string, string]),
  markPrompted: call<(signalId: string, itemId: string, confidence: number) => void>([string, string, number]),
  outcome: call<(signalId: string, itemId: string, outcome: SignalOutcome) => void>([string, string, string]),
}

declare module '../api.ts' {
  interface Api {
    readonly signals: Page<typeof signals>
  }
}
