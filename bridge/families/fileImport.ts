// Files read into tables or pages.
import type { Grid } from '../../shared/grids.ts'
import type { TableSchema } from '../../shared/records/table.ts'
import { call, object, type Page, string } from '../family.ts'

export interface ImportFailure {
  ok: false
  error: string
  reason: 'unsupported' | 'docx_not_supported' | 'read' | 'parse'
}
export type ImportResult =
  /** Rows hold texts by column label; `isWritten`, `decimalComma` and `sheet` as in a grid. */
  | {
      kind: 'table'
      title: string
      schema: TableSchema
      rows: Record<string, string>[]
      isWritten?: boolean
      decimalComma?: true
      sheet?: string
      sourcePath: string
    }
  /** For pages the content is the body's JSON, else the text itself. */
  | { kind: 'text'; targetKind: string; title: string; content: string; sourcePath: string }
  | { kind: 'page-from-json'; title: string; content: string; sourcePath: string }
  | ImportFailure

export const fileImport = {
  /** The chosen path, or null. */
  pick: call<() => string | null>(null),
  pickGrid: call<() => string | null>(null),
  parseGrid: call<(path: string) => { ok: true; grid: Grid } | { ok: false; error: string }>([string]),
  run: call<(file: { path: string; preferredTextKind?: string }) => ImportResult>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly fileImport: Page<typeof fileImport>
  }
}
