// What the conversation refers to, with whether the assistant could read it.
import type { MentionReport, ThreadMention } from '../../../../shared/assistant/types.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { mentionKey } from '../store/chatState.ts'
import styles from './composer.module.css'

interface MentionRefRowProps {
  refs: readonly ThreadMention[]
  /** By `mentionKey`. */
  resolution: Readonly<Record<string, MentionReport>>
  onRemove: (ref: ThreadMention) => void
}

export function MentionRefRow({ refs, resolution, onRemove }: MentionRefRowProps) {
  if (!refs.length) return null
  return (
    <ul className={styles.refs} aria-label="Items this conversation references">
      {refs.map((ref) => {
        const isUnread = resolution[mentionKey(ref)]?.resolved === false
        const tip = isUnread
          ? `${ref.title} — the assistant could not read this. It is not being used.`
          : `${ref.title} (${ref.kind}) — referenced for this conversation; the assistant reads it on every message.`
        return (
          <li key={mentionKey(ref)} data-unread={isUnread || undefined} data-tip={tip}>
            <SymbolIcon name={isUnread ? 'link_off' : ref.icon} size={13} />
            <span className={styles.name}>{ref.title}</span>
            <IconButton
              small
              icon="close"
              iconSize={12}
              label={`Stop referencing ${ref.title}`}
              data-tip="Remove this reference"
              onClick={() => onRemove(ref)}
            />
          </li>
        )
      })}
    </ul>
  )
}
