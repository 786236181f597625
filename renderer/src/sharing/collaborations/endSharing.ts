// Takes a shared document or folder back: it stays as its owner sees it now, as a private one, and nobody else can open it.
import type { DocType } from '../../../../shared/records/document.ts'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { childrenOf, downloadLiveFile, type SharedFolderManifest } from '../../files/index.ts'
import { api } from '../../lib/api/index.ts'
import { documentOfLive, noteLiveTwin } from '../../lib/documents/liveTwins.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { deleteLiveDocument, type LiveDocument } from '../../liveDocuments/index.ts'

/** The private document with what the shared one says now. */
async function keepCopy({ id, docType, title }: LiveDocMeta, live: LiveDocument): Promise<string> {
  const body = await live.stored()
  const own = documentOfLive(id)
  const stored = own ? await api.documents.get(own) : null
  if (!own || !stored) return (await api.documents.create({ docType: docType as DocType, title, body })).id
  const kept = await api.documents.updateBody(own, body, stored.bodyRev)
  if (!kept.ok) throw new Error(`The document is being written to: ${kept.reason}`)
  return own
}

/** The id of a folder of Files with all that stands in the shared one. */
async function keepFolder(token: string, liveId: string, manifest: SharedFolderManifest): Promise<string> {
  const fill = async (parentId: string, above: string | null) => {
    for (const { id, kind, name, docType, docBody, blobId, mimeType } of childrenOf(manifest, above)) {
      if (kind === 'folder') await fill((await api.fileManager.createFolder(parentId, name)).id, id)
      if (kind === 'doc' && docType && docBody !== undefined)
        await api.fileManager.fileDocument((await api.documents.create({ docType, title: name, body: docBody })).id, parentId)
      // Without it, the bytes never came.
      if (kind !== 'file' || !blobId) continue
      const buffer = await downloadLiveFile(token, liveId, blobId)
      if (!buffer) throw new Error(`“${name}” could not be fetched.`)
      await api.files.ingestBuffer({ buffer, originalName: name || 'file', mimeType, parentId })
    }
  }
  const { id } = await api.fileManager.createFolder(null, manifest.rootName)
  try {
    await fill(id, null)
    return id
  } catch (error) {
    await api.fileManager.delete(id)
    throw error
  }
}

/** `keep` gives the way to what stays. */
async function end({ id, title }: LiveDocMeta, body: string, keep: (token: string) => Promise<() => void>): Promise<void> {
  const agreed = await askToConfirm({
    title: `End sharing “${title || 'Untitled'}”?`,
    body,
    confirmLabel: 'End sharing',
    danger: true,
  })
  const { sessionToken } = useAccountStore.getState()
  if (!agreed || !sessionToken) return
  try {
    const open = await keep(sessionToken)
    if (!(await deleteLiveDocument(sessionToken, id))) throw new Error('the service did not agree')
    open()
  } catch (error) {
    console.error('[sharing] still shared:', error)
    showNotice({ text: 'It is still shared: sharing could not be ended. Please try again.', icon: 'error' }, 8000)
  }
}

export const endSharing = (meta: LiveDocMeta, live: LiveDocument): Promise<void> =>
  end(meta, 'It stays in your documents as it is now. The others can no longer open it, and its comments go.', async () => {
    const own = await keepCopy(meta, live)
    return () => {
      noteLiveTwin(own, null)
      useViewStore.getState().goDocument(own)
    }
  })
export const endFolderSharing = (meta: LiveDocMeta, manifest: SharedFolderManifest): Promise<void> =>
  end(meta, 'Everything in it stays in your Files as it is now. The others can no longer open it.', async (token) => {
    const folderId = await keepFolder(token, meta.id, manifest)
    return () => useViewStore.getState().goFiles({ folderId })
  })
