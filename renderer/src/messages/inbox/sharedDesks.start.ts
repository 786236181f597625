// Says that a desk was shared with the user, and counts what waits in the inbox.
import { isObject } from '../../../../shared/records/common.ts'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { cloudRequest } from '../../lib/cloud/accountService.ts'
import { documentOfLive } from '../../lib/documents/liveTwins.ts'
import { postLiveNotification } from '../../lib/notice/liveNotification.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { tellAppBadge } from '../../lib/services/appBadges.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { ownerOfDesk } from '../../lib/stores/deskOwners.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { hasLookedBefore, noteOpenedDesk, noteSharedDesks, openSharedNode, useArrivedDesks } from './sharedDesks.ts'

const NOTICE_MS = 15_000

export async function tellSharedDesks(): Promise<void> {
  if (!hasLookedBefore()) {
    await useNodeStore.getState().refresh()
    noteSharedDesks(useNodeStore.getState().nodes, true)
  }
  let known: unknown
  const look = () => {
    const { nodes } = useNodeStore.getState()
    // An empty list has not been read yet.
    if (nodes === known || !nodes.length) return
    known = nodes
    for (const node of noteSharedDesks(nodes, false)) {
      const text = `${ownerOfDesk(node)} shared “${node.title || 'Untitled desk'}” with you.`
      const run = () => openSharedNode(node)
      showNotice({ text, icon: 'folder_shared', action: { label: 'Open', run } }, NOTICE_MS)
      postLiveNotification('Shared with you', text, { tag: `desk-${node.id}`, onClick: run })
    }
  }
  look()
  useNodeStore.subscribe(look)
  useViewStore.subscribe(({ view }) => {
    if (view.kind === 'task') noteOpenedDesk(view.taskId)
    if (view.kind === 'desks' && view.roomId) noteOpenedDesk(view.roomId)
  })
}

/** Documents and folders stay at the service: whoever is let into one hears of it here. */
export function tellSharedDocuments(): void {
  onRealtime('sharedWorkspace', async (id) => {
    const { sessionToken, account } = useAccountStore.getState()
    if (!sessionToken || documentOfLive(id)) return
    const { ok, json } = await cloudRequest('GET', `/livedocs/${encodeURIComponent(id)}`, sessionToken)
    // Most of these are desks, which come by themselves.
    const doc = ok && isObject(json?.doc) ? (json.doc as unknown as LiveDocMeta) : null
    if (!doc || doc.ownerAccountId === account?.id) return
    const owner = doc.members.find(({ accountId }) => accountId === doc.ownerAccountId)
    const text = `${owner?.name || 'Somebody'} shared “${doc.title || 'Untitled'}” with you.`
    const { goLiveDoc, goLiveFolder, goCollaborations } = useViewStore.getState()
    const run = () => (doc.docType === 'folder' ? goLiveFolder(id) : doc.docType === 'canvas' ? goCollaborations() : goLiveDoc(id))
    showNotice({ text, icon: 'folder_shared', action: { label: 'Open', run } }, NOTICE_MS)
    postLiveNotification('Shared with you', text, { tag: `shared-${id}`, onClick: run })
  })
}

/** Chat counts its messages itself. */
export function countInbox(): void {
  const count = () => {
    const requests = useMessagingStore.getState().inboxItems.filter(({ kind }) => kind === 'contact-request').length
    const desks = Object.values(useArrivedDesks.getState().arrived).filter(({ isOpened }) => !isOpened).length
    tellAppBadge('inbox', requests + desks)
  }
  count()
  useMessagingStore.subscribe(count)
  useArrivedDesks.subscribe(count)
}
