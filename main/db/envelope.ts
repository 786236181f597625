// The file form of a work widget or office document: `.ombrix-<kind>`, one JSON object that any installation can read.

import { FIGURE_KINDS } from '../../shared/charts/shownFigures.ts'
import { importCustomWidgetContent } from '../../shared/customWidgets/content.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { Document } from '../../shared/records/document.ts'
import type { DocumentFileExport, WidgetFile, WidgetFileExport } from '../../shared/records/widgetFile.ts'
import { importTapBoardContent } from '../../shared/tapBoard/importDeck.ts'
import { filesInCells, filesShownIn, namesInContent, withOtherIds } from '../../shared/widgetContent/names.ts'
import {
  DOCUMENT_FILE_TYPES,
  docTypeForDocumentFileType,
  isWidgetFileKind,
  isWidgetFileName,
  kindForWidgetFileType,
  widgetFileTypeOf,
} from '../../shared/widgetFileTypes.ts'
import { addDocComment, listDocComments } from './comments.ts'
import { MAX_BODY_LENGTH } from './documentBodies.ts'
import { createDocument, getDocument } from './documents.ts'
import { packFiles, unpackFiles } from './envelopeFiles.ts'
import {
  exportTable,
  importTable,
  linksOfCells,
  linksOfDiagram,
  linksOfField,
  packLinked,
  readTable,
  readTables,
  renamed,
  unpackTables,
} from './envelopeTables.ts'
import { placeDocument } from './fileEntries.ts'
import { inTransaction } from './statements.ts'
import { getTable } from './tables.ts'
import { createWidgetFile, getWidgetFile } from './widgetFiles.ts'

export { isWidgetFileName }

const NOT_OURS = 'That is not a Ombrix file.'
const TOO_NEW = 'That file was made by a newer Ombrix than this one reads.'
const NO_SUCH_KIND = 'This version of Ombrix does not support that kind of work widget.'
const BAD_TABLE = 'The table in that file could not be read.'
const BAD_BODY = 'The document in that file could not be read.'
const TOO_LARGE = 'That file is too large to open here.'
const SPARE = 1024
const MOST_COMMENTS = 10_000

type Refused = { error: string }
const text = (value: unknown) => (typeof value === 'string' ? value : '')

/** What every envelope has, or why it is none. */
function readEnvelope(source: string): { type: string; fields: Record<string, unknown> } | Refused {
  if (source.length > MAX_BODY_LENGTH) return { error: TOO_LARGE }
  const fields = parseJson(source.replace(/^\ufeff/, ''))
  if (!isObject(fields)) return { error: NOT_OURS }
  const type = text(fields.type)
  const isWidget = /^ombrix\.widget\./.test(type)
  if (!isWidget && !docTypeForDocumentFileType(type)) return { error: NOT_OURS }
  if (fields.version !== 1) return { error: TOO_NEW }
  return { type, fields }
}

export function parseWidgetFileExport(source: string): WidgetFileExport | Refused {
  const envelope = readEnvelope(source)
  if ('error' in envelope) return envelope
  const { type, fields } = envelope
  const kind = kindForWidgetFileType(type)
  if (!kind || kind !== fields.kind || !isWidgetFileKind(kind)) return { error: NO_SUCH_KIND }
  const widget: WidgetFileExport = {
    type,
    version: 1,
    title: text(fields.title),
    kind,
    content: text(fields.content),
    color: typeof fields.color === 'string' ? fields.color : null,
    ...(Array.isArray(fields.files) && { files: fields.files }),
    exportedAt: text(fields.exportedAt),
  }
  const tables = readTables(fields.tables)
  if (kind !== 'table') return { ...widget, tables }
  const table = readTable(fields.table)
  return table ? { ...widget, table, tables } : { error: BAD_TABLE }
}

/** Whoever made the file decides nothing about this computer. */
function contentFromOthers(kind: string, content: string): string {
  if (kind === 'streamdeck') return importTapBoardContent(content)
  return kind === 'custom' ? importCustomWidgetContent(content) : content
}

/** `ids`: the new ones of what came with it. */
export function importWidgetFile(file: WidgetFileExport, parentId: string | null, ids = new Map<string, string>()): WidgetFile {
  const { kind, title, color, table, tables = [] } = file
  return inTransaction(() => {
    unpackTables(tables, parentId, ids)
    const content = table ? importTable(table, title, ids) : contentFromOthers(kind, withOtherIds(file.content, ids))
    return createWidgetFile({ kind, title: title || file.table?.title, content, color, parentId })
  })
}

export type OmbrixFileImport =
  { ok: true; kind: 'document'; document: Document } | { ok: true; kind: 'widget'; file: WidgetFile } | { ok: false; error: string }

/** Brings a widget or document in under new ids; nothing that exists is overwritten. */
export async function importOmbrixFileText(source: string, parentId: string | null): Promise<OmbrixFileImport> {
  const envelope = readEnvelope(source)
  if ('error' in envelope) return { ok: false, error: envelope.error }
  const docType = docTypeForDocumentFileType(envelope.type)
  if (!docType) {
    const widget = parseWidgetFileExport(source)
    if ('error' in widget) return { ok: false, error: widget.error }
    return { ok: true, kind: 'widget', file: importWidgetFile(widget, parentId, await unpackFiles(widget.files, parentId)) }
  }
  const { title, body, comments, tables, files } = envelope.fields
  if (!isObject(body)) return { ok: false, error: BAD_BODY }
  const ids = await unpackFiles(files, parentId)
  const document = inTransaction(() => {
    unpackTables(readTables(tables), parentId, ids)
    const created = createDocument({ docType, title: text(title), body: renamed(body, ids) })
    placeDocument(created.id, parentId)
    if (Array.isArray(comments)) importComments(comments.filter(isObject), created.id)
    return created
  })
  return { ok: true, kind: 'document', document }
}

function importComments(comments: readonly Record<string, unknown>[], docId: string): void {
  const ids = new Map<unknown, string>()
  for (const { id, parentId, anchorId, anchor, author, body, resolved, createdAt } of comments.slice(0, MOST_COMMENTS)) {
    const own = addDocComment({
      docId,
      parentId: ids.get(parentId) ?? null,
      anchorId: text(anchorId) || null,
      anchor: text(anchor) || null,
      author: text(author),
      body: text(body),
      resolved: resolved === true,
      ...(typeof createdAt === 'number' && Number.isFinite(createdAt) && { createdAt }),
    })
    ids.set(id, own.id)
  }
}

export function exportWidgetFile(id: string): WidgetFileExport | null {
  const file = getWidgetFile(id)
  const type = file && widgetFileTypeOf(file.kind)
  if (!file || !type) return null
  const { title, kind, content, color } = file
  const table = kind === 'table' ? exportTable(content, getTable(content), title) : null
  const measured = FIGURE_KINDS.has(kind) ? namesInContent(kind, content).tables.flatMap((one) => getTable(one) ?? []) : []
  const shown = measured.map((one) => ({ id: one.id, ...exportTable(one.id, one) }))
  const links = [...shown, ...(table ? [table] : [])].flatMap(({ columns, rows }) => linksOfCells(columns, rows))
  const linked = packLinked([...links, ...linksOfField(kind, content)])
  const tables = [...shown, ...linked.filter(({ id }) => !shown.some((one) => one.id === id))]
  return {
    type: type.typeId,
    version: 1,
    title,
    kind,
    content,
    color,
    ...(table && { table }),
    ...(tables.length && { tables }),
    exportedAt: new Date().toISOString(),
  }
}

export function exportDocumentFile(id: string): DocumentFileExport | null {
  const document = getDocument(id)
  const type = document && DOCUMENT_FILE_TYPES.get(document.docType)
  if (!document || !type) return null
  const { title, body } = document
  const tables = document.docType === 'map' ? packLinked(linksOfDiagram(body)) : []
  const comments = listDocComments(id).map(({ docId: _, ...comment }) => comment)
  return {
    type: type.typeId,
    version: 1,
    title,
    body,
    ...(comments.length && { comments }),
    ...(tables.length && { tables }),
    exportedAt: new Date().toISOString(),
  }
}

function filesNamedIn(envelope: WidgetFileExport | DocumentFileExport): string[] {
  const own = 'table' in envelope && envelope.table ? [envelope.table] : []
  const inTables = [...own, ...(envelope.tables ?? [])].flatMap(({ columns, rows }) => rows.flatMap((row) => filesInCells(columns, row)))
  const inContent = 'body' in envelope ? filesShownIn(JSON.stringify(envelope.body)) : namesInContent(envelope.kind, envelope.content).files
  return [...inContent, ...inTables]
}

/** A widget file or document as a file, with the stored files that it names: a name that every system takes, and its text. */
export async function exportOmbrixFile(id: string): Promise<{ name: string; text: string; leftOut: string[] } | null> {
  const envelope = exportWidgetFile(id) ?? exportDocumentFile(id)
  if (!envelope) return null
  const written = JSON.stringify(envelope, null, 2)
  // A longer one could not be read back.
  const { files, leftOut } = await packFiles(filesNamedIn(envelope), MAX_BODY_LENGTH - Buffer.byteLength(written) - SPARE)
  const type =
    'kind' in envelope ? widgetFileTypeOf(envelope.kind) : DOCUMENT_FILE_TYPES.get(docTypeForDocumentFileType(envelope.type) ?? '')
  const name = fileNameOf(envelope.title) || fileNameOf(type?.label ?? '')
  const text = files.length ? JSON.stringify({ ...envelope, files }, null, 2) : written
  return { name: `${name}${type?.ext ?? ''}`, text, leftOut }
}

function fileNameOf(title: string): string {
  return Array.from(title, (sign) => (/[\\/:*?"<>|]/.test(sign) || sign < ' ' ? ' ' : sign))
    .join('')
    .replace(/\s+/g, ' ')
    .replace(/^[\s.]+|[\s.]+$/g, '')
    .slice(0, 100)
    .trim()
}
