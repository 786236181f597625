// The conversations of the list, drawn only where they can be seen.
import { useVirtualizer } from '@tanstack/react-virtual'
import { type ReactNode, useEffect, useRef } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useToday } from '../../lib/useToday.ts'
import { mailDate } from '../dates.ts'
import { describeParticipants, type MailThread } from '../store/threads.ts'
import styles from './list.module.css'

interface Props {
  threads: readonly MailThread[]
  openUid: number | null
  onOpen(uid: number): void
  onTag(thread: MailThread, button: Element): void
  foot: ReactNode
}
const ROW = 62

export function ThreadList({ threads, openUid, onOpen, onTag, foot }: Props) {
  useToday()
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useVirtualizer({ count: threads.length, getScrollElement: () => scroller.current, estimateSize: () => ROW, overscan: 8 })
  const active = openUid === null ? -1 : threads.findIndex(({ messages }) => messages.some(({ uid }) => uid === openUid))
  useEffect(() => {
    if (active >= 0) rows.scrollToIndex(active, { align: 'auto' })
  }, [active, rows])

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a list that scrolls is reached by keyboard
    <section ref={scroller} className={styles.scroll} tabIndex={0} aria-label="Messages">
      <div className={styles.rows} style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index, start }) => {
          const thread = threads[index]
          return (
            thread && (
              <ThreadRow
                key={thread.id}
                thread={thread}
                current={index === active}
                top={start}
                onOpen={() => onOpen(thread.latest.uid)}
                onTag={(button) => onTag(thread, button)}
              />
            )
          )
        })}
      </div>
      {foot}
    </section>
  )
}

interface RowProps {
  thread: MailThread
  current: boolean
  top: number
  onOpen(): void
  onTag(button: Element): void
}
function ThreadRow({ thread, current, top, onOpen, onTag }: RowProps) {
  const { participants, messages, unread, hasAttachments, flagged, latest, subject } = thread
  return (
    <div className={join(styles.thread, unread && styles.unread, current && styles.current)} style={{ translate: `0 ${top}px` }}>
      <button type="button" aria-current={current || undefined} onClick={onOpen}>
        <span className={styles.first}>
          {unread && <span className={styles.dot} role="img" aria-label="Unread" />}
          <span className={styles.people}>{describeParticipants(participants)}</span>
          {messages.length > 1 && (
            <span className={styles.count} title={`${messages.length} messages in this conversation`}>
              {messages.length}
            </span>
          )}
          {flagged && <SymbolIcon name="flag" size={14} filled />}
          {hasAttachments && <SymbolIcon name="attach_file" size={14} />}
          <time>{mailDate(latest.date)}</time>
        </span>
        <span className={styles.subject}>
          {subject}
          {latest.snippet && <small> — {latest.snippet}</small>}
        </span>
      </button>
      <IconButton
        small
        icon="label"
        label="Tag this message"
        className={styles.tagButton}
        onClick={(event) => onTag(event.currentTarget)}
      />
    </div>
  )
}
