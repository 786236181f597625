// Shows at once what an outside program has written. Desks, tables and open documents are told of by events of their own.
import type { WrittenKind } from '../../../../shared/localApi/access.ts'
import { useFilesViewStore } from '../../files/index.ts'
import { api } from '../../lib/api/index.ts'
import { useDeskTemplateStore } from '../../lib/deskTemplates/deskTemplates.ts'
import { scheduleChangeNotice } from '../../lib/storeKit/changeNotice.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { announceWorkItems, useWorkItemStore } from '../../lib/stores/workItems.ts'

const READ_AGAIN: Partial<Record<WrittenKind, () => Promise<unknown>>> = {
  async workItems() {
    await useWorkItemStore.getState().refresh()
    announceWorkItems()
  },
  async documents() {
    const files = useFilesViewStore.getState()
    await Promise.all([useDocumentsStore.getState().refresh(), files.started && files.refresh()])
  },
  timeBlocks: () => useTimeBlockStore.getState().reload(),
  templates: () => useDeskTemplateStore.getState().refresh(),
}

export function followOutsideWrites(): void {
  api.apiAccess.onWritten((kinds) => {
    for (const kind of kinds)
      READ_AGAIN[kind]?.().catch((error: unknown) => console.warn(`[apiAccess] ${kind} were not read again:`, error))
    // It is sent to the user's other devices like their own changes.
    scheduleChangeNotice()
  })
}
