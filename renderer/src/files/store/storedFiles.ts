// Stored files by their id, for whatever shows or attaches one outside the Files screen.
import { strictFileKindOf } from '../../../../shared/fileKinds.ts'
import { officeDocType } from '../../../../shared/officeFiles.ts'
import type { FileRecord } from '../../../../shared/records/file.ts'
import { api } from '../../lib/api/index.ts'
import { openOfficeFile } from '../../lib/documents/officeFiles.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { onFileNamed } from '../../lib/stores/fileNames.ts'
import { messageOf } from './browser.ts'
import type { NewFile } from './filesView.ts'

interface StoredFileState {
  /** Null for one that is not there any more. */
  files: Readonly<Record<string, FileRecord | null>>
  ensureLoaded(id: string): Promise<FileRecord | null>
  /** Asks for a file of the computer; null when none was chosen. */
  pickAndIngest(options?: Parameters<typeof api.files.pickAndIngest>[0]): Promise<FileRecord | null>
  ingestBlob(blob: Blob, name: string): Promise<FileRecord>
  /** Office files in their editor here, others with the program that the system has for them; says so when that fails. */
  openLocal(id: string): Promise<boolean>
  /** With the user's own program, whatever kind of file it is. */
  openOutside(id: string): Promise<boolean>
  openExternal(address: string): Promise<boolean>
  /** A picture's address for the page, or null. */
  thumbnail(id: string, size?: number): Promise<string | null>
}

async function opened(asked: Promise<{ ok: true } | { ok: false; error: string }>, name: string, advice = ''): Promise<boolean> {
  const answer = await asked.catch((error: unknown) => ({ ok: false as const, error: messageOf(error) }))
  if (!answer.ok) showNotice({ text: `${name} could not be opened: ${answer.error}${advice}`, icon: 'error' }, 12_000)
  return answer.ok
}

/** What a desk shows by itself, without another program. */
const SHOWN: ReadonlySet<string> = new Set(['image', 'pdf', 'video', 'audio'])

const loading = new Map<string, Promise<FileRecord | null>>()

export const useStoredFileStore = createWindowStore<StoredFileState>((set, get) => {
  const put = <T extends FileRecord | null>(id: string, file: T): T => {
    set(({ files }) => ({ files: { ...files, [id]: file } }))
    return file
  }
  return {
    files: {},
    ensureLoaded(id) {
      const known = get().files[id]
      if (known) return Promise.resolve(known)
      const asked = loading.get(id) ?? api.files.get(id).then((file) => put(id, file))
      loading.set(id, asked)
      return asked.finally(() => loading.delete(id))
    },
    async pickAndIngest(options) {
      const file = await api.files.pickAndIngest(options)
      return file && put(file.id, file)
    },
    async ingestBlob(blob, name) {
      const file: NewFile = { buffer: new Uint8Array(await blob.arrayBuffer()), originalName: name, mimeType: blob.type || undefined }
      const stored = await api.files.ingestBuffer({ ...file, parentId: null })
      return put(stored.id, stored)
    },
    async openLocal(id) {
      const file = await get()
        .ensureLoaded(id)
        .catch(() => null)
      if (file && officeDocType(file.originalName)) return openOfficeFile({ fileId: id })
      return get().openOutside(id)
    },
    openOutside(id) {
      const file = get().files[id]
      const isShown = SHOWN.has(strictFileKindOf(file?.mimeType, file?.ext))
      return opened(api.files.open(id), `“${file?.originalName ?? 'This file'}”`, isShown ? ' On a desk you can see it here.' : '')
    },
    openExternal: (address) => opened(api.files.openExternal(address), 'This address'),
    async thumbnail(id, size) {
      const made = await api.files.thumbnail(id, { size }).catch(() => null)
      return made && `data:${made.mimeType};base64,${made.base64}`
    },
  }
})

onFileNamed((id, originalName) => {
  const file = useStoredFileStore.getState().files[id]
  if (file) useStoredFileStore.setState(({ files }) => ({ files: { ...files, [id]: { ...file, originalName } } }))
})
