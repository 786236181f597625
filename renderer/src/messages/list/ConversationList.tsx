// The user's conversations, the latest first.
import { useVirtualizer } from '@tanstack/react-virtual'
import { useRef, useState } from 'react'
import type { TeamConversation } from '../../../../shared/service/messages.ts'
import { formatTimeOrDay } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { Badge } from '../../lib/kit/Badge.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useToday } from '../../lib/useToday.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { conversationTitle, memberName, memberOf, otherMember, previewOf } from '../names.ts'
import { openChatPanel } from '../panels/panelStore.ts'
import { noteChosen } from '../room/chosen.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import styles from './list.module.css'
import { NewConversation } from './NewConversation.tsx'

const ROW = 54

export function ConversationMark({ conversation, myId }: { conversation: TeamConversation; myId: string | undefined }) {
  const title = conversationTitle(conversation, myId)
  if (conversation.kind === 'dm') {
    return <Avatar name={title} colour={colourOfPerson(otherMember(conversation, myId)?.handle || title)} named={false} />
  }
  return (
    <span className={join('tinted', styles.channel)} style={{ '--tint': colourOfPerson(conversation.id) } as object}>
      <SymbolIcon name={conversation.kind === 'object' ? 'desk' : 'tag'} size={16} />
    </span>
  )
}

export function lastWords(conversation: TeamConversation, myId: string | undefined): string {
  const { lastMessage, kind } = conversation
  if (!lastMessage) return 'No messages yet'
  const words = previewOf(lastMessage)
  if (lastMessage.fromAccount === myId) return `You: ${words}`
  if (kind === 'dm') return words
  const sender = memberOf(conversation, lastMessage.fromAccount)
  return `${sender?.firstName || memberName(sender)}: ${words}`
}

function ConversationRow({ conversation, current, top }: { conversation: TeamConversation; current: boolean; top: number }) {
  const myId = useAccountStore(({ account }) => account?.id)
  const { id, unreadCount, lastMessageAt } = conversation
  return (
    <button
      type="button"
      aria-current={current || undefined}
      className={join(styles.row, current && styles.current, unreadCount > 0 && styles.unread)}
      style={{ translate: `0 ${top}px` }}
      onClick={() => {
        void useMessagingStore.getState().openConversation(id)
        noteChosen()
      }}
    >
      <ConversationMark conversation={conversation} myId={myId} />
      <span className={styles.words}>
        <span>
          <b>{conversationTitle(conversation, myId)}</b>
          <time>{formatTimeOrDay(lastMessageAt)}</time>
        </span>
        <span>
          <small>{lastWords(conversation, myId)}</small>
          <Badge count={unreadCount} />
        </span>
      </span>
    </button>
  )
}

export function ConversationList() {
  useToday()
  const conversations = useMessagingStore((state) => state.conversations)
  const activeId = useMessagingStore((state) => state.activeId)
  const listState = useMessagingStore((state) => state.listState)
  const [isStarting, setStarting] = useState(false)
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useVirtualizer({
    count: conversations.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW,
    overscan: 6,
  })
  const more = () => [
    { label: 'Channels…', icon: 'tag', onClick: () => openChatPanel('channels') },
    { label: 'Search messages…', icon: 'search', onClick: () => openChatPanel('search') },
    { label: 'Mentions, replies and reactions', icon: 'alternate_email', onClick: () => openChatPanel('activity') },
    { label: 'Show as a feed', icon: 'view_agenda', onClick: () => useViewStore.getState().go({ kind: 'messages-feed' }) },
  ]
  return (
    <aside className={styles.list} aria-label="Conversations">
      <header>
        <h1>Messages</h1>
        <IconButton icon="mark_chat_unread" label="Needs you" onClick={() => openChatPanel('briefing')} />
        <IconButton icon="edit_square" label="New conversation" on={isStarting || undefined} onClick={() => setStarting(!isStarting)} />
        <IconButton icon="more_horiz" label="More" onClick={(event) => openMenu(event.currentTarget, more())} />
      </header>
      {isStarting && <NewConversation onDone={() => setStarting(false)} />}
      <div ref={scroller} className={styles.scroller}>
        {!conversations.length && listState === 'ready' && !isStarting && (
          <p className={styles.quiet}>
            Nobody to talk to yet. Write to somebody by their handle or e-mail address.
            <Button onClick={() => setStarting(true)}>New conversation</Button>
          </p>
        )}
        {listState === 'failed' && (
          <p className={styles.quiet}>
            The conversations could not be read.
            <Button onClick={() => void useMessagingStore.getState().refreshConversations()}>Try again</Button>
          </p>
        )}
        <div className={styles.rows} style={{ height: rows.getTotalSize() }}>
          {rows.getVirtualItems().map(({ index, start }) => {
            const conversation = conversations[index]
            return (
              conversation && (
                <ConversationRow key={conversation.id} conversation={conversation} current={conversation.id === activeId} top={start} />
              )
            )
          })}
        </div>
      </div>
    </aside>
  )
}
