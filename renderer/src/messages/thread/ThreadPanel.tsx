// The replies to one message, beside the conversation.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import type { ConversationMember, TeamMessage, ThreadSummary } from '../../../../shared/service/messages.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useCardsOver } from '../../lib/view/floatingCards.ts'
import { useTranslateLanguage } from '../language.ts'
import { MessageBubble } from '../message/MessageBubble.tsx'
import { OutgoingBubble } from '../message/OutgoingBubble.tsx'
import { memberName } from '../names.ts'
import { jumpToMessage, useMessagingStore } from '../store/messagingStore.ts'
import { chatResult } from '../store/requests.ts'
import styles from './thread.module.css'

const none: readonly never[] = []
const LEAST_TO_SUMMARISE = 3

function Summary({ said, parentId }: { said: ThreadSummary | 'failed'; parentId: string }) {
  const { available, reason, summary, sources } = said === 'failed' ? { ...nothing, available: true } : said
  if (!available) {
    return (
      <p className={styles.summary}>
        {reason === 'no-key' ? 'Summaries need the workspace AI key (Channels, AI member).' : 'Summary unavailable here.'}
      </p>
    )
  }
  return (
    <p className={styles.summary}>
      {summary || 'Could not summarise right now.'}
      {sources.map(({ ref, messageId, fromName, excerpt }) => (
        <button
          key={ref}
          type="button"
          data-tip={`${fromName}: ${excerpt}`}
          onClick={() => jumpToMessage(messageId, messageId === parentId ? null : parentId)}
        >
          [{ref}]
        </button>
      ))}
    </p>
  )
}
const nothing: ThreadSummary = { available: false, summary: '', sources: [] }

/** The one line in which a thread is answered. */
export function ReplyField({
  parentId,
  placeholder,
  onSend,
  takesFocus = false,
}: {
  parentId: string
  placeholder: string
  onSend: (text: string) => boolean
  takesFocus?: boolean
}) {
  const field = useRef<HTMLTextAreaElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each thread that is opened
  useEffect(() => {
    if (takesFocus) field.current?.focus()
  }, [parentId])
  const draft = useMessagingStore((state) => state.drafts[parentId]) ?? ''
  const { keepDraft } = useMessagingStore.getState()
  const send = () => {
    if (draft.trim() && onSend(draft.trim())) keepDraft(parentId, '')
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }
  return (
    <div className={styles.reply}>
      <textarea
        ref={field}
        rows={1}
        aria-label={placeholder}
        placeholder={placeholder}
        value={draft}
        onChange={(event) => keepDraft(parentId, event.target.value)}
        onKeyDown={onKeyDown}
      />
      <IconButton icon="arrow_upward" label="Send reply" disabled={!draft.trim()} onClick={send} />
    </div>
  )
}

interface Props {
  parentId: string
  parent: TeamMessage
  myId: string | undefined
  members: readonly ConversationMember[]
  onCapture?(message: TeamMessage): void
  markedFor?(messageId: string): WorkItem | null
}

export function ThreadPanel({ parentId, parent, myId, members, onCapture, markedFor }: Props) {
  const replies = useMessagingStore((state) => state.threadsByParent[parentId]) ?? none
  const outgoing = useMessagingStore((state) => state.outgoing).filter((one) => one.parentId === parentId)
  const { react, closeThread, sendThreadReply } = useMessagingStore.getState()
  const language = useTranslateLanguage()
  const [said, setSaid] = useState<ThreadSummary | 'failed' | null>(null)
  const [busy, setBusy] = useState(false)
  const body = useRef<HTMLDivElement>(null)
  const count = replies.length + outgoing.length
  const covered = useCardsOver(body)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new reply brings the end into view
  useEffect(() => {
    if (body.current) body.current.scrollTop = body.current.scrollHeight
  }, [count, covered])

  async function summarise(): Promise<void> {
    const { token } = useMessagingStore.getState()
    if (!token) return
    setBusy(true)
    setSaid((await chatResult(token, 'summariseThread', { conversationId: parent.conversationId, parentId })) ?? 'failed')
    setBusy(false)
  }
  const draw = (message: TeamMessage) => (
    <MessageBubble
      key={message.id}
      message={message}
      mine={message.fromAccount === myId}
      myId={myId}
      members={members}
      senderName={memberName(members.find(({ accountId }) => accountId === message.fromAccount))}
      translateLang={language}
      onReact={(emoji) => react(message.id, emoji)}
      onCapture={onCapture && (() => onCapture(message))}
      marked={markedFor?.(message.id) ?? null}
    />
  )
  return (
    <aside className={styles.panel} aria-label="Thread">
      <header>
        <h2>Thread</h2>
        {replies.length >= LEAST_TO_SUMMARISE && (
          <Button small tone="plain" icon="auto_awesome" disabled={busy} data-tip="Summarise this thread" onClick={() => void summarise()}>
            {busy ? '…' : 'Summarise'}
          </Button>
        )}
        <IconButton icon="close" label="Close the thread" onClick={closeThread} />
      </header>
      {said && <Summary said={said} parentId={parentId} />}
      <div ref={body} className={styles.body}>
        {draw(parent)}
        <p className={styles.divider}>{counted(replies.length, 'reply', 'replies')}</p>
        {replies.map(draw)}
        {outgoing.map((message) => (
          <OutgoingBubble key={message.id} message={message} />
        ))}
        {covered > 0 && <div style={{ flex: 'none', height: covered }} />}
      </div>
      <ReplyField takesFocus parentId={parentId} placeholder="Reply…" onSend={(text) => sendThreadReply(parentId, text)} />
    </aside>
  )
}
