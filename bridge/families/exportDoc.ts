// A page of HTML as a file, as it is or printed to a PDF.
import { call, object, type Page } from '../family.ts'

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
}

declare module '../api.ts' {
  interface Api {
    readonly exportDoc: Page<typeof exportDoc>
  }
}
