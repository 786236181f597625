// The file form of a work widget or office document: `.ombrix-<kind>`, one JSON object that any installation can read.
import { importCustomWidgetContent } from '../../shared/customWidgets/content.ts'
import { isFieldType } from '../../shared/fieldTypes.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { Document } from '../../shared/records/document.ts'
import type { Cells, Table, TableColumn } from '../../shared/records/table.ts'
import type { DocumentFileExport, ExportedTable, WidgetFile, WidgetFileExport } from '../../shared/records/widgetFile.ts'
import { columnFromOthers } from '../../shared/sharing/columnsFromOthers.ts'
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
import { MAX_BODY_LENGTH } from './documentBodies.ts'
import { createDocument, getDocument } from './documents.ts'
import { packFiles, unpackFiles } from './envelopeFiles.ts'
import { placeDocument } from './fileEntries.ts'
import { inTransaction } from './statements.ts'
import { createRows, createTable, getTable, listRows } from './tables.ts'
import { createWidgetFile, getWidgetFile } from './widgetFiles.ts'

export { isWidgetFileName }

const NOT_OURS = 'That is not a Ombrix file.'
const TOO_NEW = 'That file was made by a newer Ombrix than this one reads.'
const NO_SUCH_KIND = 'This version of Ombrix does not support that kind of work widget.'
const BAD_TABLE = 'The table in that file could not be read.'
const BAD_BODY = 'The document in that file could not be read.'
const TOO_LARGE = 'That file is too large to open here.'
const MAX_COLUMNS = 2_000
const MAX_ROWS = 100_000
const MAX_TABLES = 200
const SPARE = 1024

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
  if (kind !== 'table') return { ...widget, tables: readMeasuredTables(fields.tables) }
  const table = readTable(fields.table)
  return table ? { ...widget, table } : { error: BAD_TABLE }
}

/** Refuses names that would reach into an object's own workings. */
const isPlainKey = (key: unknown): key is string =>
  typeof key === 'string' && key !== '' && key.length <= 200 && !['__proto__', 'constructor', 'prototype'].includes(key)

function readTable(value: unknown): WidgetFileExport['table'] | null {
  if (!isObject(value) || !Array.isArray(value.columns) || !Array.isArray(value.rows)) return null
  if (value.columns.length > MAX_COLUMNS || value.rows.length > MAX_ROWS) return null
  const columns: TableColumn[] = []
  for (const column of value.columns) {
    if (!isObject(column) || !isPlainKey(column.id)) return null
    const { id, type, label } = column
    const { config } = columnFromOthers(column)
    columns.push({ id, label: text(label), type: isFieldType(type) ? type : 'text-short', config: isObject(config) ? config : {} })
  }
  const ids = new Set(columns.map((column) => column.id))
  const rows = value.rows as unknown[]
  const fits = (row: unknown): row is Cells => isObject(row) && Object.keys(row).every((key) => ids.has(key))
  return ids.size === columns.length && rows.every(fits) ? { title: text(value.title), columns, rows } : null
}

const readMeasuredTables = (value: unknown): NonNullable<WidgetFileExport['tables']> =>
  (Array.isArray(value) ? value.slice(0, MAX_TABLES) : []).flatMap((one) => {
    const table = readTable(one)
    return table && isObject(one) ? [{ ...table, id: text(one.id) }] : []
  })

/** Whoever made the file decides nothing about this computer. */
function contentFromOthers(kind: string, content: string): string {
  if (kind === 'streamdeck') return importTapBoardContent(content)
  return kind === 'custom' ? importCustomWidgetContent(content) : content
}

/** `ids`: the new ones of what came with it. */
export function importWidgetFile(file: WidgetFileExport, parentId: string | null, ids = new Map<string, string>()): WidgetFile {
  const { kind, title, color, tables = [] } = file
  return inTransaction(() => {
    for (const table of tables) {
      const measured = importTable(table, table.title, ids)
      ids.set(table.id, measured)
      // Its rows are to be seen and changed as well.
      createWidgetFile({ kind: 'table', title: table.title, content: measured, parentId })
    }
    const content = file.table ? importTable(file.table, title, ids) : contentFromOthers(kind, withOtherIds(file.content, ids))
    return createWidgetFile({ kind, title: title || file.table?.title, content, color, parentId })
  })
}

const renamed = <Value>(value: Value, ids: ReadonlyMap<string, string>): Value =>
  ids.size ? JSON.parse(withOtherIds(JSON.stringify(value), ids)) : value

function importTable(table: ExportedTable, title: string, ids: ReadonlyMap<string, string>): string {
  const { id } = createTable({ taskId: null, title: title || table.title || undefined, schema: { columns: table.columns } })
  createRows(
    id,
    table.rows.map((cells) => ({ cells: renamed(cells, ids) })),
  )
  return id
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
  const { title, body, files } = envelope.fields
  if (!isObject(body)) return { ok: false, error: BAD_BODY }
  const ids = await unpackFiles(files, parentId)
  const document = inTransaction(() => {
    const created = createDocument({ docType, title: text(title), body: renamed(body, ids) })
    placeDocument(created.id, parentId)
    return created
  })
  return { ok: true, kind: 'document', document }
}

export function exportWidgetFile(id: string): WidgetFileExport | null {
  const file = getWidgetFile(id)
  const type = file && widgetFileTypeOf(file.kind)
  if (!file || !type) return null
  const { title, kind, content, color } = file
  const measured = kind === 'table' ? [] : namesInContent(kind, content).tables.flatMap((one) => getTable(one) ?? [])
  return {
    type: type.typeId,
    version: 1,
    title,
    kind,
    content,
    color,
    ...(kind === 'table' && { table: exportTable(content, getTable(content), title) }),
    ...(measured.length && { tables: measured.map((table) => ({ id: table.id, ...exportTable(table.id, table) })) }),
    exportedAt: new Date().toISOString(),
  }
}

function exportTable(id: string, table: Table | null, title = ''): ExportedTable {
  const columns = table?.schema.columns ?? []
  const ids = new Set(columns.map((column) => column.id))
  // Cells of deleted columns stay in the rows; a file holds only what its columns show.
  const rows = listRows(id).map((row) => Object.fromEntries(Object.entries(row.cells).filter(([key]) => ids.has(key))))
  return { title: table?.title ?? title, columns, rows }
}

export function exportDocumentFile(id: string): DocumentFileExport | null {
  const document = getDocument(id)
  const type = document && DOCUMENT_FILE_TYPES.get(document.docType)
  if (!document || !type) return null
  return { type: type.typeId, version: 1, title: document.title, body: document.body, exportedAt: new Date().toISOString() }
}

function filesNamedIn(envelope: WidgetFileExport | DocumentFileExport): string[] {
  if ('body' in envelope) return filesShownIn(JSON.stringify(envelope.body))
  const { kind, content, table, tables = [] } = envelope
  const inTables = [...(table ? [table] : []), ...tables].flatMap(({ columns, rows }) => rows.flatMap((row) => filesInCells(columns, row)))
  return [...namesInContent(kind, content).files, ...inTables]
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
