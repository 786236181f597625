// What others have for the user: news in chats, shared things, and requests to be in touch.
import { useEffect, useMemo, useState } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import type { InboxItem } from '../../../../shared/service/accounts.ts'
import { ConfirmAddress } from '../../account/index.ts'
import { formatTimeOrDay } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Badge } from '../../lib/kit/Badge.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { join } from '../../lib/kit/join.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { openShare } from '../../lib/services/shareDialog.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { ownerOfDesk, useDeskOwnerStore } from '../../lib/stores/deskOwners.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { useToday } from '../../lib/useToday.ts'
import { openWhenReady } from '../../lib/view/openWhenReady.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { isUnopened, useArrivals } from './arrivals.ts'
import styles from './inbox.module.css'
import { iconOfItem, isQuestion, openLiveItem } from './items.ts'
import { LentTasks, useLentTasks } from './LentTasks.tsx'
import { isSharedByOthers, openSharedNode, useArrivedDesks } from './sharedDesks.ts'

/** What comes from the service, and desks, which this computer knows itself. */
type Entry = InboxItem | (Omit<InboxItem, 'kind'> & { kind: 'desk'; node: Node })

const ROW_DELAY_MS = 35
const LONGEST_DELAY_MS = 350

async function open(entry: Entry): Promise<void> {
  const { kind, id } = entry
  if (entry.kind === 'desk') return openSharedNode(entry.node)
  if (entry.kind === 'document') return openLiveItem(entry)
  if (kind === 'message') {
    useViewStore.getState().goMessages()
    return useMessagingStore.getState().openConversation(id)
  }
  try {
    await openShare(id)
  } catch (error) {
    showNotice({ text: error instanceof Error ? error.message : String(error), icon: 'error' }, 8000)
  }
}

function useSharedDesks(): Entry[] {
  const nodes = useNodeStore((state) => state.nodes)
  const arrived = useArrivedDesks((state) => state.arrived)
  const names = useDeskOwnerStore((state) => state.names)
  return useMemo(
    () =>
      nodes.filter(isSharedByOthers).map((node) => ({
        kind: 'desk',
        node,
        id: node.id,
        title: node.title || 'Untitled desk',
        preview: `${ownerOfDesk(node, names)} shares this ${node.kind === 'folder' ? 'room' : 'desk'} with you.`,
        ts: arrived[node.id]?.at ?? node.updatedAt,
        unread: arrived[node.id]?.isOpened === false ? 1 : 0,
      })),
    [nodes, arrived, names],
  )
}

function Row({ item, delay }: { item: Entry; delay: number }) {
  const { kind, id, title, preview, ts, unread } = item
  const [busy, setBusy] = useState(false)
  const isRequest = isQuestion(item)
  const answer = async (isWelcome: boolean) => {
    const { acceptContactRequest, declineContactRequest, answerOrgInvitation } = useMessagingStore.getState()
    if (kind === 'org-invitation') return answerOrgInvitation(id, isWelcome)
    if (!isWelcome) return declineContactRequest(id)
    const ready = openWhenReady()
    await acceptContactRequest(id)
    // Desks arrive here in a moment.
    if (!item.desks) ready(`You and ${title} can write to each other now.`, useViewStore.getState().goMessages)
  }
  const run = async (work: Promise<void>) => {
    setBusy(true)
    await work
    setBusy(false)
  }
  const words = (
    <>
      <span className={styles.mark}>
        <SymbolIcon name={iconOfItem(item)} size={18} />
      </span>
      <span className={styles.words}>
        <span>
          <b>{title}</b>
          <time>{formatTimeOrDay(ts)}</time>
        </span>
        {(preview || (!isRequest && unread > 0)) && (
          <span>
            <small>{preview}</small>
            {!isRequest && <Badge count={unread} />}
          </span>
        )}
      </span>
    </>
  )
  const style = { animationDelay: `${delay}ms` }
  if (!isRequest) {
    return (
      <button type="button" className={join(styles.row, unread > 0 && styles.unread)} style={style} onClick={() => void open(item)}>
        {words}
      </button>
    )
  }
  return (
    <article className={join(styles.row, unread > 0 && styles.unread)} style={style}>
      {words}
      <Button small disabled={busy} onClick={() => void run(answer(true))}>
        Accept
      </Button>
      <Button small tone="plain" disabled={busy} onClick={() => void run(answer(false))}>
        Decline
      </Button>
    </article>
  )
}

export default function InboxView() {
  useToday()
  const accountId = useAccountStore(({ account }) => account?.id)
  const items = useMessagingStore((state) => state.inboxItems)
  const desks = useSharedDesks()
  const lent = useLentTasks()
  const arrivals = useArrivals()
  const { refreshInbox } = useMessagingStore.getState()
  useEffect(() => {
    if (accountId) void refreshInbox()
  }, [accountId, refreshInbox])
  if (!accountId) {
    return (
      <div className={styles.alone}>
        <EmptyState
          icon="inbox"
          title="OmbrixInbox"
          action={<Button onClick={() => useSignInPromptStore.getState().requestOpen()}>Sign in</Button>}
        >
          Sign in to see your OmbrixDesk notifications here, chat messages, shared folders and files, and contact requests. Email is in
          Mail.
        </EmptyState>
      </div>
    )
  }
  const marked = items.map((item) => (isUnopened(arrivals, item) ? { ...item, unread: 1 } : item))
  const sorted = [...marked, ...desks].sort((one, other) => other.ts - one.ts)
  return (
    <div className={styles.page}>
      <PageHeader
        title="OmbrixInbox"
        subtitle="Your OmbrixDesk notifications: chat, shared items, and contact requests. Email is in Mail."
        actions={
          <Button tone="plain" icon="refresh" onClick={() => void Promise.all([refreshInbox(), lent.load()])}>
            Refresh
          </Button>
        }
      />
      <ConfirmAddress />
      <LentTasks {...lent} />
      {sorted.length === 0 && !lent.lists.length && (
        <EmptyState icon="inbox" title="Your OmbrixInbox is clear.">
          No new chat, shared items, or contact requests right now. Email lives in Mail.
        </EmptyState>
      )}
      {sorted.length > 0 && (
        <div className={styles.list}>
          {sorted.map((item, index) => (
            <Row key={`${item.kind} ${item.id}`} item={item} delay={Math.min(LONGEST_DELAY_MS, index * ROW_DELAY_MS)} />
          ))}
        </div>
      )}
    </div>
  )
}
