// An import brings entries that this window does not know yet.
import { api } from '../lib/api/index.ts'
import { useKnowledgeStore } from './knowledgeStore.ts'

export function followImportInKnowledge(): void {
  api.workspaceExport.onImported(() => {
    const { loaded, load } = useKnowledgeStore.getState()
    if (loaded) void load()
  })
}
