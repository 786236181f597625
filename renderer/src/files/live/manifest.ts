// The tree of a shared live folder, as it stands in the body of its live document. Others write it too, so nothing in it is taken as it comes.
import { isObject } from '../../../../shared/records/common.ts'
import { DOC_TYPES, type DocType } from '../../../../shared/records/document.ts'

export interface SharedFolderEntry {
  id: string
  /** Null for entries at the top. */
  parentId: string | null
  kind: 'folder' | 'file' | 'doc'
  name: string
  docType?: DocType
  docBody?: unknown
  /** Absent when the bytes were never uploaded. */
  blobId?: string
  mimeType?: string
  ext?: string
  sizeBytes?: number
}
export interface SharedFolderManifest {
  version: number
  rootName: string
  entries: SharedFolderEntry[]
}

export const FALLBACK_NAME = 'Shared folder'
const KINDS = ['folder', 'file', 'doc'] as const
const MOST_ENTRIES = 20_000
const cut = (value: unknown, most = 400): string | undefined => (typeof value === 'string' ? value.slice(0, most) : undefined)

function readEntry(value: unknown): SharedFolderEntry[] {
  if (!isObject(value)) return []
  const kind = KINDS.find((one) => one === value.kind)
  const id = cut(value.id)
  if (!kind || !id) return []
  const entry: SharedFolderEntry = { id, parentId: cut(value.parentId) ?? null, kind, name: cut(value.name) ?? '' }
  if (DOC_TYPES.includes(value.docType as DocType)) entry.docType = value.docType as DocType
  if (value.docBody !== undefined) entry.docBody = value.docBody
  for (const key of ['blobId', 'mimeType', 'ext'] as const) {
    const text = cut(value[key], 200)
    if (text !== undefined) entry[key] = text
  }
  if (typeof value.sizeBytes === 'number') entry.sizeBytes = value.sizeBytes
  return [entry]
}

export function parseSharedFolderManifest(body: unknown): SharedFolderManifest | null {
  if (!isObject(body) || !Array.isArray(body.entries)) return null
  const entries = body.entries.slice(0, MOST_ENTRIES).flatMap(readEntry)
  const folders = new Map(entries.filter(({ kind }) => kind === 'folder').map((entry) => [entry.id, entry]))
  for (const entry of entries) {
    // A way up that ends nowhere, or comes back, would hide the entry for ever.
    const seen = new Set([entry.id])
    for (let above = entry.parentId; above !== null; above = folders.get(above)?.parentId ?? null) {
      if (folders.has(above) && !seen.has(above)) seen.add(above)
      else {
        entry.parentId = null
        break
      }
    }
  }
  return { version: typeof body.version === 'number' ? body.version : 1, rootName: cut(body.rootName) || FALLBACK_NAME, entries }
}

export const childrenOf = ({ entries }: SharedFolderManifest, folderId: string | null): SharedFolderEntry[] =>
  entries.filter(({ parentId }) => parentId === folderId)

/** The ids of everything below an entry, without its own. */
export function idsUnder({ entries }: SharedFolderManifest, id: string): Set<string> {
  const under = new Set<string>()
  const look = [id]
  for (let above = look.pop(); above !== undefined; above = look.pop()) {
    for (const entry of entries) {
      if (entry.parentId !== above || under.has(entry.id)) continue
      under.add(entry.id)
      look.push(entry.id)
    }
  }
  return under
}
