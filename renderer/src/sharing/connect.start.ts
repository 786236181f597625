// Gives the other screens their way to sharing, and takes in what was shared with the user.
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { onRealtime } from '../lib/realtime/handlers.ts'
import { provideSharing } from '../lib/services/shareDialog.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { openFor } from './dialog/shareDialogStore.ts'
import { useShareLinkStore } from './links/shareLinksStore.ts'
import { followPublishedDesks } from './webView/publishedDesks.ts'

async function takeIn(token: string): Promise<void> {
  try {
    await useShareLinkStore.getState().acceptByToken(token)
    useViewStore.getState().go({ kind: 'shared' })
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error)
    showNotice({ text: `Could not accept share: ${reason}`, icon: 'error' }, 9000)
  }
}

export async function receiveShares(): Promise<void> {
  provideSharing({ openDialog: openFor, accept: (token) => useShareLinkStore.getState().acceptByToken(token) })
  followPublishedDesks()
  api.share.onIncomingToken((token) => void takeIn(token))
  const waiting = await api.share.getPending()
  if (waiting) await takeIn(waiting)
  onRealtime('reconnect', () => void endWaiting())
  await endWaiting()
}

/** Links that were taken back while the service could not be reached. */
async function endWaiting(): Promise<void> {
  if ((await api.shares.waitingRevokes()).length) await useShareLinkStore.getState().refresh()
}
