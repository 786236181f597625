// Word files, PDF, pictures to insert.
import type { DocPageSetup } from '../../shared/writing/pageSetup.ts'
import { call, object, type Page } from '../family.ts'
import type { SaveAnswer } from './exportDoc.ts'

export interface DocumentExport {
  /** The markup of the text. */
  html: string
  title?: string
  page?: DocPageSetup
}
/** Without `error` the user has cancelled. `notKept`: by kind and count, for the user to read. */
export type WordImport = { ok: true; html: string; fileName: string; page?: DocPageSetup; notKept?: string } | { ok: false; error?: string }
export type PickedImage = { ok: true; dataUrl: string } | { ok: false; error?: string }

export const office = {
  importDocx: call<() => WordImport>([]),
  exportDocx: call<(document: DocumentExport) => SaveAnswer>([object], { large: true }),
  exportPdf: call<(document: DocumentExport) => SaveAnswer>([object], { large: true }),
  pickImage: call<() => PickedImage>([]),
}

declare module '../api.ts' {
  interface Api {
    readonly office: Page<typeof office>
  }
}
