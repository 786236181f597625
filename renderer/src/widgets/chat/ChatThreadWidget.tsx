// A team conversation on a desk: its messages as they come, and a place to answer.
import { useEffect, useRef } from 'react'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { TeamConversation, TeamMessage } from '../../../../shared/service/messages.ts'
import { formatTime } from '../../lib/dates.ts'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { focusPrimaryInput } from '../../lib/primaryInput.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { givenTitle } from '../../lib/widgetKinds.ts'
import { isDeskChat, MessageComposer, memberName, memberOf, showConversation, useMessagingStore } from '../../messages/index.ts'
import styles from './chat.module.css'

const COMPACT_BELOW = 380
/** The desk shows the latest; all of them are in Messages. */
const MOST_SHOWN = 100
const none: readonly never[] = []

export function readChatThread(content: string): { conversationId: string; channelName: string } | null {
  const read = parseJson(content)
  if (!isObject(read) || typeof read.conversationId !== 'string' || !read.conversationId.trim()) return null
  const { conversationId, channelName } = read
  return { conversationId, channelName: typeof channelName === 'string' && channelName ? channelName : 'Conversation' }
}

/** Words may come with a file, which one finds in the conversation. */
const wordsOf = (text: string, attachment: unknown) => (text && !attachment ? text : `${text}\n[attachment]`.trim())

function Line({ message, conversation }: { message: TeamMessage; conversation: TeamConversation | undefined }) {
  const { body, attachment, deletedAt, fromAccount, createdAt } = message
  const sender = memberOf(conversation, fromAccount)
  return (
    <li>
      <p>
        <b>{sender ? memberName(sender, sender.handle || 'Member') : 'Someone'}</b> · {formatTime(createdAt)}
      </p>
      {deletedAt ? <em>message deleted</em> : wordsOf(body, attachment)}
    </li>
  )
}

const openInMessages = (conversationId: string) => {
  useViewStore.getState().goMessages()
  void useMessagingStore.getState().openConversation(conversationId)
}

/** Somebody else has pinned it on a desk that both have. */
const useIsOfOthers = (conversationId: string | undefined): boolean =>
  useMessagingStore(
    ({ listState, loadState, conversations }) =>
      listState === 'ready' && loadState[conversationId ?? ''] === 'failed' && !conversations.some(({ id }) => id === conversationId),
  )

/** `name`: of the conversation, where the title above says something else. */
function Thread({ conversationId, name }: { conversationId: string; name: string | null }) {
  const conversation = useMessagingStore((state) => state.conversations).find(({ id }) => id === conversationId)
  const messages = useMessagingStore((state) => state.messagesByConv[conversationId]) ?? none
  const outgoing = useMessagingStore((state) => state.outgoing).filter((one) => one.conversationId === conversationId && !one.parentId)
  const { ensureConversationLoaded, sendToConversation, sendAgain } = useMessagingStore.getState()
  const loadState = useMessagingStore((state) => state.loadState[conversationId])
  const { editable } = usePresentation()
  const list = useRef<HTMLUListElement>(null)
  useEffect(() => {
    // After a lost connection the conversation counts as not loaded.
    if (!loadState) void ensureConversationLoaded(conversationId)
  }, [conversationId, loadState, ensureConversationLoaded])
  const isMember = conversation !== undefined
  useEffect(() => {
    // Refused until then.
    if (isMember) void ensureConversationLoaded(conversationId)
  }, [isMember, conversationId, ensureConversationLoaded])
  useEffect(() => showConversation(conversationId), [conversationId])
  const isUnread = loadState === 'failed' && !messages.length
  const isOfOthers = useIsOfOthers(conversationId)
  const count = messages.length + outgoing.length
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new message brings the end into view
  useEffect(() => {
    if (list.current) list.current.scrollTop = list.current.scrollHeight
  }, [count])
  return (
    <div className={styles.thread}>
      {name && <strong>{name}</strong>}
      <ul ref={list}>
        {isOfOthers && <li className={styles.quiet}>Only the people of this conversation can read it.</li>}
        {isUnread && !isOfOthers && <li className={styles.quiet}>These messages could not be read. They are safe on the server.</li>}
        {count === 0 && !isUnread && <li className={styles.quiet}>No messages yet. Say something below.</li>}
        {messages.slice(-MOST_SHOWN).map((message) => (
          <Line key={message.id} message={message} conversation={conversation} />
        ))}
        {outgoing.map(({ id, text, attachment, state }) => (
          <li key={id} data-talk="" className={styles.quiet}>
            {wordsOf(text, attachment)}
            {state === 'failed' && (
              <button type="button" onClick={() => sendAgain(id)}>
                Not sent. Try again
              </button>
            )}
          </li>
        ))}
      </ul>
      {editable && !isOfOthers && (
        <MessageComposer
          key={conversationId}
          conversationId={conversationId}
          compactBelow={COMPACT_BELOW}
          onSend={(text, attachment) => sendToConversation(conversationId, text, attachment)}
        />
      )}
    </div>
  )
}

function Choice({ widgetId }: { widgetId: string }) {
  const conversations = useMessagingStore((state) => state.conversations)
  const bind = ({ id, title }: TeamConversation) =>
    void typeIntoNext(async () => {
      await useWidgetStore.getState().update(widgetId, { content: JSON.stringify({ conversationId: id, channelName: title }) })
      focusPrimaryInput(widgetId)
    })
  if (!conversations.length) return <p className={styles.quiet}>No conversations yet. Start one in Messages, then pin it here.</p>
  return (
    <>
      <strong>Pin a conversation</strong>
      {conversations.map((one) => (
        <Row key={one.id} icon={one.kind === 'dm' ? 'person' : 'tag'} label={one.title} onClick={() => bind(one)} />
      ))}
    </>
  )
}

export default function ChatThreadWidget({ widget, inline }: WidgetBodyProps) {
  const token = useMessagingStore((state) => state.token)
  const isEmpty = useMessagingStore((state) => state.conversations.length === 0)
  const thread = readChatThread(widget.content)
  useEffect(() => {
    if (token && isEmpty) void useMessagingStore.getState().refreshConversations()
  }, [token, isEmpty])
  const isOfOthers = useIsOfOthers(thread?.conversationId)
  // In an organisation a desk is everybody's: whoever is there reads what is written to the people of the desk.
  const isLetIn = useOrgStore(({ activeOrgId }) => !isPersonalOrg(activeOrgId)) && !!thread && isDeskChat(widget.id, thread.conversationId)
  const { taskId } = widget
  const channelName = thread?.channelName ?? ''
  useEffect(() => {
    if (isOfOthers && isLetIn) void useMessagingStore.getState().resolveObjectChannel('desk', taskId, channelName)
  }, [isOfOthers, isLetIn, taskId, channelName])
  // Two who talk with each other each call it by the other's name.
  const name =
    useMessagingStore((state) => state.conversations.find(({ id }) => id === thread?.conversationId)?.title) ?? thread?.channelName
  const open = token && thread && !isOfOthers && (
    <Button small tone="plain" title="Open the full conversation in Messages" onClick={() => openInMessages(thread.conversationId)}>
      Open
    </Button>
  )
  return (
    <WidgetBodyFrame widget={widget} label={name ?? 'Chat'} inline={inline} aside={open} flush={token !== null && thread !== null}>
      {!token && <p className={styles.quiet}>Sign in to use chat on this desk.</p>}
      {token && !thread && <Choice widgetId={widget.id} />}
      {token && thread && (
        <Thread
          key={thread.conversationId}
          conversationId={thread.conversationId}
          name={givenTitle(widget.title) && widget.title !== name ? (name ?? null) : null}
        />
      )}
    </WidgetBodyFrame>
  )
}
