// Decisions that were made, and what they touch.
import type { Decision, DecisionDraft, DecisionRisk, DecisionState } from '../../shared/records/event.ts'
import { call, object, type Page, string } from '../family.ts'

export const decisions = {
  create: call<(draft: DecisionDraft) => Decision>([object]),
  list: call<() => Decision[]>(null),
  forObject: call<(objectId: string) => Decision[]>([string]),
  withRisk: call<() => DecisionRisk[]>(null),
  cancel: call<(id: string) => boolean>([string]),
  /** Takes that back: it stands again as it did. */
  reopen: call<(id: string, state: DecisionState) => boolean>([string, string]),
}

declare module '../api.ts' {
  interface Api {
    readonly decisions: Page<typeof decisions>
  }
}
