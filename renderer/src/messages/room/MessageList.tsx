// The messages of a conversation. However many there are, only those in sight are drawn; the list holds on to its end.
import { useVirtualizer } from '@tanstack/react-virtual'
import { memo, type ReactNode, type UIEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import type { TeamConversation, TeamMessage } from '../../../../shared/service/messages.ts'
import { formatNearDay } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useToday } from '../../lib/useToday.ts'
import { useCardsOver } from '../../lib/view/floatingCards.ts'
import { useWorkItemStore } from '../../workItems/index.ts'
import { useTranslateLanguage } from '../language.ts'
import { captureMessageToFocus, itemsByMessage } from '../message/captureMessage.ts'
import { MessageBubble } from '../message/MessageBubble.tsx'
import { OutgoingBubble } from '../message/OutgoingBubble.tsx'
import { memberName, memberOf } from '../names.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import styles from './room.module.css'
import { conversationRows, type Row } from './rows.ts'

const USUAL_ROW = 62
const NEAR_START = 400
const NEAR_END = 60
/** From here on a press leads back to the newest message. */
const FAR_FROM_END = 900
/** Further back nobody is led by itself. */
const MOST_PAGES_BACK = 10
const none: readonly never[] = []

export function useMarkedMessages() {
  const items = useWorkItemStore((state) => state.items)
  return useMemo(() => itemsByMessage(items), [items])
}

/** Brings a message into view that somebody asked for, also when it is on an earlier page. */
function useLanding(conversationId: string, rows: readonly Row[], show: (index: number) => void): string | null {
  const wanted = useMessagingStore((state) => state.landOnMessage)
  const [landed, setLanded] = useState<string | null>(null)
  const pages = useRef(0)
  const isReady = rows.length > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: `show` changes with each drawing
  useEffect(() => {
    if (!wanted || !isReady) return
    const { openThread, landOn, loadEarlier } = useMessagingStore.getState()
    const id = wanted.parentId ?? wanted.messageId
    const index = rows.findIndex(({ key }) => key === id)
    if (index < 0) {
      if (pages.current++ < MOST_PAGES_BACK) void loadEarlier(conversationId).then((isMore) => !isMore && landOn(null))
      return
    }
    pages.current = 0
    show(index)
    setLanded(wanted.messageId)
    if (wanted.parentId) void openThread(wanted.parentId)
    landOn(null)
  }, [wanted, isReady, rows])
  useEffect(() => {
    if (!landed) return
    const timer = setTimeout(() => setLanded(null), 2500)
    return () => clearTimeout(timer)
  }, [landed])
  return landed
}

interface RowProps {
  message: TeamMessage
  isFirst: boolean
  conversation: TeamConversation
  myId: string | undefined
  language: string
  isLanded: boolean
  pinned: boolean
  marked: WorkItem | null
  onThread(message: TeamMessage): void
  children?: ReactNode
}
/** Drawn again only when something of its own has changed: the list is drawn anew with each step of scrolling. */
const MessageRow = memo(function MessageRow(props: RowProps) {
  const { message, isFirst, conversation, myId, language, isLanded, pinned, marked, onThread, children } = props
  const { react, editMessage, deleteMessage, pin, unpin } = useMessagingStore.getState()
  const { id, conversationId, fromAccount } = message
  return (
    <MessageBubble
      {...{ message, myId, isLanded, pinned, marked }}
      mine={fromAccount === myId}
      members={conversation.members}
      senderName={isFirst ? memberName(memberOf(conversation, fromAccount)) : ''}
      translateLang={language}
      onReact={(emoji) => react(id, emoji, conversationId)}
      onOpenThread={() => onThread(message)}
      onEdit={(text) => editMessage(id, text, conversationId)}
      onDelete={() => deleteMessage(id, conversationId)}
      onTogglePin={() => (pinned ? unpin : pin)(conversationId, id)}
      onCapture={() => captureMessageToFocus(message, conversation)}
    >
      {children}
    </MessageBubble>
  )
})

interface Props {
  conversation: TeamConversation
  onThread(message: TeamMessage): void
  /** Below a message, such as its open thread. */
  under?(message: TeamMessage): ReactNode
}

export function MessageList({ conversation, onThread, under }: Props) {
  const { id } = conversation
  useToday()
  const messages = useMessagingStore((state) => state.messagesByConv[id]) ?? none
  const loadState = useMessagingStore((state) => state.loadState[id])
  const pins = useMessagingStore((state) => state.pinsByConv[id]) ?? none
  const allOutgoing = useMessagingStore((state) => state.outgoing)
  const myId = useAccountStore(({ account }) => account?.id)
  const marked = useMarkedMessages()
  const language = useTranslateLanguage()
  const rows = useMemo(
    () =>
      conversationRows(
        messages,
        allOutgoing.filter((one) => one.conversationId === id && !one.parentId),
      ),
    [messages, allOutgoing, id],
  )
  const pinned = useMemo(() => new Set(pins.map((message) => message.id)), [pins])

  const scroller = useRef<HTMLDivElement>(null)
  const covered = useCardsOver(scroller)
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => USUAL_ROW,
    getItemKey: useCallback((index: number) => rows[index]?.key ?? index, [rows]),
    overscan: 6,
    paddingStart: 16,
    paddingEnd: 12 + covered,
    scrollPaddingEnd: 12 + covered,
    anchorTo: 'end',
    followOnAppend: true,
    scrollEndThreshold: NEAR_END,
    initialOffset: Number.MAX_SAFE_INTEGER,
  })
  const landed = useLanding(id, rows, (index) => list.scrollToIndex(index, { align: 'center' }))

  // It opens at its end, where the newest message is.
  const hasOpened = useRef(false)
  useEffect(() => {
    if (hasOpened.current || !rows.length || loadState !== 'ready') return
    hasOpened.current = true
    if (!useMessagingStore.getState().landOnMessage) list.scrollToIndex(rows.length - 1, { align: 'end' })
  }, [rows.length, loadState, list])

  // What the user writes is before their eyes, wherever they have read.
  const lastOutgoing = allOutgoing.at(-1)
  const newestOwn = lastOutgoing?.conversationId === id && !lastOutgoing.parentId ? lastOutgoing.id : null
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new message scrolls
  useEffect(() => {
    if (newestOwn && hasOpened.current) list.scrollToIndex(rows.length - 1, { align: 'end' })
  }, [newestOwn])

  const isReadingBack = useRef(false)
  const [isFarBack, setFarBack] = useState(false)
  const isAtEnd = useRef(true)
  const onScroll = ({ currentTarget }: UIEvent<HTMLElement>) => {
    // The list itself hears of this later.
    const left = currentTarget.scrollHeight - currentTarget.clientHeight - currentTarget.scrollTop
    isAtEnd.current = left <= NEAR_END
    setFarBack(left > FAR_FROM_END)
    readBack()
  }
  const readBack = () => {
    if (isReadingBack.current || !hasOpened.current || (scroller.current?.scrollTop ?? NEAR_START) >= NEAR_START) return
    isReadingBack.current = true
    void useMessagingStore
      .getState()
      .loadEarlier(id)
      .finally(() => {
        isReadingBack.current = false
      })
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a card that comes must not hide the newest message
  useEffect(() => {
    if (covered && isAtEnd.current && hasOpened.current) list.scrollToIndex(rows.length - 1, { align: 'end' })
  }, [covered])
  // While the place to write grows, the newest message stays above it.
  const isEmpty = rows.length === 0
  useEffect(() => {
    const element = scroller.current
    if (!element || isEmpty) return
    const observer = new ResizeObserver(() => {
      if (isAtEnd.current) element.scrollTop = element.scrollHeight
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [isEmpty])

  if (isEmpty) {
    if (loadState === 'failed') {
      return (
        <div className={styles.nothing}>
          <p>These messages could not be read. They are safe on the server.</p>
          <Button onClick={() => void useMessagingStore.getState().openConversation(id)}>Try again</Button>
        </div>
      )
    }
    return <div className={styles.nothing}>{loadState === 'ready' && <p>No messages yet. Say something below.</p>}</div>
  }
  const draw = (row: Row) => {
    if (row.kind === 'outgoing') return <OutgoingBubble message={row.message} />
    const { message, isFirst, isNewDay } = row
    return (
      <>
        {isNewDay && <p className={styles.day}>{formatNearDay(message.createdAt)}</p>}
        <MessageRow
          {...{ message, isFirst, conversation, myId, language, onThread }}
          isLanded={landed === message.id}
          pinned={pinned.has(message.id)}
          marked={marked.get(message.id) ?? null}
        >
          {under?.(message)}
        </MessageRow>
      </>
    )
  }
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a list that scrolls is reached by keyboard
    <section ref={scroller} className={styles.scroller} tabIndex={0} aria-label="Messages" onScroll={onScroll}>
      <div className={styles.rows} style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, start, key }) => {
          const row = rows[index]
          return (
            row && (
              <div
                key={key}
                ref={list.measureElement}
                data-index={index}
                className={join(styles.row, row.kind === 'message' && !row.isFirst && styles.close)}
                style={{ translate: `0 ${start}px` }}
              >
                {draw(row)}
              </div>
            )
          )
        })}
      </div>
      {isFarBack && (
        <IconButton
          round
          icon="arrow_downward"
          label="To the newest message"
          className={styles.newest}
          onClick={() => list.scrollToIndex(rows.length - 1, { align: 'end' })}
        />
      )}
    </section>
  )
}
