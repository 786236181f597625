// A file as the draft of a widget: rows become a table, text a page or a note.
import { decodeText, isNoText } from '../../../shared/decodeText.ts'
import { type Grid, guessColumn } from '../../../shared/grids.ts'
import { isObject } from '../../../shared/records/common.ts'
import type { TableColumn } from '../../../shared/records/table.ts'
import { readGrid } from '../workbook/readGrid.ts'
import { textToDocBody } from './textToDocBody.ts'

/** Rows hold texts by column label. For pages the content is the body's JSON, else the text itself. */
export type Draft =
  | ({ kind: 'table'; schema: { columns: TableColumn[] } } & Omit<Grid, 'headers'>)
  | { kind: 'text'; targetKind: string; content: string }
  | { kind: 'page-from-json'; content: string }
  | { ok: false; error: string; reason: 'read' | 'parse' }

/** A page or card of more is no text that anybody reads there. */
const MOST_TEXT = 16 * 1024 * 1024

const fail = (reason: 'read' | 'parse', error: string): Draft => ({ ok: false, error, reason })

/** `extension`: as the file is named, in small letters. */
export function readDraft(bytes: Uint8Array, extension: string, targetKind: string): Draft {
  if (/^\.xlsx?$/.test(extension)) return readTable(bytes, extension, 'The spreadsheet appears to be empty.')
  if (extension === '.csv') return readTable(bytes, extension, 'CSV file appears to be empty.')
  if (bytes.byteLength > MOST_TEXT) return fail('read', "Couldn't read file: It is larger than 16 MB.")
  const text = decodeText(bytes)
  if (extension === '.json') return readJson(bytes, text)
  if (isNoText(text)) return fail('read', 'The file holds no text, whatever its name says.')
  const content = targetKind === 'page' ? JSON.stringify(textToDocBody(text, extension !== '.txt')) : text
  return { kind: 'text', targetKind, content }
}

function readTable(bytes: Uint8Array, extension: string, whenEmpty: string): Draft {
  const read = readGrid(bytes, extension)
  if (!read.ok) return fail('parse', read.error)
  return read.grid.headers.length ? tableOf(read.grid) : fail('parse', whenEmpty)
}

function tableOf(grid: Grid): Draft {
  const made = Date.now().toString(36)
  const columns = grid.headers.map((label, index): TableColumn => {
    const { type, config = {} } = guessColumn(grid.rows.map((row) => row[label] ?? ''))
    return { id: `c-${made}-${index}`, type, label, config }
  })
  const rows = grid.rows.filter((row) => grid.headers.some((header) => row[header]?.trim()))
  const { headers, ...read } = grid
  return { kind: 'table', schema: { columns }, ...read, rows }
}

const MOST_NESTED = 1000
/** Whatever writes it out again would break off. */
function isTooDeep(json: string): boolean {
  let depth = 0
  let isText = false
  for (let at = 0; at < json.length && depth <= MOST_NESTED; at++) {
    const sign = json[at]
    if (sign === '"') isText = !isText
    else if (isText && sign === '\\') at++
    else if (!isText && (sign === '[' || sign === '{')) depth++
    else if (!isText && (sign === ']' || sign === '}')) depth--
  }
  return depth > MOST_NESTED
}

function readJson(bytes: Uint8Array, text: string): Draft {
  if (isTooDeep(text)) return fail('parse', 'That file is nested too deeply to be shown.')
  let value: unknown
  try {
    value = JSON.parse(text.replace(/^\ufeff/, ''))
  } catch {
    return fail('parse', 'That file is not valid JSON.')
  }
  if (Array.isArray(value) && value.length && value.every(isObject)) return readTable(bytes, '.json', 'No objects found in the JSON array.')
  const isPage = isObject(value) && value.type === 'doc' && Array.isArray(value.content)
  const code = { type: 'codeBlock', content: [{ type: 'text', text: JSON.stringify(value, null, 2) }] }
  return { kind: 'page-from-json', content: JSON.stringify(isPage ? value : { type: 'doc', content: [code] }) }
}
