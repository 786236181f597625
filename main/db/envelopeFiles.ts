// Stored files inside the file form of a work widget or document: pictures, recordings and attachments that its content names.
import { extname } from 'node:path'
import { isObject } from '../../shared/records/common.ts'
import type { ExportedFile } from '../../shared/records/widgetFile.ts'
import { FALLBACK_FILE_TYPE, safeBundledFileType } from '../../shared/sharing/bundledFileTypes.ts'
import { fileBlobs, getFile, ingestFromBuffer } from './files.ts'

const MOST_FILES = 1000
/** The form is written for people too: each field stands in a line. */
const INDENTS = 64

/** The small ones first, as far as there is room. `leftOut`: the names of the others. */
export async function packFiles(ids: readonly string[], room: number): Promise<{ files: ExportedFile[]; leftOut: string[] }> {
  const files: ExportedFile[] = []
  const leftOut: string[] = []
  let left = room
  const records = [...new Set(ids)].flatMap((id) => getFile(id) ?? [])
  for (const { id, ext, originalName: name, mimeType } of records.sort((a, b) => a.sizeBytes - b.sizeBytes)) {
    const bytes = files.length < MOST_FILES ? await fileBlobs.read(id, ext) : null
    const file = { id, name, mimeType: mimeType ?? FALLBACK_FILE_TYPE, data: bytes ? Buffer.from(bytes).toString('base64') : '' }
    const size = Buffer.byteLength(JSON.stringify(file)) + INDENTS
    if (bytes && size <= left) {
      files.push(file)
      left -= size
    } else leftOut.push(name)
  }
  return { files, leftOut }
}

/** Gives the new ids by the old ones. Whoever made the file has no say in what the system would run. */
export async function unpackFiles(given: unknown, parentId: string | null): Promise<Map<string, string>> {
  const ids = new Map<string, string>()
  for (const file of Array.isArray(given) ? given.slice(0, MOST_FILES) : []) {
    if (!isObject(file) || typeof file.id !== 'string' || typeof file.data !== 'string' || !file.data) continue
    const name = typeof file.name === 'string' ? file.name : ''
    const { ext, mimeType } = safeBundledFileType(extname(name), file.mimeType)
    const originalName = name.toLowerCase().endsWith(ext) ? name : name + ext
    try {
      const stored = await ingestFromBuffer({ buffer: Buffer.from(file.data, 'base64'), originalName, mimeType, parentId })
      ids.set(file.id, stored.id)
    } catch (error) {
      console.error('[widget-files] a file that came with a work widget could not be stored:', error)
    }
  }
  return ids
}
