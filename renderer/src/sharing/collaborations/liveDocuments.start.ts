// Document cards and the opener of documents ask for live documents without knowing them.
import { provideLiveDocuments } from '../../lib/documents/live.ts'

export function offerLiveDocuments(): () => void {
  const load = () => import('../../liveDocuments/index.ts')
  provideLiveDocuments({
    async create(token, draft) {
      const { createLiveDocument, firstUpdate } = await load()
      return createLiveDocument(token, { ...draft, update: await firstUpdate(draft.docType, draft.body) })
    },
    async ensureForOrganisation(token, documentId, orgId, draft) {
      const { createLiveDocument, firstUpdate } = await load()
      const update = await firstUpdate(draft.docType, draft.body)
      return (await createLiveDocument(token, { ...draft, id: documentId, orgId, update })) !== null
    },
    loadEditor: () => import('./LiveDocEditorView.tsx'),
  })
  return () => provideLiveDocuments(null)
}
