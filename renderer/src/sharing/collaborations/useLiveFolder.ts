// An open live folder: its entries as everybody sees them, and what can be done with them.
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { newId } from '../../../../shared/newId.ts'
import { MAX_SYNCED_FILE_BYTES } from '../../../../shared/records/file.ts'
import {
  idsUnder,
  parseSharedFolderManifest,
  type SharedFolderEntry,
  type SharedFolderManifest,
  uploadLiveFolderFile,
} from '../../files/index.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { SavePause } from '../../lib/savePause.ts'
import {
  emitFolderEntryCreate,
  emitFolderEntryDelete,
  emitFolderEntryName,
  emitLiveFolderClose,
  emitLiveFolderOpen,
} from '../../lib/storeKit/syncEmitter.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { saveLiveBody, useDocCollabStore } from '../../liveDocuments/index.ts'
import { onFolderEdits } from '../../sync/index.ts'
import { useLiveFolderEntriesStore } from './liveFolderEntries.ts'

/** It goes over the net. */
const SENDING = { pause: 800, longest: 3000 }
const FALLBACK_NAME = 'Shared folder'
const entryId = () => `lf-${Date.now().toString(36)}-${newId().replaceAll('-', '').slice(0, 5)}`

/** As it is now, with what the others did meanwhile: an older one would take their work back. */
function presentManifest(folderId: string): SharedFolderManifest | null {
  const { meta, bodyObj } = useDocCollabStore.getState()
  const body = parseSharedFolderManifest(bodyObj)
  const entries = useLiveFolderEntriesStore.getState().entries[folderId] ?? body?.entries
  if (meta?.id !== folderId || !entries) return null
  const rootName = body?.rootName || meta.title || FALLBACK_NAME
  // Somebody may have removed a folder while others put things into it: these stand at the top then.
  return parseSharedFolderManifest({ version: body?.version ?? 1, rootName, entries })
}

export function useLiveFolder(folderId: string) {
  const { meta, loading, fault } = useDocCollabStore()
  const isSignedIn = useAccountStore((state) => state.sessionToken !== null)
  const stored = useLiveFolderEntriesStore((state) => state.entries[folderId])
  const [isSaved, setSaved] = useState(true)
  const isWaiting = useRef(false)
  const save = useCallback(async () => {
    const { sessionToken } = useAccountStore.getState()
    const manifest = presentManifest(folderId)
    if (!isWaiting.current || !sessionToken || !manifest) return
    isWaiting.current = false
    const isDone = await saveLiveBody(sessionToken, folderId, { body: JSON.stringify(manifest) })
    setSaved(isDone)
    if (!isDone) isWaiting.current = true
  }, [folderId])
  const pause = useMemo(() => new SavePause(() => void save(), SENDING), [save])

  useEffect(() => {
    if (!isSignedIn) return
    const { openLive, closeLive, refresh } = useDocCollabStore.getState()
    const { seed, applyAll, forget } = useLiveFolderEntriesStore.getState()
    const ends = [
      onFolderEdits((of, edits) => of === folderId && applyAll(folderId, edits)),
      onFlush(save),
      // Whoever changes a person's rights, or ends sharing, closes their line, which comes back at once.
      onRealtime('reconnect', () => void refresh()),
    ]
    void openLive(folderId).then(() => {
      const state = useDocCollabStore.getState()
      if (state.meta?.id !== folderId) return
      const entries = parseSharedFolderManifest(state.bodyObj)?.entries ?? []
      seed(folderId, entries)
      emitLiveFolderOpen(folderId, entries)
    })
    return () => {
      pause.clear()
      void save()
      emitLiveFolderClose(folderId)
      for (const end of ends) end()
      closeLive()
      forget(folderId)
    }
  }, [folderId, isSignedIn, save, pause])

  const changed = useCallback(() => {
    isWaiting.current = true
    pause.touch()
  }, [pause])
  const acts = useMemo(() => {
    const store = useLiveFolderEntriesStore.getState()
    const add = (entry: SharedFolderEntry) => {
      store.applyCreate(folderId, entry)
      emitFolderEntryCreate(folderId, entry)
      changed()
      return entry.id
    }
    return {
      addFolder: (parentId: string | null) => add({ id: entryId(), parentId, kind: 'folder', name: 'New folder' }),
      rename(id: string, text: string) {
        const name = text.trim() || 'Untitled'
        store.applyName(folderId, id, name)
        emitFolderEntryName(folderId, id, name)
        changed()
      },
      remove(id: string) {
        const manifest = presentManifest(folderId)
        if (!manifest) return
        const ids = [id, ...idsUnder(manifest, id)]
        store.applyDelete(folderId, ids)
        emitFolderEntryDelete(folderId, ids)
        changed()
      },
      /** How many could not be uploaded. */
      async addFiles(files: readonly File[], parentId: string | null, onStatus: (text: string) => void): Promise<number> {
        let failed = 0
        for (const file of files) {
          const { name, type, size } = file
          onStatus(`Uploading ${name}…`)
          const dot = name.lastIndexOf('.')
          const ext = dot < 0 ? '' : name.slice(dot).toLowerCase()
          const mimeType = type || 'application/octet-stream'
          const { sessionToken } = useAccountStore.getState()
          const blobId =
            sessionToken && size <= MAX_SYNCED_FILE_BYTES
              ? await uploadLiveFolderFile(sessionToken, folderId, {
                  bytes: new Uint8Array(await file.arrayBuffer()),
                  name,
                  mime: mimeType,
                  ext,
                })
              : null
          if (blobId) add({ id: entryId(), parentId, kind: 'file', name, blobId, mimeType, ext, sizeBytes: size })
          else failed++
        }
        return failed
      },
    }
  }, [folderId, changed])

  const manifest = useMemo(() => (meta?.id === folderId && stored ? presentManifest(folderId) : null), [meta, stored, folderId])
  return { meta, manifest, loading, fault, isSaved, isSignedIn, acts }
}
