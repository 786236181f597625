// The whole workspace as one file; an import never overwrites.
import { call, event, type Page } from '../family.ts'

interface ImportCounts {
  imported: number
  skipped: number
  byTable: Record<string, { imported: number; skipped: number }>
}
export type WorkspaceImport =
  ({ ok: true; exportedAt: string | null; fromVersion: string | null } & ImportCounts) | ({ ok: false; reason: string } & ImportCounts)
type Cancelled = { ok: false; canceled: true }

export const workspaceExport = {
  exportJson: call<
    () => { ok: true; path: string; bytes: number; counts: Record<string, number> } | Cancelled | { ok: false; error: string }
  >(null, { channel: 'workspace:exportJson' }),
  importJson: call<() => WorkspaceImport | Cancelled>(null, { channel: 'workspace:importJson' }),
  /** New rows of every kind are there: what the window holds is out of date. */
  onImported: event<[nothing: null]>('workspace:imported'),
}

declare module '../api.ts' {
  interface Api {
    readonly workspaceExport: Page<typeof workspaceExport>
  }
}
