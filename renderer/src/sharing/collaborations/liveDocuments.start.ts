// Document cards and the opener of documents ask for live documents without knowing them.
import { provideLiveDocuments } from '../../lib/documents/live.ts'

export function offerLiveDocuments(): () => void {
  const load = () => import('../../liveDocuments/index.ts')
  provideLiveDocuments({
    share: async (token, documentId) => (await (await load()).shareDocument(token, documentId)).ok,
    findShared: async (token) => (await load()).findSharedDocuments(token),
    isStillShared: async (token, documentId, liveId) => (await load()).isStillShared(token, documentId, liveId),
    async ensureForOrganisation(token, documentId, orgId, draft) {
      const { createLiveDocument, firstUpdate } = await load()
      const update = await firstUpdate(draft.docType, draft.body)
      return (await createLiveDocument(token, { ...draft, id: documentId, orgId, update })) !== null
    },
    loadEditor: () => import('./LiveDocEditorView.tsx'),
  })
  return () => provideLiveDocuments(null)
}
