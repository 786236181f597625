// What the content of a work widget names: tables, documents and stored files that are kept elsewhere. Whoever copies a widget, sends it
// away or empties a trash asks here, so that nothing it shows is shared by mistake or left behind.
import { FIGURE_KINDS, tablesOfFigures } from '../charts/shownFigures.ts'
import { isObject, parseJson } from '../records/common.ts'
import type { Cells, TableColumn } from '../records/table.ts'

export const DOCUMENT_KINDS: ReadonlySet<string> = new Set(['doc', 'sheet', 'slides', 'map', 'design', 'draw'])
export const FILE_KINDS: ReadonlySet<string> = new Set(['file', 'image', 'video', 'pdf', 'audio'])

/** The stored file that the content of one of `FILE_KINDS` names. */
export function fileIdFromContent(content: string): string | null {
  const text = content.trim()
  if (!text || /^(?:data:|https?:\/\/)/i.test(text)) return null
  if (text.startsWith('zv-file://')) return text.slice('zv-file://'.length).split(/[?#]/)[0] || null
  if (!text.startsWith('{')) return text
  const { fileId } = fieldsOf(text)
  return typeof fileId === 'string' && fileId ? fileId : null
}

function fieldsOf(content: string): Record<string, unknown> {
  const value = parseJson(content)
  return isObject(value) ? value : {}
}
const textsIn = (value: unknown): string[] => [value].flat().filter((one): one is string => typeof one === 'string' && one !== '')

/** The pictures and other stored files inside a text, whatever its form. */
export const filesShownIn = (text: string): string[] => Array.from(text.matchAll(/zv-file:\/\/([\w-]+)/g), ([, id]) => id as string)

/** Every id in a text, whatever it names: for whoever would rather keep too much than lose something. */
export const everyIdIn = (text: string): string[] => text.match(/[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/g) ?? []

type Column = Pick<TableColumn, 'id' | 'type'>
/** Attachments of a row, and what its texts show. Columns that were deleted show nothing. */
export const filesInCells = (columns: readonly Column[], cells: Cells): string[] =>
  columns.flatMap(({ id, type }) => {
    const values = textsIn(cells[id])
    return type === 'attachment' ? values : values.flatMap(filesShownIn)
  })

/** What is edited in the widget but kept elsewhere: two widgets with the same one are the same thing twice. */
export function bodyKeptElsewhere(kind: string, content: string): { type: 'table' | 'document'; id: string } | null {
  const id = content.trim()
  if (!id) return null
  if (kind === 'table') return { type: 'table', id }
  return DOCUMENT_KINDS.has(kind) ? { type: 'document', id } : null
}

export interface ContentNames {
  tables: string[]
  documents: string[]
  files: string[]
}
type Read = (content: string) => Partial<ContentNames>

const oneFile: Read = (content) => ({ files: textsIn(fieldsOf(content).fileId) })
const READERS: Readonly<Record<string, Read>> = {
  gallery(content) {
    const value = parseJson(content)
    return { files: textsIn(isObject(value) ? value.fileIds : value) }
  },
  'image-gen': oneFile,
  'voice-recorder': oneFile,
  field(content) {
    const { def, value } = fieldsOf(content)
    if (!isObject(def)) return {}
    if (def.type === 'attachment') return { files: textsIn(value) }
    if (def.type === 'doc-ref') return { documents: textsIn(value) }
    return { tables: def.type === 'relation' && isObject(def.config) ? textsIn(def.config.tableId) : [] }
  },
}

function readNames(kind: string, content: string): Partial<ContentNames> {
  const body = bodyKeptElsewhere(kind, content)
  if (body) return body.type === 'table' ? { tables: [body.id] } : { documents: [body.id] }
  if (FIGURE_KINDS.has(kind)) return { tables: tablesOfFigures(kind, content) }
  if (FILE_KINDS.has(kind)) return { files: textsIn(fileIdFromContent(content)) }
  return (Object.hasOwn(READERS, kind) && READERS[kind]?.(content)) || {}
}

export function namesInContent(kind: string, content: string): ContentNames {
  const { tables = [], documents = [], files = [] } = readNames(kind, content)
  return { tables, documents, files: [...new Set([...files, ...filesShownIn(content)])] }
}

/** A shorter id may be an ordinary word of a text. */
const TOKEN = /[\w-]{12,}/g
/** The same content, a row or a document's body with the new ids of what was copied along. */
export const withOtherIds = (text: string, ids: ReadonlyMap<string, string>): string =>
  ids.get(text) ?? text.replace(TOKEN, (token) => ids.get(token) ?? token)
