// Pages visited on desks.
import type { HistoryEntry } from '../../shared/records/focus.ts'
import { boolean, call, nullable, number, optional, type Page, string } from '../family.ts'

export const history = {
  record: call<(url: string, title: string, deskId: string | null, countsAsVisit?: boolean) => void>([
    string,
    string,
    nullable(string),
    optional(boolean),
  ]),
  recent: call<(limit: number, deskId?: string | null) => HistoryEntry[]>([number, optional(string, null)]),
}

declare module '../api.ts' {
  interface Api {
    readonly history: Page<typeof history>
  }
}
