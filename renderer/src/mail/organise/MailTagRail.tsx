// The ways of looking at the inbox, with what they hold of it.
import { type ReactNode, useMemo, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { InboxItem, MailCount, MailOverview, MailTag } from '../../../../shared/records/mail.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useMailStore } from '../store/mailStore.ts'
import { inScope, type MailScope, suggestSenderTags, useMailTagStore } from '../store/tagStore.ts'
import type { TagSubject } from './MailTagEditor.tsx'
import styles from './organise.module.css'
import { tagTone } from './tagColours.ts'

const LEAST_MESSAGES = 10
const TAG_DRAG = 'application/x-ombrix-mail-tag'

interface Props {
  messages: readonly InboxItem[]
  /** Of the whole inbox; until it is known, what is loaded counts. */
  overview: MailOverview | null
  onEdit(subject: TagSubject): void
}
const countOf = (messages: readonly InboxItem[]): MailCount => ({
  count: messages.length,
  unread: messages.filter(({ seen }) => !seen).length,
})

export function MailTagRail({ messages, overview, onEdit }: Props) {
  const { tags, scope, setScope, place: placeTag } = useMailTagStore()
  const [hidden, setHidden] = useState(false)
  const unsorted = useMemo(() => inScope(messages, { kind: 'unsorted' }, tags), [messages, tags])
  const total = useMailStore((state) => state.total)
  const hasMore = useMailStore((state) => state.hasMore)
  const own = useMailStore(({ account }) => account?.email || account?.user)
  const inbox = overview?.inbox ?? countOf(messages)
  const suggestions = hidden || messages.length < LEAST_MESSAGES ? [] : suggestSenderTags(unsorted, own)
  const isShown = (one: MailScope) => scope.kind === one.kind && (one.kind !== 'tag' || (scope.kind === 'tag' && scope.id === one.id))
  const place = (one: MailScope, held: MailCount, label: string, lead: ReactNode) => (
    <button type="button" className={styles.place} aria-current={isShown(one) || undefined} onClick={() => setScope(one)}>
      {lead}
      <span className={styles.name}>{label}</span>
      <Counts {...held} />
    </button>
  )
  return (
    <nav className={styles.rail} aria-label="Mail tags">
      {place({ kind: 'inbox' }, { ...inbox, count: Math.max(inbox.count, total) }, 'All mail', <SymbolIcon name="inbox" size={18} />)}
      {place({ kind: 'unsorted' }, overview?.unsorted ?? countOf(unsorted), 'Unsorted', <SymbolIcon name="label_off" size={18} />)}
      {tags.length > 0 && <h2>Tags</h2>}
      {tags.map((tag, at) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the tag itself
        <div
          key={tag.id}
          className={styles.tag}
          draggable
          onDragStart={({ dataTransfer }) => dataTransfer.setData(TAG_DRAG, tag.id)}
          onDragOver={(event) => event.dataTransfer.types.includes(TAG_DRAG) && event.preventDefault()}
          onDrop={({ dataTransfer }) => {
            const dragged = dataTransfer.getData(TAG_DRAG)
            const isFurtherDown = tags.findIndex(({ id }) => id === dragged) < at
            if (dragged && dragged !== tag.id) void placeTag(dragged, isFurtherDown ? (tags[at + 1]?.id ?? null) : tag.id)
          }}
          onKeyDown={(event) => {
            if (!event.altKey || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return
            event.preventDefault()
            const next = event.key === 'ArrowUp' ? tags[at - 1] : tags[at + 2]
            if (next || event.key === 'ArrowDown') void placeTag(tag.id, next?.id ?? null)
          }}
        >
          {place(
            { kind: 'tag', id: tag.id },
            overview?.tags[tag.id] ?? countOf(inScope(messages, { kind: 'tag', id: tag.id }, tags)),
            tag.name,
            <SymbolIcon name="label" size={18} filled style={toneStyle(tagTone(tag.colour))} />,
          )}
          <IconButton small icon="edit" label={`Edit ${tag.name}`} className={styles.edit} onClick={() => onEdit({ tag })} />
          <AboutDesk tag={tag} />
        </div>
      ))}
      <button type="button" className={styles.place} onClick={() => onEdit({ tag: null })}>
        <SymbolIcon name="add" size={18} />
        <span className={styles.name}>New tag</span>
      </button>
      {suggestions.length > 0 && (
        <>
          <h2>
            Suggested
            <IconButton small icon="close" label="Hide suggestions" onClick={() => setHidden(true)} />
          </h2>
          {suggestions.map(({ name, from, count, reason }) => (
            <button
              key={from.join()}
              type="button"
              className={styles.place}
              title={hasMore ? undefined : reason}
              onClick={() => onEdit({ tag: null, seed: { name, from } })}
            >
              <SymbolIcon name="new_label" size={18} />
              <span className={styles.name}>{name}</span>
              {/* Further down there may be more of them: their number is then that of the dialog. */}
              {!hasMore && <small>{count}</small>}
            </button>
          ))}
        </>
      )}
    </nav>
  )
}

function Counts({ count, unread }: MailCount) {
  return (
    <small title={`${counted(count, 'message')}, ${unread.toLocaleString()} unread`}>
      {unread > 0 && <strong>{unread.toLocaleString()}</strong>} {count ? count.toLocaleString() : ''}
    </small>
  )
}

function AboutDesk({ tag: { nodeId } }: { tag: MailTag }) {
  const title = useNodeStore(({ nodes }) => (nodeId ? nodes.find(({ id }) => id === nodeId)?.title : undefined))
  if (!nodeId || title === undefined) return null
  return (
    <button type="button" className={styles.about} onClick={() => void useViewStore.getState().goTask(nodeId)}>
      {title || 'Untitled desk'}
    </button>
  )
}
