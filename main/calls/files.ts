import type { files } from '../../bridge/families/files.ts'
import { suggestTagsForEntry } from '../ai/features/fileTags.ts'
import { deleteFile, getFile, ingestFromBuffer, readFileBytes } from '../db/files.ts'
import { readStoredSheet } from '../export/workbook/readStored.ts'
import { ingestFromPath, openExternalUrl, openLocalFile, pickAndIngestFile } from '../files/ingest.ts'
import { thumbnailForFile } from '../files/thumbnails.ts'
import { ingestImageFromUrl } from '../files/webPictures.ts'
import { extractFileText, withPdfRenderer } from '../knowledge/files/index.ts'
import { arrivalOf, shareOnDesk } from '../sync/sharedFiles.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof files> = {
  ingestBuffer({ buffer, originalName, mimeType, parentId }) {
    const bytes = toBytes(buffer)
    if (!bytes) throw new Error('That file could not be read.')
    return ingestFromBuffer({ buffer: bytes, originalName: String(originalName || 'file'), mimeType, parentId })
  },
  ingestPath: (path) => ingestFromPath(path),
  pickAndIngest: pickAndIngestFile,
  open: openLocalFile,
  openExternal: openExternalUrl,
  thumbnail: (id, options) => thumbnailForFile(id, options),
  async pdfPages(id) {
    const path = pdfPath(id)
    return path ? withPdfRenderer((pdf) => pdf.pages(path)) : []
  },
  async pdfWords(id) {
    const path = pdfPath(id)
    return path ? withPdfRenderer((pdf) => pdf.words(path)) : []
  },
  async pdfPage(id, page, edge) {
    const path = pdfPath(id)
    if (!path || !Number.isInteger(page)) return null
    const [png] = await withPdfRenderer((pdf) => pdf.draw(path, { pages: [page], edge: Math.min(LARGEST_PAGE, Math.max(64, edge)) }))
    return png ?? null
  },
  ingestUrl: (address, parentId) => ingestImageFromUrl(address, { parentId: parentId ?? null }),
  get: getFile,
  arrival: arrivalOf,
  shareOnDesk,
  suggestTags: suggestTagsForEntry,
  extractText: extractFileText,
  readSheet: readStoredSheet,
  delete: deleteFile,
  async read(id) {
    const file = await readFileBytes(id)
    return file && { mimeType: file.mimeType, buffer: file.bytes }
  },
}

const LARGEST_PAGE = 4096
function pdfPath(id: string): string | null {
  const file = getFile(id)
  return file?.ext === '.pdf' ? file.storedPath : null
}

function toBytes(value: unknown): Uint8Array | null {
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  return ArrayBuffer.isView(value) ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : null
}
