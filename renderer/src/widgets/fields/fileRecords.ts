// What is known of stored files: read once, shared by every chip that shows one.
import { useEffect } from 'react'
import type { FileRecord } from '../../../../shared/records/file.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { onFileNamed } from '../../lib/stores/fileNames.ts'

type Known = Readonly<Record<string, FileRecord | null>>
export const useFileRecords = createWindowStore<{ files: Known }>(() => ({ files: {} }))
const asked = new Map<string, Promise<void>>()
onFileNamed((id, originalName) => {
  const file = useFileRecords.getState().files[id]
  if (file) useFileRecords.setState(({ files }) => ({ files: { ...files, [id]: { ...file, originalName } } }))
})

function readFileRecord(id: string): Promise<void> {
  const read =
    asked.get(id) ??
    api.files
      .get(id)
      .catch(() => null)
      .then((file) => {
        if (file) useFileRecords.setState(({ files }) => ({ files: { ...files, [id]: file } }))
        else asked.delete(id)
      })
  asked.set(id, read)
  return read
}

/** Null while it is not known, and for a file that is gone. */
export function useFileRecord(id: string): FileRecord | null {
  const record = useFileRecords(({ files }) => files[id] ?? null)
  useEffect(() => void readFileRecord(id), [id])
  return record
}

/** Also of files that nobody has seen yet. */
export const readFileRecords = (ids: readonly string[]) => Promise.all(ids.map(readFileRecord))
