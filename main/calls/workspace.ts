import type { workspace } from '../../bridge/families/workspace.ts'
import { askWorkspace } from '../ai/features/ask.ts'
import { relatedDocuments } from '../knowledge/sources/index.ts'
import { recordAiCall } from '../upkeep/usage.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Pick<Handlers<typeof workspace>, 'ask' | 'related'> = {
  ask(question, history) {
    recordAiCall()
    return askWorkspace(question, history)
  },
  related: (docId) => relatedDocuments(docId).map(({ docId: id, title, docType, snippet }) => ({ docId: id, title, docType, snippet })),
}
