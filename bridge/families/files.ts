// Stored files and their bytes.
import type { Result } from '../../shared/records/common.ts'
import type { FileRecord } from '../../shared/records/file.ts'
import type { PdfRun } from '../../shared/records/pdf.ts'
import type { FirstSheet } from '../../shared/sheets/cellsBlock.ts'
import { any, boolean, call, event, number, object, optional, type Page, string } from '../family.ts'

export interface Thumbnail {
  base64: string
  mimeType: string
  width: number
  height: number
}

export interface SuggestedTags {
  ok: true
  tags: { name: string; isNew: boolean; reason: string }[]
}

/** What stays is too large to travel, a program or web page, or kept by its owner. */
export type Arrival = 'here' | 'on its way' | 'stays' | 'gone'

export const files = {
  ingestPath: call<(path: string) => FileRecord>([string]),
  ingestBuffer: call<(file: { buffer: Uint8Array; originalName: string; mimeType?: string; parentId?: string | null }) => FileRecord>(
    [object],
    { large: true },
  ),
  get: call<(id: string) => FileRecord | null>([string]),
  /** Where the bytes are of a file that something shown here names. */
  arrival: call<(id: string) => Arrival>([string]),
  /** Before they are placed on a shared desk: whether its people get them, or only hear of them. */
  shareOnDesk: call<(rootId: string, ids: readonly string[], isShared: boolean) => void>([string, any, boolean]),
  /** Its bytes have come from another device or person. */
  onArrived: event<[id: string]>('files:arrived'),
  delete: call<(id: string) => boolean>([string]),
  /** Null for kinds without words. */
  extractText: call<(id: string) => string | null>([string]),
  read: call<(id: string) => { mimeType: string | null; buffer: Uint8Array } | null>([string]),
  /** The first tab of a stored workbook. */
  readSheet: call<(id: string) => FirstSheet>([string]),
  /** Asks for one file of the computer; null when none was chosen. */
  pickAndIngest: call<
    (options?: { title?: string; defaultPath?: string; filters?: { name: string; extensions: string[] }[] }) => FileRecord | null
  >([optional(object)]),
  /** A picture that fits into `size` pixels; null for kinds without one. `isNeeded`: it goes along with something, however long it takes. */
  thumbnail: call<(id: string, options?: { size?: number; force?: boolean; isNeeded?: boolean }) => Thumbnail | null>([
    string,
    optional(object),
  ]),
  /** The sizes of a PDF's pages, in points. */
  pdfPages: call<(id: string) => { width: number; height: number }[]>([string]),
  /** The words of each page, in the order they are read. */
  pdfWords: call<(id: string) => PdfRun[][]>([string]),
  /** One page as a PNG; pages count from 1, and `edge` is the length of its longer side in pixels. */
  pdfPage: call<(id: string, page: number, edge: number) => Uint8Array | null>([string, number, number]),
  /** Keeps a linked picture, given by its web or data address. */
  ingestUrl: call<(address: string, parentId?: string | null) => Result<{ file: FileRecord }>>([string, optional(string, null)], {
    large: true,
  }),
  /** With the program that the system opens such files with. */
  open: call<(id: string) => { ok: true } | { ok: false; error: string }>([string]),
  /** In the system's browser or mail program. */
  openExternal: call<(address: string) => { ok: true } | { ok: false; error: string }>([string]),
  suggestTags: call<(entryId: string) => SuggestedTags | { ok: false; error: string; needsApiKey?: true }>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly files: Page<typeof files>
  }
}
