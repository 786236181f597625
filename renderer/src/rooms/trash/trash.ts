// What can become of rooms and desks in the Trash: they come back as they were, or go for good.

import { counted } from '../../../../shared/counted.ts'
import type { TrashedNode } from '../../../../shared/records/node.ts'
import { calendarDaysBetween } from '../../../../shared/workItems/due.ts'
import { api } from '../../lib/api/index.ts'
import { askForText, tell } from '../../lib/prompt/prompts.ts'
import { tellNodeChange } from '../../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { announceWorkItems, useWorkItemStore } from '../../lib/stores/workItems.ts'
import { noteLeftTrash } from '../../lib/undo/undo.ts'

export const nameOf = ({ title, kind }: Pick<TrashedNode, 'title' | 'kind'>) =>
  title || (kind === 'folder' ? 'Untitled room' : 'Untitled desk')

export function describePurge(purgeAt: number, now: number): string {
  const days = calendarDaysBetween(now, purgeAt)
  if (days < 1) return 'Deleted for good today'
  return days === 1 ? 'Deleted for good tomorrow' : `Deleted for good in ${days} days`
}

/** Goes on after a failure, and tells at the end what has stayed. */
export async function restoreFromTrash(entries: readonly TrashedNode[]): Promise<void> {
  const stayed: string[] = []
  // Told once: at each of them every list would be read anew.
  const restored: string[] = []
  for (const entry of entries) {
    try {
      const ids = await api.nodes.restoreTree(entry.id)
      restored.push(...ids)
      noteLeftTrash(ids)
    } catch (error) {
      console.error('[trash] something could not be restored', error)
      stayed.push(`“${nameOf(entry)}”`)
    }
  }
  if (restored.length) tellNodeChange({ type: 'restored', ids: restored })
  await Promise.all([useNodeStore.getState().refresh(), useWorkItemStore.getState().refresh()])
  if (!stayed.length) return
  await tell({
    title: 'Not everything was restored',
    body: `${stayed.join(', ')} ${stayed.length === 1 ? 'is' : 'are'} still in the Trash. Please try again.`,
    confirmLabel: 'OK',
  })
}

/** False when nothing was deleted. */
export async function deleteSelectedPermanently(ids: readonly string[]): Promise<boolean> {
  if (!ids.length) return false
  const typed = await askForText({
    title: `Permanently delete ${counted(ids.length, 'item')}?`,
    label:
      'Each one and everything Ombrix learned from it is erased immediately. Tasks filed on them are preserved — they move to Focus. Type DELETE to confirm.',
    placeholder: 'DELETE',
    confirmLabel: 'Delete permanently',
    danger: true,
    selectAll: false,
  })
  if (typed === null) return false
  if (typed.trim().toUpperCase() !== 'DELETE') {
    await tell({
      title: 'Nothing was deleted',
      body: 'Type DELETE exactly to confirm a bulk permanent delete.',
      confirmLabel: 'OK',
    })
    return false
  }
  let revived = 0
  let failed = 0
  const removed: string[] = []
  for (const id of ids) {
    try {
      const result = await api.nodes.deletePermanent(id)
      removed.push(...result.nodeIds)
      noteLeftTrash(result.nodeIds)
      revived += result.revived
    } catch (error) {
      console.error('[trash] something could not be deleted', error)
      failed++
    }
  }
  if (removed.length) tellNodeChange({ type: 'removed', ids: removed })
  await Promise.all([useNodeStore.getState().refresh(), useWorkItemStore.getState().refresh()])
  announceWorkItems()
  const body = [
    revived > 0 && counted(revived, 'task was preserved and moved to Focus.', 'tasks were preserved and moved to Focus.'),
    failed > 0 && counted(failed, 'item could not be deleted.', 'items could not be deleted.'),
  ]
  if (revived || failed) await tell({ title: 'Permanent delete finished', body: body.filter(Boolean).join(' '), confirmLabel: 'OK' })
  return true
}
