// Turns a file into the draft of a table or page. Nothing is stored here: the desk makes its widget from the draft.
import { basename, extname } from 'node:path'
import type { ImportFailure } from '../../bridge/families/fileImport.ts'
import type { ReadyJson } from '../../bridge/wire.ts'
import { readForPage } from '../export/officeProcess.ts'

export const IMPORTABLE = ['txt', 'md', 'markdown', 'csv', 'json', 'xls', 'xlsx'] as const

const fail = (reason: ImportFailure['reason'], error: string): ImportFailure => ({ ok: false, error, reason })

export async function importFile(path: string, targetKind = 'page'): Promise<ReadyJson | ImportFailure> {
  const name = extname(path).toLowerCase()
  if (name === '.doc' || name === '.docx')
    return fail('docx_not_supported', 'Word files open in OmbrixWrite: in a document, choose File › Import Word (.docx).')
  if (!IMPORTABLE.some((known) => name === `.${known}`)) {
    return fail('unsupported', `Unsupported file type. Supported: ${IMPORTABLE.join(', ')}.`)
  }
  try {
    return await readForPage(
      { kind: 'draft-read', file: path, name, targetKind },
      { title: basename(path, extname(path)), sourcePath: path },
    )
  } catch (error) {
    return fail('read', `Couldn't read file: ${error instanceof Error ? error.message : String(error)}`)
  }
}
