// The list under "@" in the composer.
import { useEffect, useImperativeHandle, useState } from 'react'
import { createPortal } from 'react-dom'
import { titleMatchScore } from '../../../../shared/mentions/titleMatch.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { toStyleLength } from '../../lib/kit/place.ts'
import type { MentionCandidate } from '../../lib/mentions/candidates.ts'
import { isFocusCaptureQuery } from '../../workItems/index.ts'
import { MAX_THREAD_MENTIONS, mentionKey } from '../store/chatState.ts'
import styles from './composer.module.css'
import { searchMentionItems } from './searchMentionItems.ts'

export const CAPTURE: MentionCandidate = {
  kind: 'capture',
  id: 'attention-command',
  title: 'focus',
  icon: 'notifications',
  taskId: null,
  detail: 'Files what follows as a task',
}
const PAUSE = 160
const ROOM = 300

export interface PickerKeys {
  /** True when the key was for the list. */
  onKey(key: string): boolean
}
interface MentionPickerProps {
  query: string
  /** The caret, in pixels of the window. */
  at: { left: number; top: number; bottom: number }
  /** What the conversation refers to already. */
  taken: ReadonlySet<string>
  keys: React.Ref<PickerKeys>
  onChoose: (candidate: MentionCandidate) => void
}

export function MentionPicker({ query, at, taken, keys, onChoose }: MentionPickerProps) {
  const [found, setFound] = useState<{ query: string; items: readonly MentionCandidate[]; failed?: true } | null>(null)
  const [highlight, setHighlight] = useState(0)
  const atCap = taken.size >= MAX_THREAD_MENTIONS

  useEffect(() => {
    if (atCap) return
    let wanted = true
    const timer = setTimeout(
      () =>
        void searchMentionItems(query).then(
          (items) => {
            if (!wanted) return
            setFound({ query, items })
            setHighlight(0)
          },
          () => wanted && setFound({ query, items: [], failed: true }),
        ),
      query ? PAUSE : 0,
    )
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [query, atCap])

  const isCurrent = found?.query === query
  // Until the answer is there, only what fits the new words stands for choice: Enter must never put something else in their place.
  const free = (atCap ? [] : (found?.items ?? [])).filter(
    (candidate) => !taken.has(mentionKey(candidate)) && (isCurrent || titleMatchScore(candidate.title, query) > 0),
  )
  const items = isFocusCaptureQuery(query) ? [CAPTURE, ...free] : free
  const active = Math.min(highlight, items.length - 1)
  const move = (by: number) => setHighlight((active + by + items.length) % items.length)
  useImperativeHandle(keys, () => ({
    onKey(key) {
      const item = items[active]
      // One word is about to be found: sending it half-finished helps nobody.
      if (!item) return !isCurrent && !atCap && !query.includes(' ') && query !== '' && (key === 'Enter' || key === 'Tab')
      if (key === 'ArrowDown') move(1)
      else if (key === 'ArrowUp') move(-1)
      else if (key === 'Enter' || key === 'Tab') onChoose(item)
      else return false
      return true
    },
  }))

  // Whoever writes on after an "@" that names nothing is not asked about it any more.
  if (!items.length && !atCap && query.includes(' ')) return null
  const isBelow = innerHeight - at.bottom >= ROOM
  const place = {
    left: toStyleLength(Math.max(8, Math.min(at.left, innerWidth - ROOM))),
    ...(isBelow ? { top: toStyleLength(at.bottom + 6) } : { bottom: toStyleLength(innerHeight - at.top + 6) }),
  }
  const says = atCap
    ? 'This conversation already references the maximum number of items. Remove one to add another.'
    : found?.failed && isCurrent
      ? 'The search did not work. Type on to try it again.'
      : isCurrent
        ? 'Nothing found. Mention a desk, document, work widget, file or OmbrixBrain entry.'
        : 'Searching…'
  return createPortal(
    <div className={styles.picker} style={place} role="listbox" aria-label="Mention">
      {items.length === 0 && <p>{says}</p>}
      {items.map((item, index) => (
        <button
          key={mentionKey(item)}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={index === active}
          // Keeps the caret in the composer.
          onMouseDown={(event) => event.preventDefault()}
          onMouseMove={() => index !== active && setHighlight(index)}
          onClick={() => onChoose(item)}
        >
          <SymbolIcon name={item.icon} size={16} />
          <span className={styles.name}>{item.title}</span>
          <small>{item.detail}</small>
        </button>
      ))}
    </div>,
    document.body,
  )
}
