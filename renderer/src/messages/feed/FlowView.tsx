// Team chat as a feed: each conversation a card that unfolds in its place.
import { useEffect, useMemo, useState } from 'react'
import type { TeamConversation, TeamMessage } from '../../../../shared/service/messages.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Badge } from '../../lib/kit/Badge.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { MessageComposer } from '../composer/MessageComposer.tsx'
import { useTranslateLanguage } from '../language.ts'
import { ConversationMark } from '../list/ConversationList.tsx'
import { SignInToChat } from '../MessagesView.tsx'
import { MessageBubble } from '../message/MessageBubble.tsx'
import { OutgoingBubble } from '../message/OutgoingBubble.tsx'
import { conversationTitle, memberName, memberOf, previewOf } from '../names.ts'
import { ChatPanels } from '../panels/ChatPanels.tsx'
import { openChatPanel } from '../panels/panelStore.ts'
import { MessageList } from '../room/MessageList.tsx'
import { useMessagingStore } from '../store/messagingStore.ts'
import { showConversation } from '../store/seen.ts'
import { ReplyField } from '../thread/ThreadPanel.tsx'
import styles from './feed.module.css'
import { inFeedOrder, readFeedPins, relativeAge, writeFeedPins } from './feed.ts'

const none: readonly never[] = []

function FlowThread({ parent, conversation }: { parent: TeamMessage; conversation: TeamConversation }) {
  const replies = useMessagingStore((state) => state.threadsByParent[parent.id]) ?? none
  const outgoing = useMessagingStore((state) => state.outgoing).filter(({ parentId }) => parentId === parent.id)
  const myId = useAccountStore(({ account }) => account?.id)
  const language = useTranslateLanguage()
  const { react, sendThreadReply } = useMessagingStore.getState()
  return (
    <section className={styles.thread} aria-label="Thread">
      <h4>Thread</h4>
      {replies.map((message) => (
        <MessageBubble
          key={message.id}
          message={message}
          mine={message.fromAccount === myId}
          myId={myId}
          members={conversation.members}
          senderName={memberName(memberOf(conversation, message.fromAccount))}
          translateLang={language}
          onReact={(emoji) => react(message.id, emoji, conversation.id)}
        />
      ))}
      {outgoing.map((message) => (
        <OutgoingBubble key={message.id} message={message} />
      ))}
      <ReplyField
        parentId={parent.id}
        placeholder="Reply in thread…"
        onSend={(text) => sendThreadReply(parent.id, text, conversation.id)}
      />
    </section>
  )
}

export function FlowConversationPane({ conversation }: { conversation: TeamConversation }) {
  const { id } = conversation
  const token = useMessagingStore((state) => state.token)
  const pins = useMessagingStore((state) => state.pinsByConv[id]) ?? none
  const [threadId, setThreadId] = useState<string | null>(null)
  const { ensureConversationLoaded, loadPins, loadThread, sendToConversation } = useMessagingStore.getState()
  useEffect(() => showConversation(id), [id])
  useEffect(() => {
    setThreadId(null)
    void ensureConversationLoaded(id)
    void loadPins(id)
  }, [id, ensureConversationLoaded, loadPins])
  if (!token) return <p>Sign in to chat.</p>
  const toggleThread = (message: TeamMessage) => {
    setThreadId(threadId === message.id ? null : message.id)
    if (threadId !== message.id) void loadThread(id, message.id)
  }
  return (
    <div className={styles.pane}>
      {pins.length > 0 && (
        <ul className={styles.pins} aria-label="Pinned messages">
          {pins.map((message) => (
            <li key={message.id}>
              <SymbolIcon name="keep" size={14} /> {message.body || '[attachment]'}
            </li>
          ))}
        </ul>
      )}
      <MessageList
        conversation={conversation}
        onThread={toggleThread}
        under={(message) => message.id === threadId && <FlowThread parent={message} conversation={conversation} />}
      />
      <MessageComposer conversationId={id} onSend={(text, attachment) => sendToConversation(id, text, attachment)} />
    </div>
  )
}

interface CardProps {
  conversation: TeamConversation
  isOpen: boolean
  isPinned: boolean
  onToggle(): void
  onPin(): void
}

function FlowCard({ conversation, isOpen, isPinned, onToggle, onPin }: CardProps) {
  const { id, kind, lastMessage, lastMessageAt, unreadCount, mentioned } = conversation
  const myId = useAccountStore(({ account }) => account?.id)
  const preview = lastMessage ? (lastMessage.body ? previewOf(lastMessage) : 'Shared something') : 'No messages yet'
  const focus = () => {
    useViewStore.getState().goMessages()
    void useMessagingStore.getState().openConversation(id)
  }
  return (
    <article className={join(styles.card, mentioned && styles.mentioned, isOpen && styles.open)}>
      <button type="button" className={styles.head} aria-expanded={isOpen} onClick={onToggle}>
        <ConversationMark conversation={conversation} myId={myId} />
        <span className={styles.words}>
          <span>
            <b>{conversationTitle(conversation, myId)}</b>
            {isPinned && <SymbolIcon name="keep" size={14} filled />}
            {mentioned && <Chip tone="warn">mention</Chip>}
            <time>{relativeAge(lastMessageAt)}</time>
          </span>
          {!isOpen && (
            <span>
              <small>{preview}</small>
              <Badge count={unreadCount} />
            </span>
          )}
        </span>
      </button>
      {isOpen && (
        <>
          <div className={styles.tools}>
            <Button small tone="plain" icon="open_in_full" onClick={focus}>
              Focus
            </Button>
            <Button small tone="plain" icon="history_toggle_off" onClick={() => openChatPanel('recall', id)}>
              Recall
            </Button>
            {kind !== 'dm' && (
              <Button small tone="plain" icon="monitoring" onClick={() => openChatPanel('pulse', id)}>
                Pulse
              </Button>
            )}
            <IconButton small icon="keep" filled={isPinned} on={isPinned} label={isPinned ? 'Unpin' : 'Pin to top'} onClick={onPin} />
          </div>
          <FlowConversationPane conversation={conversation} />
        </>
      )}
    </article>
  )
}

export default function FlowView() {
  const isSignedIn = useAccountStore(({ sessionToken }) => sessionToken !== null)
  const conversations = useMessagingStore((state) => state.conversations)
  const listState = useMessagingStore((state) => state.listState)
  const [pins, setPins] = useState(readFeedPins)
  const [openId, setOpenId] = useState<string | null>(null)
  // A card that is being read must not move away because it has been read.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the order holds while a card is open
  const order = useMemo(() => inFeedOrder(conversations, pins).map(({ id }) => id), [openId ? openId : conversations, pins])
  if (!isSignedIn) return <SignInToChat />
  const shown = [
    ...order.flatMap((id) => conversations.find((one) => one.id === id) ?? []),
    ...conversations.filter(({ id }) => !order.includes(id)),
  ]
  const togglePin = (id: string) => {
    const next = new Set(pins)
    if (!next.delete(id)) next.add(id)
    writeFeedPins(next)
    setPins(next)
  }
  return (
    <div className={styles.page}>
      <PageHeader
        title="Messages"
        subtitle="Each conversation unfolds where it stands"
        actions={
          <Button tone="plain" icon="forum" onClick={() => useViewStore.getState().goMessages()}>
            Show as a list
          </Button>
        }
      />
      <div className={styles.cards}>
        {!shown.length && listState === 'ready' && <p>No conversations yet.</p>}
        {shown.map((conversation) => (
          <FlowCard
            key={conversation.id}
            conversation={conversation}
            isOpen={conversation.id === openId}
            isPinned={pins.has(conversation.id)}
            onToggle={() => setOpenId(conversation.id === openId ? null : conversation.id)}
            onPin={() => togglePin(conversation.id)}
          />
        ))}
      </div>
      <ChatPanels />
    </div>
  )
}
