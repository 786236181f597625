// Where a found entry lies: "Files › Kiln › Plans".
import { useEffect, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { useFilesViewStore } from '../store/filesView.ts'

const known = new Map<string, string>()
// Any change may have renamed or moved a folder on the way.
useFilesViewStore.subscribe((state, before) => {
  if (state.past !== before.past || state.future !== before.future) known.clear()
})

export function useFolderPathLabel(parentId: string | null, enabled: boolean): string | null {
  const [label, setLabel] = useState<string | null>(null)
  useEffect(() => {
    if (!enabled || !parentId || known.has(parentId)) return
    let isHere = true
    api.fileManager.path(parentId).then(
      (steps) => {
        const text = ['Files', ...steps.map(({ name }) => name)].join(' › ')
        known.set(parentId, text)
        if (isHere) setLabel(text)
      },
      () => {},
    )
    return () => {
      isHere = false
    }
  }, [parentId, enabled])
  if (!enabled) return null
  return parentId ? (known.get(parentId) ?? label) : 'Files'
}
