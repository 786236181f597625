// Stored files and their bytes.
import type { FileRecord } from '../../shared/records/file.ts'
import { call, object, optional, type Page, string } from '../family.ts'

export const files = {
  ingestPath: call([string]),
  ingestBuffer: call<(file: { buffer: Uint8Array; originalName: string; mimeType?: string; parentId?: string | null }) => FileRecord>(
    [object],
    { large: true },
  ),
  get: call<(id: string) => FileRecord | null>([string]),
  delete: call<(id: string) => boolean>([string]),
  extractText: call([string]),
  read: call<(id: string) => { mimeType: string | null; buffer: Uint8Array } | null>([string]),
  readSheet: call([string]),
  pickAndIngest: call(null),
  thumbnail: call([string, optional(object)]),
  ingestUrl: call([string, optional(string)]),
  open: call([string]),
  openExternal: call([string]),
  suggestTags: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly files: Page<typeof files>
  }
}
