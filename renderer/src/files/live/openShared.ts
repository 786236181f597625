// Opens what lies in a shared live folder: files with the user's programs, documents as copies of one's own.
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import type { SharedFolderEntry } from './manifest.ts'
import { downloadLiveFile } from './service.ts'

/** Which stored file or document holds what was opened before. */
function remembered(key: string) {
  const known = readStored(key)
  const ids = isObject(known) ? known : {}
  return {
    get: (id: string): string | null => (typeof ids[id] === 'string' ? ids[id] : null),
    set: (id: string, local: string) => writeStored(key, { ...ids, [id]: local }),
  }
}

/** Null when it was opened, else a sentence for the user. */
export async function openSharedFolderFile(token: string, liveId: string, entry: SharedFolderEntry): Promise<string | null> {
  const { blobId, name } = entry
  if (!blobId) return 'This file was never uploaded, so it can’t be opened.'
  const downloaded = remembered('zv.liveFolders.files')
  let id = downloaded.get(blobId)
  if (!id || !(await api.files.get(id))) {
    const buffer = await downloadLiveFile(token, liveId, blobId)
    if (!buffer) return 'Could not download this file from the server.'
    const mimeType = entry.mimeType || 'application/octet-stream'
    id = (await api.files.ingestBuffer({ buffer, originalName: name || 'file', mimeType, parentId: null })).id
    downloaded.set(blobId, id)
  }
  const answer = await api.files.open(id)
  return answer.ok ? null : answer.error
}

/** The id of the document that was made of it once. */
export async function openLiveFolderDoc({ id, kind, docType, docBody, name }: SharedFolderEntry): Promise<string | null> {
  if (kind !== 'doc' || !docType || docType === 'widget' || docBody === undefined) return null
  const copies = remembered('zv.liveFolders.documents')
  const known = copies.get(id)
  if (known && (await api.documents.get(known))) return known
  const document = await api.documents.create({ docType, title: name, body: docBody })
  copies.set(id, document.id)
  return document.id
}
