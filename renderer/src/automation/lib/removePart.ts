import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { editRecord } from './workingCopy.ts'

interface Removal<List extends string, Part> {
  /** The name of its working copy. */
  record: string
  stored: () => Readonly<Record<List, Part[]>> | undefined
  save: (patch: Partial<Record<List, Part[]>>) => Promise<unknown>
  list: List
  part: Part
  label: string
}

/** Takes a step or a component out of what is being built, with a way back to all that was written in it. */
export async function removePart<List extends string, Part extends { id: string }>(removal: Removal<List, Part>): Promise<void> {
  const { record, stored, save, list, part, label } = removal
  let at = 0
  const edit = (change: (parts: Part[]) => Part[]) =>
    editRecord<Record<List, Part[]>>(record, stored, save, (now) => ({ [list]: change(now[list]) }) as Record<List, Part[]>)
  const remove = () =>
    edit((parts) => {
      at = parts.findIndex(({ id }) => id === part.id)
      return parts.filter(({ id }) => id !== part.id)
    })
  const bringBack = () => edit((parts) => (parts.some(({ id }) => id === part.id) ? parts : parts.toSpliced(at, 0, part)))
  await remove()
  recordUndoWithToast({ label: `Remove “${label}”`, toastIcon: 'delete', undo: bringBack, redo: remove })
}
