// Desks handed over from a browser.
import { any, call, event, optional, type Page, string } from '../family.ts'

export interface DeskHandoffPending {
  id: string
  at: number
}
export type HandoffImport =
  | { ok: true; rootId: string; rootKind: 'folder' | 'task'; title: string; imported: number; filesOmitted: number }
  /** `isHopeless`: it would fail the same way every time. */
  | { ok: false; reason: string; isHopeless?: boolean }

export const deskHandoff = {
  pending: call<() => DeskHandoffPending | null>(null),
  clear: call<(id?: string) => true>([optional(any)]),
  import: call<(bundle: string, accountId: string) => HandoffImport>([string, string], { large: true }),
  onIncoming: event<[pending: DeskHandoffPending]>('deskHandoff:incoming'),
}

declare module '../api.ts' {
  interface Api {
    readonly deskHandoff: Page<typeof deskHandoff>
  }
}
