// Shows what came from other devices: each store reads again what concerns it, and what the user is writing stays.
import type { SyncItemType } from '../../../shared/sync/items.ts'
import { useFilesViewStore } from '../files/index.ts'
import { tellWatchers } from '../lib/storeKit/changeNotice.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useTimeBlockStore } from '../lib/stores/timeBlocks.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'

/** Tables are read again by themselves: the core tells of each. */
export async function refreshStores(changed: ReadonlySet<SyncItemType>): Promise<void> {
  const reads: (() => unknown)[] = []
  const has = (...types: SyncItemType[]) => types.some((type) => changed.has(type))
  const { deskId, loadForTask } = useWidgetStore.getState()
  if (has('node'))
    reads.push(
      () => useNodeStore.getState().refresh(),
      () => useWorkItemStore.getState().refresh(),
      // The bell counts by itself.
      () => dispatchEvent(new CustomEvent('zv:workitems-changed')),
    )
  if (has('widget', 'document', 'node') && deskId) reads.push(() => loadForTask(deskId, { refresh: true, fromOthers: true }))
  if (has('timeblock', 'node')) reads.push(() => useTimeBlockStore.getState().reload())
  if (has('document')) reads.push(() => useDocumentsStore.getState().refresh())
  if (has('file', 'document') && useFilesViewStore.getState().started) reads.push(() => useFilesViewStore.getState().refresh())
  if (has('file', 'widget')) reads.push(tellWatchers)
  const outcomes = await Promise.allSettled(reads.map(async (read) => read()))
  for (const outcome of outcomes) if (outcome.status === 'rejected') console.warn('[sync] a list was not read again:', outcome.reason)
}
