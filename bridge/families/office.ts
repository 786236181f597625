// Word files, PDF, pictures to insert.
import type { SheetBody } from '../../shared/sheets/body.ts'
import type { Region } from '../../shared/sheets/typedText.ts'
import type { SlideDeck } from '../../shared/slides/types.ts'
import type { MarkedComment } from '../../shared/writing/commentMarks.ts'
import type { HeadingStyles } from '../../shared/writing/headingStyles.ts'
import type { DocPageSetup } from '../../shared/writing/pageSetup.ts'
import { boolean, call, object, optional, type Page } from '../family.ts'
import type { SaveAnswer } from './exportDoc.ts'

export interface DocumentExport {
  /** The markup of the text. */
  html: string
  title?: string
  page?: DocPageSetup
  headingStyles?: HeadingStyles
  /** For Word files: those whose marks stand in the markup. */
  comments?: readonly MarkedComment[]
}
/** Without `error` the user has cancelled. `notKept`: by kind and count, for the user to read. */
export type WordImport =
  | { ok: true; html: string; fileName: string; page?: DocPageSetup; notKept?: string; comments?: FileComment[] }
  | { ok: false; error?: string }
/** A stored file, one of the computer, or one that was dropped on the window. */
export type OfficeSource = ({ fileId: string } | { path: string } | { name: string; bytes: Uint8Array }) & {
  /** Says how the dates and amounts of plain text are meant. */
  region?: Region
}
interface ReadFile {
  ok: true
  fileName: string
  /** By kind and count, for the user to read. */
  notKept?: string
}
/** `quote`: the words that it is about, told apart from others alike by those around them. */
export interface FileComment {
  author: string
  text: string
  quote: string
  before?: string
  after?: string
  time?: number
  /** The number of the comment that it answers. */
  parent?: number
  resolved?: true
}
export type OfficeFile =
  | (ReadFile & { docType: 'doc'; html: string; page?: DocPageSetup; comments?: FileComment[] })
  /** Settled: its dates and amounts are read as the region writes them. */
  | (ReadFile & { docType: 'sheet'; body: SheetBody; isSettled?: true })
  | (ReadFile & { docType: 'slides'; body: SlideDeck; skippedShapes?: number })
export type OfficeRead = OfficeFile | { ok: false; error: string }
/** `name`: that of its file, without the ending. */
export type PickedImage = { ok: true; dataUrl: string; name: string } | { ok: false; error?: string }

export const office = {
  /** What a file of another program holds, for a document that is still to be made. */
  read: call<(source: OfficeSource) => OfficeRead>([object], { large: true }),
  importDocx: call<(takesComments?: boolean) => WordImport>([optional(boolean)]),
  exportDocx: call<(document: DocumentExport) => SaveAnswer>([object], { large: true }),
  exportPdf: call<(document: DocumentExport) => SaveAnswer>([object], { large: true }),
  exportHtml: call<(document: DocumentExport) => SaveAnswer>([object], { large: true }),
  pickImage: call<() => PickedImage>([]),
}

declare module '../api.ts' {
  interface Api {
    readonly office: Page<typeof office>
  }
}
