// Focus sessions.
import type { FocusOutcome, FocusSession } from '../../shared/records/focus.ts'
import { call, number, object, optional, type Page, string } from '../family.ts'

export const focus = {
  start: call<(session: { taskId: string | null; kind?: string; plannedSeconds: number }) => FocusSession>([object]),
  complete: call<(id: string, end: { actualSeconds: number; outcome: FocusOutcome }) => FocusSession | null>([string, object]),
  recent: call<(limit: number, deskId?: string | null) => FocusSession[]>([number, optional(string, null)]),
}

declare module '../api.ts' {
  interface Api {
    readonly focus: Page<typeof focus>
  }
}
