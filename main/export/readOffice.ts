// A file of another office program on its way into a document: a stored one, one of the computer, or one that was dropped.
import { basename } from 'node:path'
import type { FileComment, OfficeRead, OfficeSource } from '../../bridge/families/office.ts'
import { type OfficeDocType, officeDocType } from '../../shared/officeFiles.ts'
import type { SheetBody } from '../../shared/sheets/body.ts'
import type { SlideDeck } from '../../shared/slides/types.ts'
import { normalizePageSetup } from '../../shared/writing/pageSetup.ts'
import { fileBlobs, getFile } from '../db/files.ts'
import { askForOffice } from './officeProcess.ts'
import { messageOf } from './saveFile.ts'

interface ReadWord {
  html: string
  page?: unknown
  notKept?: string
  comments?: FileComment[]
}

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

async function read(docType: OfficeDocType, { name, file }: Found): Promise<OfficeRead> {
  const about = { ok: true as const, fileName: name }
  if (docType === 'doc') {
    const { page, ...text } = await askForOffice<ReadWord>('document', { kind: 'word-read', file, takesComments: true })
    return { ...about, docType, ...text, ...(page !== undefined && { page: normalizePageSetup(page) }) }
  }
  if (docType === 'sheet') {
    return {
      ...about,
      docType,
      ...(await askForOffice<{ body: SheetBody; notKept?: string }>('workbook', { kind: 'workbook-read', file, name })),
    }
  }
  const deck = await askForOffice<{ body: SlideDeck; skippedShapes: number; notKept?: string }>('deck', { kind: 'slides-read', file })
  return { ...about, docType, ...deck }
}

export async function readOfficeFile(source: OfficeSource): Promise<OfficeRead> {
  const found = find(source)
  if (typeof found === 'string') return { ok: false, error: found }
  const docType = officeDocType(found.name)
  if (!docType) return { ok: false, error: `No editor here reads files such as “${found.name}”.` }
  try {
    return await read(docType, found)
  } catch (fault) {
    return { ok: false, error: `“${found.name}” could not be read: ${messageOf(fault)}` }
  }
}
