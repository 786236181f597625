// Says that a desk was shared with the user, and counts what waits in the inbox.
import { postLiveNotification } from '../../lib/notice/liveNotification.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { tellAppBadge } from '../../lib/services/appBadges.ts'
import { ownerOfDesk } from '../../lib/stores/deskOwners.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { noteArrivals, noteOpenedDocument, useArrivals } from './arrivals.ts'
import { iconOfItem, isQuestion, openLiveItem } from './items.ts'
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
    for (const node of noteSharedDesks(nodes, !hasLookedBefore())) {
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

/** Documents, invitations and requests stay at the service: whoever they are for hears of them here, also after a time away. */
export function tellArrivals(): void {
  let seen = useMessagingStore.getState().inboxItems
  useMessagingStore.subscribe(({ inboxItems, token }) => {
    if (inboxItems === seen || !token) return
    seen = inboxItems
    const fresh = noteArrivals(inboxItems)
    const [first] = fresh
    if (!first) return
    const others = fresh.length > 1 ? ` There ${fresh.length === 2 ? 'is one more' : `are ${fresh.length - 1} more`} in your inbox.` : ''
    const text = `${first.kind === 'contact-request' ? '' : `“${first.title}”: `}${first.preview}${others}`
    const run = () => (fresh.length === 1 && first.kind === 'document' ? openLiveItem(first) : useViewStore.getState().goInbox())
    showNotice({ text, icon: iconOfItem(first), action: { label: 'Open', run } }, NOTICE_MS)
    postLiveNotification('For you', text, { tag: `${first.kind}-${first.id}`, onClick: run })
  })
  // A desk comes by itself.
  onRealtime('sharedWorkspace', () => void useMessagingStore.getState().refreshInbox())
  useViewStore.subscribe(({ view }) => {
    if (view.kind === 'livedoc') noteOpenedDocument(view.liveDocId)
    if (view.kind === 'livefolder') noteOpenedDocument(view.liveFolderId)
  })
}

/** Chat counts its messages itself. */
export function countInbox(): void {
  const count = () => {
    const requests = useMessagingStore.getState().inboxItems.filter(isQuestion).length
    const desks = Object.values(useArrivedDesks.getState().arrived).filter(({ isOpened }) => !isOpened).length
    tellAppBadge('inbox', requests + desks + useArrivals.getState().unopened.length)
  }
  count()
  useMessagingStore.subscribe(count)
  useArrivedDesks.subscribe(count)
  useArrivals.subscribe(count)
}
