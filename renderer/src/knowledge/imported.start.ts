// An import and outside programs bring entries that this window does not know yet.
import { api } from '../lib/api/index.ts'
import { useKnowledgeStore } from './knowledgeStore.ts'

const readAgain = () => {
  const { loaded, load } = useKnowledgeStore.getState()
  if (loaded) void load()
}

export function followImportInKnowledge(): void {
  api.workspaceExport.onImported(readAgain)
  api.apiAccess.onWritten((kinds) => kinds.includes('knowledge') && readAgain())
}
