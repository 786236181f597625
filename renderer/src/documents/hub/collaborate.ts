// Makes a document live, so that several people write in it at once.
import { liveDocuments } from '../../lib/documents/live.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { openWhenReady } from '../../lib/view/openWhenReady.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export function useCollaborate(onFault: (sentence: string) => void): (id: string) => Promise<void> {
  const token = useAccountStore((state) => state.sessionToken)
  return async (id) => {
    onFault('')
    if (!token) return onFault('Sign in to collaborate on a document.')
    const ready = openWhenReady()
    try {
      if (await liveDocuments()?.share(token, id))
        return ready('Others can write in the document now.', () => useViewStore.getState().goDocument(id))
    } catch (error) {
      console.error('[documents] a live document could not be started', error)
    }
    onFault('Could not start collaboration. Check your connection and that you are signed in.')
  }
}
