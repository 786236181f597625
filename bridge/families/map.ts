// Diagrams as files.
import type { MapBody } from '../../shared/diagrams/types.ts'
import { call, object, type Page } from '../family.ts'

export interface MapExportRequest {
  /** The page or selection to draw lies in its top-level shapes and lines. */
  map: MapBody
  title: string
  format: 'svg' | 'png' | 'jpg' | 'pdf'
}
/** Without an error the user has cancelled. */
export type MapExportResult = { ok: true; path: string; warning?: string } | { ok: false; error?: string }
export type MapImportResult = { ok: true; title: string; body: MapBody } | { ok: false; error?: string }

export const map = {
  export: call<(request: MapExportRequest) => MapExportResult>([object], { large: true }),
  /** A Visio drawing. */
  import: call<() => MapImportResult>([]),
}

declare module '../api.ts' {
  interface Api {
    readonly map: Page<typeof map>
  }
}
