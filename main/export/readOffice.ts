// A file of another office program on its way into a document: a stored one, one of the computer, or one that was dropped.
import { basename } from 'node:path'
import type { OfficeRead, OfficeSource } from '../../bridge/families/office.ts'
import type { ReadyJson } from '../../bridge/wire.ts'
import { explainUnread, officeDocType } from '../../shared/officeFiles.ts'
import { fileBlobs, getFile } from '../db/files.ts'
import { readForPage } from './officeProcess.ts'
import { messageOf } from './saveFile.ts'

const KINDS = { doc: 'word-read', sheet: 'workbook-read', slides: 'slides-read' } as const

interface Found {
  name: string
  /** Its place, or its bytes. */
  file: string | Uint8Array
}

function find(source: OfficeSource): Found | string {
  if ('bytes' in source) return { name: source.name, file: source.bytes }
  if ('path' in source) return { name: basename(source.path), file: source.path }
  const stored = getFile(source.fileId)
  if (!stored) return 'This file is not here any more.'
  if (!fileBlobs.exists(stored.id, stored.ext)) return `The contents of “${stored.originalName}” are not on this device yet.`
  return { name: stored.originalName, file: stored.storedPath }
}

export async function readOfficeFile(source: OfficeSource): Promise<OfficeRead | ReadyJson> {
  const found = find(source)
  if (typeof found === 'string') return { ok: false, error: found }
  const docType = officeDocType(found.name)
  if (!docType) return { ok: false, error: explainUnread(found.name) }
  const { file, name } = found
  try {
    const request = { kind: KINDS[docType], file, name, takesComments: true, region: source.region }
    return await readForPage(request, { ok: true, fileName: name, docType })
  } catch (fault) {
    return { ok: false, error: `“${found.name}” could not be read: ${messageOf(fault)}` }
  }
}
