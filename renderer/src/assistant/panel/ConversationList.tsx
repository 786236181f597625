// Earlier conversations, the newest first, by day.
import { useEffect, useRef, useState } from 'react'
import type { ChatConversationMeta } from '../../../../shared/assistant/types.ts'
import { shortcutLabel } from '../../../../shared/commands.ts'
import { formatMonth, formatMonthName } from '../../../../shared/dates.ts'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { addDays, startOfDay } from '../../../../shared/workItems/due.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Kbd } from '../../lib/kit/Kbd.tsx'
import { spacedKeys } from '../../lib/kit/keyNames.ts'
import { findWords } from '../../lib/page/FindField.tsx'
import { useToday } from '../../lib/useToday.ts'
import styles from './panel.module.css'

export interface ConversationListProps {
  conversations: readonly ChatConversationMeta[]
  /** They could not be read. */
  failed?: boolean
  activeId: string | null
  onOpen: (id: string) => void
  onNew: () => void
  onDelete: (id: string) => void
  /** A column beside the conversation, or over it. */
  variant: 'rail' | 'overlay'
  onClose?: () => void
}

export const newChatKeys = () => spacedKeys(shortcutLabel(['mod', 'o'], api.platform))

export function dayGroup(time: number, now = Date.now()): string {
  const today = startOfDay(now)
  if (time >= today) return 'Today'
  if (time >= addDays(today, -1)) return 'Yesterday'
  if (time >= addDays(today, -6)) return 'Last 7 days'
  return new Date(time).getFullYear() === new Date(now).getFullYear() ? formatMonthName(time) : formatMonth(time)
}

const FAILED = 'Your conversations could not be read. They are still there: open this list again later.'

export function ConversationList({ conversations, failed, activeId, onOpen, onNew, onDelete, variant, onClose }: ConversationListProps) {
  const [search, setSearch] = useState('')
  const close = useRef(onClose)
  close.current = onClose
  const closes = variant === 'overlay' && !!onClose
  useEffect(() => {
    if (!closes) return
    const onKey = (event: KeyboardEvent) => {
      // A question in front of the list is answered first.
      if (event.key !== 'Escape' || document.querySelector('[aria-modal="true"]')) return
      event.preventDefault()
      event.stopImmediatePropagation()
      close.current?.()
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [closes])

  const isSought = findWords(search)
  const titleOf = ({ title }: ChatConversationMeta) => title || 'Untitled conversation'
  const shown = conversations.filter((meta) => isSought(titleOf(meta)))
  useToday()
  const now = Date.now()
  let group = ''
  return (
    <nav className={styles.history} data-variant={variant} aria-label="Your conversations">
      {closes && (
        <header>
          <h2>Your conversations</h2>
          <IconButton small icon="close" label="Close conversations" data-tip="Close (Esc)" onClick={onClose} />
        </header>
      )}
      <Button tone="soft" icon="add" data-tip={`New chat (${newChatKeys()})`} onClick={onNew}>
        New chat <Kbd>{newChatKeys()}</Kbd>
      </Button>
      {conversations.length > 0 && (
        <input
          type="search"
          className="zv-field"
          value={search}
          placeholder="Search chats"
          aria-label="Search chats"
          onChange={(event) => setSearch(event.target.value)}
        />
      )}
      <div className={styles.chats}>
        {!shown.length && conversations.length > 0 && <p>No chats match.</p>}
        {!conversations.length && <p>{failed ? FAILED : 'Your conversations will appear here.'}</p>}
        {shown.map((meta) => {
          const { id, updatedAt, context } = meta
          const title = titleOf(meta)
          const own = dayGroup(updatedAt, now)
          const isFirst = own !== group
          group = own
          const from = context ? ` — started on ${context.title || context.label}` : ''
          return (
            <div key={id}>
              {isFirst && <h3>{own}</h3>}
              <div className={styles.chat} data-on={id === activeId || undefined}>
                <button
                  type="button"
                  aria-current={id === activeId || undefined}
                  data-tip={`${title}${from} · ${formatTimeAgo(updatedAt, now)}`}
                  onClick={() => onOpen(id)}
                >
                  {title}
                </button>
                <IconButton
                  small
                  icon="delete"
                  label={`Delete ${meta.title || 'conversation'}`}
                  data-tip="Delete this conversation"
                  onClick={() => onDelete(id)}
                />
              </div>
            </div>
          )
        })}
      </div>
    </nav>
  )
}
