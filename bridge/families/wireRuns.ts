// What each wire has done.
import type { WireRun, WireRunDraft } from '../../shared/records/widget.ts'
import { call, number, optional, type Page, string } from '../family.ts'

export const wireRuns = {
  record: call<(run: WireRunDraft) => void>(null),
  listByWire: call<(wireId: string, limit?: number) => WireRun[]>([string, optional(number)]),
}

declare module '../api.ts' {
  interface Api {
    readonly wireRuns: Page<typeof wireRuns>
  }
}
