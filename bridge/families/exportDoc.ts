// A page of HTML as a file, as it is or printed to a PDF.
import { call, event, object, type Page } from '../family.ts'

/** Without `error` the user has cancelled. */
export type SaveAnswer = { ok: true; path: string } | { ok: false; error?: string }
/** A whole document, with the name that is proposed for its file. */
export interface PageExport {
  html: string
  suggestedName?: string
}

/** A failure to write rejects. */
export const exportDoc = {
  html: call<(given: PageExport) => SaveAnswer>([object], { channel: 'export:html', large: true }),
  pdf: call<(given: PageExport) => SaveAnswer>([object], { channel: 'export:pdf', large: true }),
  /** A file takes a while, of whatever kind; null when it is there, or failed. */
  onMaking: event<[fileName: string | null]>('export:making'),
}

declare module '../api.ts' {
  interface Api {
    readonly exportDoc: Page<typeof exportDoc>
  }
}
