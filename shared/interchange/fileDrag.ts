// What travels with a drag out of Files: the entries, not their contents.
import { isObject, parseJson } from '../records/common.ts'
import { DOC_TYPES, type DocType } from '../records/document.ts'
import type { FileEntry } from '../records/file.ts'

export const FILE_DRAG_TYPE = 'application/x-zv-files'
const VERSION = 1
const SOURCES = ['files-view', 'drive-widget', 'files-panel'] as const
export type FileDragSource = (typeof SOURCES)[number]

export interface FileRef {
  entryId: string
  kind: FileEntry['kind']
  name: string
  mimeType?: string
  ext?: string
  sizeBytes?: number
  docId?: string
  docType?: DocType
  widgetKind?: string
  orgId?: string
}
export interface FileDragPayload {
  source: FileDragSource
  refs: FileRef[]
}

export function fileRefOf(entry: FileEntry): FileRef {
  const { id: entryId, kind, name, orgId } = entry
  const ref = { entryId, kind, name, ...(orgId && { orgId }) }
  if (entry.kind === 'folder') return ref
  if (entry.kind === 'doc') return { ...ref, docId: entry.docId, docType: entry.docType, widgetKind: entry.widgetKind }
  return { ...ref, mimeType: entry.mimeType ?? undefined, ext: entry.ext, sizeBytes: entry.sizeBytes }
}

export const writeFileDragPayload = (payload: FileDragPayload): string => JSON.stringify({ v: VERSION, ...payload })

/** `reason` is for the user; without one there is nothing to say. */
export function parseFileDragPayload(text: string): { ok: true; payload: FileDragPayload } | { ok: false; reason: string | null } {
  const value = text ? parseJson(text) : null
  if (!isObject(value) || typeof value.v !== 'number') return { ok: false, reason: null }
  if (value.v !== VERSION) {
    return {
      ok: false,
      reason: value.v > VERSION ? 'These files were dragged from a newer version of OmbrixDesk. Update this one first.' : null,
    }
  }
  const refs = (Array.isArray(value.refs) ? value.refs : []).flatMap(readRef)
  const source = SOURCES.find((one) => one === value.source) ?? 'files-panel'
  return refs.length ? { ok: true, payload: { source, refs } } : { ok: false, reason: null }
}

function readRef(value: unknown): FileRef[] {
  if (!isObject(value)) return []
  const { entryId, kind, name, sizeBytes, docType } = value
  if (typeof entryId !== 'string' || !entryId || (kind !== 'file' && kind !== 'folder' && kind !== 'doc')) return []
  const ref: FileRef = { entryId, kind, name: typeof name === 'string' ? name : '' }
  for (const key of ['mimeType', 'ext', 'docId', 'widgetKind', 'orgId'] as const) if (typeof value[key] === 'string') ref[key] = value[key]
  if (typeof sizeBytes === 'number') ref.sizeBytes = sizeBytes
  if (DOC_TYPES.includes(docType as DocType)) ref.docType = docType as DocType
  return [ref]
}
