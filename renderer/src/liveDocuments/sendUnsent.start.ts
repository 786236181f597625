// Edits that were left behind go out as soon as the line is back, also when nobody opens their document again.
import { onRealtime } from '../lib/realtime/handlers.ts'
import { sendRealtimeFrame, useRealtimeStore } from '../lib/realtime/socket.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { isDocumentOpen } from './openDocuments.ts'

/** Or shared again, only to be read. */
async function isTaken(docId: string): Promise<boolean> {
  const { sessionToken } = useAccountStore.getState()
  const { readLiveDocument } = await import('./service.ts')
  const found = sessionToken === null ? null : await readLiveDocument(sessionToken, docId)
  return found?.status === 'gone' || (found?.status === 'ok' && found.doc.role === 'viewer')
}

export function sendUnsentEdits(): () => void {
  const send = async () => {
    const { unsentDocuments, unsentEdits, unsentBody, forgetUnsent } = await import('./unsent.ts')
    const { encodeBytes } = await import('./liveConnection.ts')
    for (const docId of unsentDocuments()) {
      const update = isDocumentOpen(docId) ? null : unsentEdits(docId)
      if (!update) continue
      if (unsentBody(docId)?.accountId === useAccountStore.getState().account?.id && (await isTaken(docId))) {
        // An editor that has just gone may have kept them.
        const whole = unsentBody(docId)
        if (whole) await (await import('./keepUnsentWords.ts')).keepAsOwn(docId, whole)
        continue
      }
      const stop = onRealtime('yjs', ({ type, payload }) => {
        if (type !== 'yjsKept' || payload.docId !== docId || payload.number !== 0) return
        stop()
        forgetUnsent(docId)
        if (!isDocumentOpen(docId)) sendRealtimeFrame({ type: 'yjsLeave', payload: { docId } })
      })
      sendRealtimeFrame({ type: 'yjsJoin', payload: { docId } })
      sendRealtimeFrame({ type: 'yjsUpdate', payload: { docId, update: encodeBytes(update), number: 0 } })
    }
  }
  const attempt = () => void send().catch((error) => console.error('[live documents] kept edits were not sent:', error))
  if (useRealtimeStore.getState().state === 'open') attempt()
  return onRealtime('reconnect', attempt)
}
