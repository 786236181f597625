// Presentations as files.
import type { SlideDeck } from '../../shared/slides/types.ts'
import { call, object, type Page } from '../family.ts'
import type { SaveAnswer } from './exportDoc.ts'

export interface DeckExport {
  body: unknown
  title?: string
  /** PowerPoint unless it says otherwise. */
  format?: 'pptx' | 'pdf'
}
/** Without `error` the user has cancelled. `skippedShapes` came as plain boxes; `notKept`: by kind and count, for the user to read. */
export type DeckImport =
  { ok: true; name: string; body: SlideDeck; skippedShapes?: number; notKept?: string } | { ok: false; error?: string }

export const slides = {
  export: call<(deck: DeckExport) => SaveAnswer>([object], { large: true }),
  import: call<() => DeckImport>([]),
}

declare module '../api.ts' {
  interface Api {
    readonly slides: Page<typeof slides>
  }
}
