// What is known of stored files: read once, shared by every chip that shows one.
import { useEffect } from 'react'
import type { FileRecord } from '../../../../shared/records/file.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

type Known = Readonly<Record<string, FileRecord | null>>
export const useFileRecords = createWindowStore<{ files: Known }>(() => ({ files: {} }))
const asked = new Set<string>()

/** Null while it is not known, and for a file that is gone. */
export function useFileRecord(id: string): FileRecord | null {
  const record = useFileRecords(({ files }) => files[id] ?? null)
  useEffect(() => {
    if (asked.has(id)) return
    asked.add(id)
    api.files.get(id).then(
      (file) => {
        if (file) useFileRecords.setState(({ files }) => ({ files: { ...files, [id]: file } }))
        else asked.delete(id)
      },
      () => asked.delete(id),
    )
  }, [id])
  return record
}
