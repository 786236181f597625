// The record of the one live document that is open: what the service knows of it.
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { noteLiveName } from '../lib/documents/liveNames.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { readLiveDocument } from './service.ts'

interface DocCollab {
  openId: string | null
  meta: LiveDocMeta | null
  bodyObj: Readonly<Record<string, unknown>> | null
  loading: boolean
  /** Why nothing came: it is gone, or no longer shared, or the service did not answer. */
  fault: 'gone' | 'unreachable' | null
  openLive(id: string): Promise<void>
  /** Reads the record again: rights and people may be others. */
  refresh(): Promise<void>
  closeLive(): void
}

export const useDocCollabStore = createWindowStore<DocCollab>((set, get) => ({
  openId: null,
  meta: null,
  bodyObj: null,
  loading: false,
  fault: null,
  async openLive(id) {
    const { sessionToken } = useAccountStore.getState()
    if (!sessionToken) return
    set({ openId: id, loading: true, meta: null, bodyObj: null, fault: null })
    const answer = await readLiveDocument(sessionToken, id)
    // A slow answer for a document that is no longer the open one.
    if (get().openId !== id) return
    if (answer.status !== 'ok') return set({ loading: false, fault: answer.status })
    noteLiveName(answer.doc)
    const body = parseJson(answer.doc.body)
    set({ meta: answer.doc, bodyObj: isObject(body) ? body : null, loading: false })
  },
  async refresh() {
    const { openId } = get()
    const { sessionToken } = useAccountStore.getState()
    const answer = openId && sessionToken ? await readLiveDocument(sessionToken, openId) : null
    if (!answer || get().openId !== openId) return
    if (answer.status === 'ok') {
      noteLiveName(answer.doc)
      set({ meta: answer.doc, fault: null })
    } else if (answer.status === 'gone') set({ fault: 'gone', meta: null })
  },
  closeLive: () => set({ openId: null, meta: null, bodyObj: null, loading: false, fault: null }),
}))
