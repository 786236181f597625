import type { files } from '../../bridge/families/files.ts'
import { deleteFile, getFile, ingestFromBuffer, readFileBytes } from '../db/files.ts'
import { ingestFromPath, openExternalUrl, openLocalFile, pickAndIngestFile } from '../files/ingest.ts'
import { thumbnailForFile } from '../files/thumbnails.ts'
import { ingestImageFromUrl } from '../files/webPictures.ts'
import { extractFileText } from '../knowledge/files/index.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Omit<Handlers<typeof files>, 'readSheet' | 'suggestTags'> = {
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
  ingestUrl: (address, parentId) => ingestImageFromUrl(address, { parentId: parentId ?? null }),
  get: getFile,
  extractText: extractFileText,
  delete: deleteFile,
  async read(id) {
    const file = await readFileBytes(id)
    return file && { mimeType: file.mimeType, buffer: file.bytes }
  },
}

function toBytes(value: unknown): Uint8Array | null {
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  return ArrayBuffer.isView(value) ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : null
}
