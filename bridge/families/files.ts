// Stored files and their bytes.
import type { FileRecord } from '../../shared/records/file.ts'
import { call, object, optional, type Page, string } from '../family.ts'

export const files = {
  ingestPath: call<(path: string) => FileRecord>([string]),
  ingestBuffer: call<(file: { buffer: Uint8Array; originalName: string; mimeType?: string; parentId?: string | null }) => FileRecord>(
    [object],
    { large: true },
  ),
  get: call<(id: string) => FileRecord | null>([string]),
  delete: call<(id: string) => boolean>([string]),
  /** Null for kinds without words. */
  extractText: call<(id: string) => string | null>([string]),
  read: call<(id: string) => { mimeType: string | null; buffer: Uint8Array } | null>([string]),
  readSheet: call([string]),
  /** Asks for one file of the computer; null when none was chosen. */
  pickAndIngest: call<
    (options?: { title?: string; defaultPath?: string; filters?: { name: string; extensions: string[] }[] }) => FileRecord | null
  >([optional(object)]),
  thumbnail: call([string, optional(object)]),
  ingestUrl: call([string, optional(string)]),
  /** With the program that the system opens such files with. */
  open: call<(id: string) => { ok: true } | { ok: false; error: string }>([string]),
  /** In the system's browser or mail program. */
  openExternal: call<(address: string) => { ok: true } | { ok: false; error: string }>([string]),
  suggestTags: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly files: Page<typeof files>
  }
}
