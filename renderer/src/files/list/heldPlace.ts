// An entry whose name is being typed stays where it is: it is stored meanwhile, and would move under the hand.
import { useMemo, useState } from 'react'
import type { FileEntry } from '../../../../shared/records/file.ts'

export function useHeldPlace(entries: readonly FileEntry[], renaming: string | null): readonly FileEntry[] {
  const [held, setHeld] = useState<{ id: string; at: number } | null>(null)
  if ((held?.id ?? null) !== renaming)
    setHeld(renaming === null ? null : { id: renaming, at: entries.findIndex(({ id }) => id === renaming) })
  return useMemo(() => {
    const entry = held && entries.find(({ id }) => id === held.id)
    if (!entry || held.at < 0 || entries[held.at] === entry) return entries
    return entries.filter((one) => one !== entry).toSpliced(held.at, 0, entry)
  }, [entries, held])
}
