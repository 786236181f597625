// Turns a folder of Files into one that several people see and sort. It is a copy of the tree: the folder here stays as it is.
import { type FileEntry, MAX_SYNCED_FILE_BYTES } from '../../../../shared/records/file.ts'
import { api } from '../../lib/api/index.ts'
import { isWidgetEntry } from '../store/kinds.ts'
import { FALLBACK_NAME, type SharedFolderEntry, type SharedFolderManifest } from './manifest.ts'
import { createLiveFolder, deleteLiveFolder, replaceLiveBody, uploadLiveFolderFile } from './service.ts'

export interface SharedFolder {
  liveId: string
  filesUploaded: number
  filesFailed: number
}

async function* below(folderId: string): AsyncGenerator<FileEntry> {
  for (const entry of await api.fileManager.list(folderId)) {
    yield entry
    if (entry.kind === 'folder') yield* below(entry.id)
  }
}

/** Null when nothing was shared. */
export async function shareFolderLive(folderId: string, name: string, token: string): Promise<SharedFolder | null> {
  const manifest: SharedFolderManifest = { version: 1, rootName: name || FALLBACK_NAME, entries: [] }
  const liveId = await createLiveFolder(token, manifest.rootName, JSON.stringify(manifest))
  if (!liveId) return null
  const shared: SharedFolder = { liveId, filesUploaded: 0, filesFailed: 0 }
  const upload = async (entry: FileEntry & { kind: 'file' }): Promise<Partial<SharedFolderEntry>> => {
    const { id, name, ext, sizeBytes } = entry
    const read = sizeBytes <= MAX_SYNCED_FILE_BYTES ? await api.files.read(id).catch(() => null) : null
    const mimeType = entry.mimeType ?? read?.mimeType ?? ''
    const blobId = read && (await uploadLiveFolderFile(token, liveId, { bytes: read.buffer, name, mime: mimeType, ext }))
    if (blobId) shared.filesUploaded++
    else shared.filesFailed++
    return { ...(blobId && { blobId }), mimeType, ext, sizeBytes }
  }
  const describe = async (entry: FileEntry): Promise<Partial<SharedFolderEntry>> => {
    if (entry.kind === 'folder') return {}
    if (entry.kind === 'file') return upload(entry)
    const document = await api.documents.get(entry.docId)
    return { docType: entry.docType, ...(document && { docBody: document.body }) }
  }
  try {
    for await (const entry of below(folderId)) {
      if (isWidgetEntry(entry)) continue
      const { id, kind, name: entryName } = entry
      const parentId = entry.parentId === folderId ? null : entry.parentId
      manifest.entries.push({ id, parentId, kind, name: entryName, ...(await describe(entry)) })
    }
    const body = JSON.stringify(manifest)
    if ((await replaceLiveBody(token, liveId, body)) || (await replaceLiveBody(token, liveId, body))) return shared
  } catch (error) {
    console.error('[files] a folder could not be shared:', error)
  }
  // Members would see an empty folder.
  await deleteLiveFolder(token, liveId)
  return null
}
