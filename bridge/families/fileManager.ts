// The tree of files, folders and filed documents.
import type { WriteOrigin } from '../../shared/records/common.ts'
import type { DocumentMeta } from '../../shared/records/document.ts'
import type { EntryTag, FileEntry, FileLocation, FileRecord, FolderStep, SmartFolder } from '../../shared/records/file.ts'
import { any, call, nullable, optional, type Page, string } from '../family.ts'

export interface TakenIn {
  /** The new entries in the folder itself, not those below them. */
  entryIds: string[]
  files: number
  folders: number
  skipped: number
  /** A folder held more than is taken in at once. */
  stopped: boolean
  failed: { name: string; reason: string }[]
}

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
  /** Asks for a folder of the computer and copies it with all that is below. */
  importFolder: call<
    (
      parentId: string | null,
    ) =>
      | { ok: true; files: number; folders: number; skipped: number; stopped: boolean; rootId: string | null }
      | { ok: false; canceled: true }
  >([nullable(string)]),
  /** Files and folders that were dropped or pasted, by where they lie on the computer. */
  takeIn: call<(paths: string[], parentId: string | null) => TakenIn>([any, nullable(string)]),
  /** The names of folders that the end of the program kept from being taken in as a whole, once. */
  takeCutOffImports: call<() => string[]>(null),
  /** The ids that went to the trash; `restore` takes them back. */
  delete: call<(id: string, origin?: WriteOrigin) => string[]>([string, optional(string)]),
  restore: call<(ids: string[]) => boolean>(null),
  listTrashed: call<() => FileEntry[]>(null),
  restoreDeep: call<(id: string) => boolean>([string]),
  /** Whether a desk, a document or a task still shows something of what lies in the trash. */
  isStillShown: call<(id: string) => boolean>([string]),
  /** Those of the files that they show, wherever these lie. */
  shownAmong: call<(fileIds: readonly string[]) => string[]>(null),
  purge: call<(id: string) => boolean>([string]),
  /** `kind`: only folders, say. */
  search: call<(text: string, kind?: string) => FileEntry[]>([string, optional(string)]),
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
  /** Asks for files and stores them; those that held work widgets became widgets again and are not in the answer. */
  pickFiles: call<(parentId: string | null) => FileRecord[]>([nullable(string)]),
  /** The same, for whoever takes it back: the ids of all new entries. */
  pickEntries: call<(parentId: string | null) => string[]>([nullable(string)]),
  /** In the system's file manager. */
  reveal: call<(id: string) => { ok: boolean }>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly fileManager: Page<typeof fileManager>
  }
}
