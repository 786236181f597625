// The tree of files, folders and filed documents.
import type { WriteOrigin } from '../../shared/records/common.ts'
import type { DocumentMeta } from '../../shared/records/document.ts'
import type { EntryTag, FileEntry, FileLocation, FolderStep, SmartFolder } from '../../shared/records/file.ts'
import { any, call, nullable, optional, type Page, string } from '../family.ts'

export const fileManager = {
  list: call<(folderId: string | null) => FileEntry[]>([nullable(string)]),
  get: call<(id: string) => FileEntry | null>([string]),
  path: call<(folderId: string | null) => FolderStep[]>([nullable(string)]),
  createFolder: call<(parentId: string | null, name: string, id?: string, origin?: WriteOrigin) => FileEntry>([
    nullable(string),
    string,
    optional(string),
    optional(string),
  ]),
  rename: call<(id: string, name: string, origin?: WriteOrigin) => FileEntry | null>([string, string, optional(string)]),
  move: call<(id: string, parentId: string | null, origin?: WriteOrigin) => boolean>([string, nullable(string), optional(string)]),
  moveToOrg: call<(id: string, orgId: string, teamId?: string | null) => string[]>([string, string, optional(string, null)]),
  importFolder: call([nullable(string)]),
  /** The ids that went to the trash; `restore` takes them back. */
  delete: call<(id: string, origin?: WriteOrigin) => string[]>([string, optional(string)]),
  restore: call<(ids: string[]) => boolean>(null),
  listTrashed: call<() => FileEntry[]>(null),
  restoreDeep: call<(id: string) => boolean>([string]),
  purge: call<(id: string) => boolean>([string]),
  search: call<(text: string) => FileEntry[]>([string]),
  addTags: call<(id: string, tags: string[], source?: EntryTag['source']) => EntryTag[]>([string, any, optional(any)]),
  removeTag: call<(id: string, tag: string) => boolean>([string, string]),
  allTags: call<() => { tag: string; count: number }[]>(null),
  entriesByTag: call<(tag: string) => FileEntry[]>([string]),
  untaggedEntries: call<() => FileEntry[]>(null),
  listSmartFolders: call<() => SmartFolder[]>(null),
  createSmartFolder: call<(name: string, tags: string[], search?: string) => SmartFolder>([string, any, optional(string)]),
  deleteSmartFolder: call<(id: string) => boolean>([string]),
  smartFolderEntries: call<(tags: string[], search?: string) => FileEntry[]>(null),
  fileDocument: call<(docId: string, folderId: string | null) => FileEntry | null>([string, nullable(string)]),
  unfiledDocuments: call<() => Pick<DocumentMeta, 'id' | 'title' | 'docType'>[]>(null),
  locateDocument: call<(docId: string) => FileLocation | null>([string]),
  pickFiles: call([nullable(string)]),
  reveal: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly fileManager: Page<typeof fileManager>
  }
}
