import type { workspace } from '../../bridge/families/workspace.ts'
import { askStreamChannel } from '../../bridge/streams.ts'
import { askWorkspace, askWorkspaceStream } from '../ai/features/ask.ts'
import { relatedDocuments } from '../knowledge/sources/index.ts'
import { tellStream } from './events.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof workspace> = {
  ask: askWorkspace,
  async askStream(question, history, requestId, document, added) {
    const { window } = this
    const stopped = new AbortController()
    const remove = window.on('closed', () => stopped.abort())
    const tell = (text: string) => tellStream(window, askStreamChannel(requestId), { type: 'delta', payload: text })
    try {
      return await askWorkspaceStream(question, history, tell, { document, added, signal: stopped.signal })
    } finally {
      remove()
    }
  },
  related: (docId) => relatedDocuments(docId).map(({ docId: id, title, docType, snippet }) => ({ docId: id, title, docType, snippet })),
}
