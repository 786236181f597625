// Turns a file into the draft of a table or page. Nothing is stored here: the desk makes its widget from the draft.
import { basename, extname } from 'node:path'
import type { ImportFailure, ImportResult } from '../../bridge/families/fileImport.ts'
import { decodeText } from '../../shared/decodeText.ts'
import { isObject } from '../../shared/records/common.ts'
import { gridToTableDraft, parseGridFromFile } from '../db/gridImport.ts'
import { readWithin } from '../files/readTextFile.ts'
import { textToDocBody } from './textToDocBody.ts'

export const IMPORTABLE = ['txt', 'md', 'markdown', 'csv', 'json', 'xls', 'xlsx'] as const

/** A page or card of more is no text that anybody reads there. Tables come from files of any length, in a process of their own. */
const MOST_TEXT = 16 * 1024 * 1024

const fail = (reason: ImportFailure['reason'], error: string): ImportFailure => ({ ok: false, error, reason })

export async function importFile(path: string, preferredTextKind = 'page'): Promise<ImportResult> {
  const ext = extname(path).slice(1).toLowerCase()
  const title = basename(path, extname(path))
  if (ext === 'doc' || ext === 'docx')
    return fail(
      'docx_not_supported',
      'Word (.doc / .docx) import is coming soon. For now, save the file as .md or .txt and import that instead.',
    )
  if (!IMPORTABLE.some((known) => known === ext)) return fail('unsupported', `Unsupported file type. Supported: ${IMPORTABLE.join(', ')}.`)
  if (ext === 'xls' || ext === 'xlsx') return importGrid(path, title, 'The spreadsheet appears to be empty.')
  if (ext === 'csv') return importGrid(path, title, 'CSV file appears to be empty.')

  let text: string
  try {
    text = decodeText(await readWithin(path, MOST_TEXT))
  } catch (error) {
    return fail('read', `Couldn't read file: ${error instanceof Error ? error.message : String(error)}`)
  }
  if (ext === 'json') return importJson(path, title, text)
  const content = preferredTextKind === 'page' ? JSON.stringify(textToDocBody(text, ext !== 'txt')) : text
  return { kind: 'text', targetKind: preferredTextKind, title, content, sourcePath: path }
}

async function importGrid(path: string, title: string, whenEmpty: string): Promise<ImportResult> {
  const read = await parseGridFromFile(path)
  if (!read.ok) return fail('parse', read.error)
  return read.grid.headers.length ? gridToTableDraft(read.grid, title, path) : fail('parse', whenEmpty)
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

function importJson(path: string, title: string, text: string): Promise<ImportResult> | ImportResult {
  if (isTooDeep(text)) return fail('parse', 'That file is nested too deeply to be shown.')
  let value: unknown
  try {
    value = JSON.parse(text.replace(/^\ufeff/, ''))
  } catch {
    return fail('parse', 'That file is not valid JSON.')
  }
  if (Array.isArray(value) && value.length && value.every(isObject)) return importGrid(path, title, 'No objects found in the JSON array.')
  const isPage = isObject(value) && value.type === 'doc' && Array.isArray(value.content)
  const code = { type: 'codeBlock', content: [{ type: 'text', text: JSON.stringify(value, null, 2) }] }
  return {
    kind: 'page-from-json',
    title,
    content: JSON.stringify(isPage ? value : { type: 'doc', content: [code] }),
    sourcePath: path,
  }
}
