// The Files tree and the stored bytes behind it.
import type { DocType } from './document.ts'

interface EntryBase {
  id: string
  parentId: string | null
  name: string
  createdAt: number
  updatedAt: number
  /** Searching finds entries of every organisation. */
  orgId?: string
}
export interface FolderEntry extends EntryBase {
  kind: 'folder'
  childCount: number
}
export interface DocumentEntry extends EntryBase {
  kind: 'doc'
  docId: string
  docType: DocType
  /** Only for documents of type `widget`. */
  widgetKind?: string
}
export interface StoredFileEntry extends EntryBase {
  kind: 'file'
  /** With its leading dot, lower-cased, possibly empty. */
  ext: string
  mimeType: string | null
  sizeBytes: number
}
export type FileEntry = FolderEntry | DocumentEntry | StoredFileEntry

/** A search by name gives that many, those changed last. */
export const MOST_FOUND_ENTRIES = 200

export interface FolderStep {
  id: string
  name: string
}
export interface FileLocation {
  entryId: string
  parentId: string | null
  /** Folders from the top down. */
  path: FolderStep[]
}
export interface EntryTag {
  tag: string
  source: 'user' | 'ai'
}
export interface SmartFolder {
  id: string
  name: string
  tags: string[]
  search: string
}

/** The contents of a larger file stay on the device it was added on. */
export const MAX_SYNCED_FILE_BYTES = 50 * 1024 * 1024

/** A stored file and where its bytes lie. */
export interface FileRecord {
  id: string
  originalName: string
  mimeType: string | null
  sizeBytes: number
  ext: string
  storedPath: string
  createdAt: number
  parentId: string | null
}
export type StoredFile = FileRecord
export interface IndexableFile {
  id: string
  name: string
  ext: string
  sizeBytes: number
  updatedAt: number
}
