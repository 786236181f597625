// Makes a document live, so that several people write in it at once.
import { api } from '../../lib/api/index.ts'
import { settleDocument } from '../../lib/documentSaver/documentSaver.ts'
import { liveDocuments } from '../../lib/documents/live.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export function useCollaborate(onFault: (sentence: string) => void): (id: string) => Promise<void> {
  const token = useAccountStore((state) => state.sessionToken)
  return async (id) => {
    onFault('')
    if (!token) return onFault('Sign in to collaborate on a document.')
    try {
      // What was typed last belongs to it.
      await settleDocument(id)
      const document = await api.documents.get(id)
      if (!document) return
      const { docType, title, body } = document
      const live = await liveDocuments()?.create(token, { docType, title, body: JSON.stringify(body) })
      if (live) return useViewStore.getState().goLiveDoc(live.id)
    } catch (error) {
      console.error('[documents] a live document could not be started', error)
    }
    onFault('Could not start collaboration. Check your connection and that you are signed in.')
  }
}
